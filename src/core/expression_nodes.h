// The nodes of expression trees. Frequent shapes (a variable and a constant, two variables) have
// nodes of their own, so that a loop counts and compares with few calls.
#pragma once

#include <cassert>
#include <string>
#include <vector>

#include "core/code.h"
#include "core/interpreter.h"

namespace vlt {

using ExpressionPtr = std::unique_ptr<Expression>;

// Returns the running program's variable for the index of a name.
inline Variable& CellOf(Interpreter& in, uint32_t name) {
  assert(in.cells == in.level->cells.data() && name < in.level->cells.size());
  Variable* variable = in.cells[name];
  if (variable) [[likely]]
    return *variable;
  return CellVariable(in, name);
}

// Copies field by field. A copy of the whole struct would be read back in wider pieces than it was
// written, which stalls the processor if the variable has just been stored.
inline vlt::Number NumberIn(const Variable& variable) {
  return {variable.number.mantissa, variable.number.scale};
}

[[noreturn]] void RaiseNoElements(Interpreter& in, const Variable& variable);
[[noreturn]] void RaiseSubscript(Interpreter& in, uint32_t name, const Array& array,
                                 size_t dimension, int64_t subscript);

inline Array& ArrayOf(Interpreter& in, const Variable& variable) {
  if (!variable.array) [[unlikely]]
    RaiseNoElements(in, variable);
  return *variable.array;
}

class NumberNode : public Expression {
 public:
  NumberNode() : Expression(Kind::Number) {}
  std::string_view AsText(Interpreter&) const override { Fail(Error::ValueKind); }
  Value Evaluate(Interpreter& in) const override { return AsNumber(in); }
};

class TextNode : public Expression {
 public:
  TextNode() : Expression(Kind::Text) {}
  vlt::Number AsNumber(Interpreter&) const override { Fail(Error::ValueKind); }
  Value Evaluate(Interpreter& in) const override { return AsText(in); }
};

struct ConstantNumber final : NumberNode {
  explicit ConstantNumber(vlt::Number v) : value(v) {}
  vlt::Number AsNumber(Interpreter&) const override { return value; }
  const vlt::Number value;
};

struct ConstantText final : TextNode {
  explicit ConstantText(std::string v) : value(std::move(v)) {}
  std::string_view AsText(Interpreter&) const override { return value; }
  const std::string value;
};

struct NumberVariable final : PlaceExpression {
  explicit NumberVariable(uint32_t n) : PlaceExpression(Kind::Number), name(n) {}
  vlt::Number AsNumber(Interpreter& in) const override { return NumberIn(CellOf(in, name)); }
  std::string_view AsText(Interpreter&) const override { Fail(Error::ValueKind); }
  Value Evaluate(Interpreter& in) const override { return NumberIn(CellOf(in, name)); }
  Place Locate(Interpreter& in) const override { return {&CellOf(in, name)}; }
  const uint32_t name;
};

struct TextVariable final : PlaceExpression {
  TextVariable(uint32_t n, bool c) : PlaceExpression(Kind::Text), name(n), copy(c) {}
  vlt::Number AsNumber(Interpreter&) const override { Fail(Error::ValueKind); }
  std::string_view AsText(Interpreter& in) const override;
  Value Evaluate(Interpreter& in) const override { return AsText(in); }
  Place Locate(Interpreter& in) const override { return {&CellOf(in, name)}; }
  const uint32_t name;
  const bool copy;  // program code may run while the string is in use
};

// Converts a number that has a scale. Raises Error::Range, with a hint, if it has decimals.
int64_t WholeOf(Interpreter& in, vlt::Number n);

// An operand whose value must be a whole number. Most are plain variables, which are read without a virtual call.
class WholeNumber {
 public:
  explicit WholeNumber(ExpressionPtr n) : node_(std::move(n)) {
    if (auto* variable = dynamic_cast<const NumberVariable*>(node_.get())) name_ = variable->name;
  }
  int64_t Get(Interpreter& in) const {
    vlt::Number n = name_ == kNoName ? node_->AsNumber(in) : NumberIn(CellOf(in, name_));
    return n.scale == 0 ? n.mantissa : WholeOf(in, n);
  }

 private:
  ExpressionPtr node_;
  uint32_t name_ = kNoName;
};

// An element of an array, with up to three subscripts.
struct Element final : PlaceExpression {
  Element(Kind k, uint32_t n, bool c, std::vector<ExpressionPtr> subscripts);
  vlt::Number AsNumber(Interpreter& in) const override;
  std::string_view AsText(Interpreter& in) const override;
  Value Evaluate(Interpreter& in) const override {
    return kind == Kind::Text ? Value(AsText(in)) : Value(AsNumber(in));
  }
  Place Locate(Interpreter& in) const override;

  // Returns the array, and sets `index` to the element's index in it. The subscripts are evaluated
  // first, since a function among them may give the variable another array. A missing subscript
  // means the first element of its dimension.
  Array& Find(Interpreter& in, size_t& index) const {
    const size_t count = subscripts_.size();
    const int64_t first = subscripts_[0].Get(in);
    if (count == 1) {
      Array& array = ArrayOf(in, CellOf(in, name));
      index = Position(in, array, 0, first) * array.sizes[1] * array.sizes[2];
      return array;
    }
    const int64_t second = subscripts_[1].Get(in);
    const int64_t third = count > 2 ? subscripts_[2].Get(in) : 0;
    Array& array = ArrayOf(in, CellOf(in, name));
    index = Position(in, array, 0, first) * array.sizes[1] + Position(in, array, 1, second);
    index *= array.sizes[2];
    if (count > 2) index += Position(in, array, 2, third);
    return array;
  }

  const uint32_t name;
  const bool copy;

 private:
  size_t Position(Interpreter& in, const Array& array, size_t dimension, int64_t subscript) const {
    size_t i = subscript - array.lower[dimension];
    if (i >= static_cast<size_t>(array.sizes[dimension])) [[unlikely]]
      RaiseSubscript(in, name, array, dimension, subscript);
    return i;
  }

  std::vector<WholeNumber> subscripts_;
};

// The current element while a statement runs for each element of a whole array or a slice (Interpreter::elementIndex).
struct ElementInHand final : PlaceExpression {
  ElementInHand(Kind k, uint32_t n, bool c) : PlaceExpression(k), name(n), copy(c) {}
  Value Evaluate(Interpreter& in) const override;
  Place Locate(Interpreter& in) const override;

  const uint32_t name;
  const bool copy;
  // Pairs of from and to for a slice; both null for a whole dimension. Empty for the whole array.
  std::vector<ExpressionPtr> parts;

 private:
  size_t Index(Interpreter& in) const;
};

struct PartOfText final : PlaceExpression {
  PartOfText(std::unique_ptr<PlaceExpression> w, ExpressionPtr s, ExpressionPtr l)
      : PlaceExpression(Kind::Text), whole(std::move(w)), start(std::move(s)) {
    if (l) length.emplace(std::move(l));
  }
  vlt::Number AsNumber(Interpreter&) const override { Fail(Error::ValueKind); }
  std::string_view AsText(Interpreter& in) const override;
  Value Evaluate(Interpreter& in) const override { return AsText(in); }
  Place Locate(Interpreter& in) const override;
  void Bounds(Interpreter& in, size_t size, int64_t& from, int64_t& count) const;

  const std::unique_ptr<PlaceExpression> whole;
  const WholeNumber start;
  std::optional<WholeNumber> length;  // without a length: to the end
};

// X++ or ++X. The variable changes after the statement.
struct Increment final : NumberNode {
  Increment(ExpressionPtr t, int b, bool p) : target(std::move(t)), by(b), prefix(p) {}
  vlt::Number AsNumber(Interpreter& in) const override;
  const ExpressionPtr target;
  const int by;
  const bool prefix;
};

struct Negative final : NumberNode {
  explicit Negative(ExpressionPtr o) : operand(std::move(o)) {}
  vlt::Number AsNumber(Interpreter& in) const override { return Negate(operand->AsNumber(in)); }
  const ExpressionPtr operand;
};

// (expr): a rounding point if the settings say so. That rounding doesn't change how the value is
// rounded when it is stored.
struct Parentheses final : Expression {
  explicit Parentheses(ExpressionPtr o) : Expression(o->kind), operand(std::move(o)) {}
  vlt::Number AsNumber(Interpreter& in) const override;
  std::string_view AsText(Interpreter& in) const override { return operand->AsText(in); }
  Value Evaluate(Interpreter& in) const override;
  const ExpressionPtr operand;
};

struct Joined final : TextNode {
  std::string_view AsText(Interpreter& in) const override {
    return JoinTo(in, parts[0]->AsText(in));
  }
  // Uses `first` in place of the value of the first part.
  std::string_view JoinTo(Interpreter& in, std::string_view first) const;
  // Returns all parts but the first.
  std::string_view Tail(Interpreter& in) const {
    return parts.size() == 2 ? parts[1]->AsText(in) : JoinTo(in, {});
  }
  std::vector<ExpressionPtr> parts;
};

struct TextComparison final : NumberNode {
  TextComparison(Token o, ExpressionPtr l, ExpressionPtr r)
      : op(o), left(std::move(l)), right(std::move(r)) {}
  vlt::Number AsNumber(Interpreter& in) const override;
  const Token op;
  const ExpressionPtr left, right;
};

struct SystemVariable final : Expression {
  SystemVariable(const VariableEntry& e) : Expression(e.kind), entry(e) {}
  Value Evaluate(Interpreter& in) const override;
  const VariableEntry entry;
};

struct FunctionCall final : Expression {
  FunctionCall(const FunctionEntry& e, Line& l, const uint8_t* a, bool out)
      : Expression(e.kind), entry(e), line(l), arguments(a), reachesOut(out) {}
  Value Evaluate(Interpreter& in) const override;
  const FunctionEntry entry;
  Line& line;
  const uint8_t* const arguments;
  const bool reachesOut;
};

// Stands for the operand of a Choice in both of its readings.
struct HeldOperand final : Expression {
  explicit HeldOperand(Kind k) : Expression(k) {}
  Value Evaluate(Interpreter& in) const override { return in.held; }
};

// An operand of unknown kind with operators after it. Operators bind differently for numbers and
// strings, so both readings are prepared. The operand comes first in both of them, so a single
// variable (Interpreter::held) can hold its value.
struct Choice final : Expression {
  Choice(ExpressionPtr o, ExpressionPtr n, ExpressionPtr t)
      : Expression(Kind::Either),
        operand(std::move(o)),
        asNumber(std::move(n)),
        asText(std::move(t)) {}
  Value Evaluate(Interpreter& in) const override;
  const ExpressionPtr operand, asNumber, asText;  // asText is null if there is no such reading
};

// An arithmetic operator or a comparison of numbers, as the node that is fastest for these operands.
ExpressionPtr MakeBinary(Token op, ExpressionPtr left, ExpressionPtr right);
ExpressionPtr MakeLogical(Token op, ExpressionPtr left, ExpressionPtr right);

}  // namespace vlt
