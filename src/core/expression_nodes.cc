/*
 * Evaluates the nodes of expression trees and builds those of binary and logical operators. A node
 * pulls values from its operands through AsNumber, AsText or Evaluate, and nodes that can be
 * stored into also give a Place through Locate. Texts travel as views, either straight into a
 * variable or into in.scratch where a copy is asked for. MakeBinary and MakeLogical choose a class
 * for the operator while the tree is built, so that evaluation doesn't have to look at the token
 * again.
 */
#include "core/expression_nodes.h"

#include <algorithm>

#include "core/foreign_syntax.h"
#include "core/parameter_names.h"
#include "core/ports.h"

namespace vlt {

int64_t WholeOf(Interpreter& in, vlt::Number n) {
  // Advise returns, so a number that differs from its truncated value still goes on to ToInt64,
  // with the hint already set.
  if (Compare(in.arithmetic, TruncateForStore(n), n) != 0)
    Advise(in, Error::Range,
           std::string(NumberText(in, n)) + " is not a whole number: INT(X) converts it");
  return ToInt64(n);
}

// A node that overrides only Evaluate gets its typed results through these two. A node whose
// Evaluate calls AsNumber, as that of Parentheses does, must override AsNumber, or the two would
// call each other without end.
vlt::Number Expression::AsNumber(Interpreter& in) const {
  return Evaluate(in).AsNumber();
}
std::string_view Expression::AsText(Interpreter& in) const {
  return Evaluate(in).AsText();
}

namespace {

// Both ways end in a copy in scratch, so the result points neither into the variable nor into the
// joined record.
std::string_view Shown(Interpreter& in, Variable& variable, std::string_view text) {
  if (variable.flags & kTemplated) [[unlikely]]
    return in.scratch.Copy(in.channels->JoinRecord(variable));
  return in.scratch.Copy(text);
}

}  // namespace

std::string_view TextVariable::AsText(Interpreter& in) const {
  Variable& v = CellOf(in, name);
  if (copy || in.recordsRunCode || (v.flags & kTemplated)) [[unlikely]]
    return Shown(in, v, v.text);
  // This view is good only until the variable's text changes. Whoever needs it for longer must ask
  // for a copy.
  return v.text;
}

// Elements.

Element::Element(Kind k, uint32_t n, bool c, std::vector<ExpressionPtr> subscripts)
    : PlaceExpression(k), name(n), copy(c) {
  if (subscripts.size() > 3) Fail(Error::Range);
  for (ExpressionPtr& subscript : subscripts) subscripts_.emplace_back(std::move(subscript));
}

vlt::Number Element::AsNumber(Interpreter& in) const {
  // Checked before Find, so that a text element used as a number fails before the element is
  // looked up.
  if (kind == Kind::Text) Fail(Error::ValueKind);
  size_t index;
  const vlt::Number& element = Find(in, index).numbers[index];
  return {element.mantissa, element.scale};
}

std::string_view Element::AsText(Interpreter& in) const {
  if (kind == Kind::Number) Fail(Error::ValueKind);
  size_t index;
  std::string_view text = Find(in, index).texts[index];
  return copy || in.recordsRunCode ? in.scratch.Copy(text) : text;
}

Place Element::Locate(Interpreter& in) const {
  size_t index;
  Find(in, index);
  return {&CellOf(in, name), static_cast<int64_t>(index)};
}

// The position comes from in.elementIndex and in.elementCount, which the running statement shares
// with all its operands. Without parts, the array must have exactly elementCount elements: if that
// is 10, an array of 12 raises the error even at index 0. Since this is checked for each element,
// an array whose size changes in between is noticed too.
size_t ElementInHand::Index(Interpreter& in) const {
  const Variable& variable = CellOf(in, name);
  if (!parts.empty()) return SliceElement(in, variable, parts, in.elementIndex, in.elementCount);
  const int64_t count = ArrayOf(in, variable).Count();
  if (in.elementIndex >= count || in.elementCount != count) RaiseError(in, Error::Subscript);
  return in.elementIndex;
}

Value ElementInHand::Evaluate(Interpreter& in) const {
  const size_t index = Index(in);
  const Array& array = *CellOf(in, name).array;
  if (kind == Kind::Number) return array.numbers[index];
  std::string_view text = array.texts[index];
  return copy || in.recordsRunCode ? in.scratch.Copy(text) : text;
}

Place ElementInHand::Locate(Interpreter& in) const {
  const size_t index = Index(in);
  return {&CellOf(in, name), static_cast<int64_t>(index)};
}

// Parts of strings.

// CHR$(65) is a part of the variable CHR$, but the user means a function of another language.
static std::string FaultOfPart(Interpreter& in, const Expression& whole, size_t size, int64_t from,
                               const std::optional<WholeNumber>& length, int64_t count) {
  // Only an empty variable is taken for a foreign function. If CHR$ holds text, the user gets the
  // ordinary message about the bounds.
  if (auto* variable = dynamic_cast<const TextVariable*>(&whole); variable && size == 0) {
    const std::string name = std::string(in.level->program->names[variable->name].name) + '$';
    if (std::string foreign = AdviceForForeignCall(name); !foreign.empty()) return foreign;
  }
  return "The string has " + std::to_string(size) + " characters, but the part begins at " +
         std::to_string(from) + (length ? " and has " + std::to_string(count) : "");
}

// Takes a 1-based start and returns it 0-based in `from`. With 5 characters, `end` is 6: start 3
// without a length gives from 2 and count 3, start 6 gives an empty part, and start 7 raises the
// error, as does start 4 with length 3. If the parameter for empty parts is set, a length of 0
// also allows a start below 1, and `from` is then negative.
void PartOfText::Bounds(Interpreter& in, size_t size, int64_t& from, int64_t& count) const {
  from = start.Get(in);
  const int64_t end = static_cast<int64_t>(size) + 1;
  count = length ? length->Get(in) : end - from;
  bool emptyAtZero = count == 0 && in.parameters[param::kEmptyPartAtZero];
  // The length is compared with the room that is left, because from + count could overflow for a
  // huge length.
  if (count < 0 || from > end || (from < 1 && !emptyAtZero) || count > end - from)
    RaiseErrorWithHint(in, Error::Substring, FaultOfPart(in, *whole, size, from, length, count));
  --from;
}

std::string_view PartOfText::AsText(Interpreter& in) const {
  std::string_view text = whole->AsText(in);
  int64_t from, count;
  Bounds(in, text.size(), from, count);
  // An empty part may have a negative `from`, for which substr would throw, so count is tested
  // first.
  return count ? text.substr(from, count) : std::string_view();
}

Place PartOfText::Locate(Interpreter& in) const {
  Place place = whole->Locate(in);
  int64_t from, count;
  Bounds(in, ValueAt(in, place).text.size(), from, count);
  // The start of an empty part can be negative here, but a Place needs a 0-based position.
  place.start = std::max<int64_t>(from, 0);
  place.length = count;
  return place;
}

// Operators.

vlt::Number Increment::AsNumber(Interpreter& in) const {
  // Changes nothing in the variable yet: the increment is queued and a brief is requested to deal
  // with it. If X is 5 and `by` is 1, the prefix form gives 6 and the other form 5, while X itself
  // stays 5 until the queue is applied.
  auto& place = static_cast<const PlaceExpression&>(*target);
  Place at = place.Locate(in);
  const vlt::Number now = ValueAt(in, at).number;
  const size_t inOtherParts = in.errors.attempt.at.increments.size();
  // The limit of 24 also counts the increments already held in the current attempt, so the 25th of
  // both together raises the error.
  if (in.errors.increments.size() + inOtherParts >= 24) RaiseError(in, Error::Length);
  in.errors.increments.push_back({at, by});
  in.RequestBrief(kPendingIncrements);
  return prefix ? Add(in.arithmetic, now, by) : now;
}

static vlt::Number Rounded(Arithmetic& a, vlt::Number n, uint8_t marksBefore) {
  if (!(a.rounding & kRoundParentheses)) return n;
  // Drops the marks that the operand's evaluation left, so that afterwards only those from before
  // the parentheses and those of this rounding remain.
  a.marks = marksBefore;
  return RoundToPrecision(a, n);
}

vlt::Number Parentheses::AsNumber(Interpreter& in) const {
  // Saved in a statement of its own: the operand can change the marks, and C++ doesn't fix the
  // order in which the arguments of a call are evaluated.
  uint8_t marks = in.arithmetic.marks;
  return Rounded(in.arithmetic, operand->AsNumber(in), marks);
}

Value Parentheses::Evaluate(Interpreter& in) const {
  if (kind == Kind::Number) return AsNumber(in);
  uint8_t marks = in.arithmetic.marks;
  Value v = operand->Evaluate(in);
  // If the kind isn't Number, only the value itself shows whether it is a number that needs
  // rounding.
  if (!v.IsText()) v.number = Rounded(in.arithmetic, v.number, marks);
  return v;
}

// The caller has already evaluated the first part and passes its text, so the loop begins at 1.
// All texts are collected before anything is copied, which allows one allocation of the exact
// size. The views must therefore stay valid while later parts are evaluated. Up to 8 parts need no
// vector.
std::string_view Joined::JoinTo(Interpreter& in, std::string_view first) const {
  constexpr size_t kFew = 8;
  std::string_view few[kFew];
  std::vector<std::string_view> many;
  std::string_view* texts = few;
  if (parts.size() > kFew) {
    many.resize(parts.size());
    texts = many.data();
  }
  texts[0] = first;
  size_t total = first.size();
  for (size_t i = 1; i < parts.size(); ++i) {
    texts[i] = parts[i]->AsText(in);
    total += texts[i].size();
  }
  // Checked before the allocation, so a result that is too long takes no scratch memory.
  if (total > kTextLimit) RaiseError(in, Error::Length);
  char* at = in.scratch.Allocate(total);
  char* to = at;
  for (size_t i = 0; i < parts.size(); ++i) to = std::copy(texts[i].begin(), texts[i].end(), to);
  return {at, total};
}

vlt::Number TextComparison::AsNumber(Interpreter& in) const {
  std::string_view a = left->AsText(in);
  std::string_view b = right->AsText(in);
  if (op == Token::Like) return MatchText(in, a, b);
  if (op == Token::Equal) return a == b;
  if (op == Token::NotEqual) return a != b;
  // The other relations follow from the sign of compare: "AB" against "ABC" gives a negative
  // number, so Less holds.
  return Holds(op, a.compare(b));
}

namespace {

// A binary operator. Each operand is read by a small class of its own, so that the compiler inlines
// everything into one function.
struct AnyOperand {
  ExpressionPtr node;
  vlt::Number Get(Interpreter& in) const { return node->AsNumber(in); }
};
// Keeps the name and looks up the cell at each read, because several call levels can share the
// tree. It also saves the virtual call that AnyOperand makes.
struct ScalarOperand {
  const uint32_t name;
  vlt::Number Get(Interpreter& in) const { return NumberIn(CellOf(in, name)); }
};
struct ConstantOperand {
  const vlt::Number value;
  vlt::Number Get(Interpreter&) const { return value; }
};

struct AddOp {
  static vlt::Number Do(Arithmetic& a, vlt::Number x, vlt::Number y) { return Add(a, x, y); }
};
struct SubtractOp {
  static vlt::Number Do(Arithmetic& a, vlt::Number x, vlt::Number y) { return Subtract(a, x, y); }
};
struct MultiplyOp {
  static vlt::Number Do(Arithmetic& a, vlt::Number x, vlt::Number y) { return Multiply(a, x, y); }
};
struct DivideOp {
  static vlt::Number Do(Arithmetic& a, vlt::Number x, vlt::Number y) { return Divide(a, x, y); }
};
struct PowerOp {
  static vlt::Number Do(Arithmetic& a, vlt::Number x, vlt::Number y) { return Power(a, x, y); }
};
struct RemainderOp {
  static vlt::Number Do(Arithmetic& a, vlt::Number x, vlt::Number y) { return Remainder(a, x, y); }
};
template <Token relation>
struct CompareOp {
  static vlt::Number Do(Arithmetic& a, vlt::Number x, vlt::Number y) {
    return Holds(relation, Compare(a, x, y)) ? 1 : 0;
  }
};

template <class Op, class Left, class Right>
struct Binary final : NumberNode {
  Binary(Left l, Right r) : left(std::move(l)), right(std::move(r)) {}
  vlt::Number AsNumber(Interpreter& in) const override {
    // Read into a local first, so that the left operand is evaluated before the right one. As two
    // arguments of Do, their order would be open, and operands can have side effects such as
    // increments.
    vlt::Number x = left.Get(in);
    vlt::Number result = Op::Do(in.arithmetic, x, right.Get(in));
    if (in.arithmetic.rounding & kRoundOperators) [[unlikely]]
      return RoundToPrecision(in.arithmetic, result);
    return result;
  }
  const Left left;
  const Right right;
};

template <class Op, class Left>
ExpressionPtr WithRight(Left left, ExpressionPtr right) {
  // Only the value or the name is taken from a simple node; the node itself is freed with `right`.
  if (auto* constant = dynamic_cast<ConstantNumber*>(right.get()))
    return std::make_unique<Binary<Op, Left, ConstantOperand>>(std::move(left),
                                                               ConstantOperand{constant->value});
  if (auto* variable = dynamic_cast<NumberVariable*>(right.get()))
    return std::make_unique<Binary<Op, Left, ScalarOperand>>(std::move(left),
                                                             ScalarOperand{variable->name});
  return std::make_unique<Binary<Op, Left, AnyOperand>>(std::move(left),
                                                        AnyOperand{std::move(right)});
}

// The left side has two forms and the right side three, which makes six classes for each operator.
// A-1 becomes a variable and a constant, while 1-A keeps its constant as a general node.
template <class Op>
ExpressionPtr Make(ExpressionPtr left, ExpressionPtr right) {
  if (auto* variable = dynamic_cast<NumberVariable*>(left.get()))
    return WithRight<Op>(ScalarOperand{variable->name}, std::move(right));
  return WithRight<Op>(AnyOperand{std::move(left)}, std::move(right));
}

}  // namespace

// Turns the token into a template argument. A new operator needs a case here and adds six more
// classes.
ExpressionPtr MakeBinary(Token op, ExpressionPtr left, ExpressionPtr right) {
  switch (op) {
    case Token::Plus:
      return Make<AddOp>(std::move(left), std::move(right));
    case Token::Minus:
      return Make<SubtractOp>(std::move(left), std::move(right));
    case Token::Star:
      return Make<MultiplyOp>(std::move(left), std::move(right));
    case Token::Slash:
      return Make<DivideOp>(std::move(left), std::move(right));
    case Token::Power:
      return Make<PowerOp>(std::move(left), std::move(right));
    case Token::Remainder:
      return Make<RemainderOp>(std::move(left), std::move(right));
    case Token::Equal:
      return Make<CompareOp<Token::Equal>>(std::move(left), std::move(right));
    case Token::NotEqual:
      return Make<CompareOp<Token::NotEqual>>(std::move(left), std::move(right));
    case Token::LessEqual:
      return Make<CompareOp<Token::LessEqual>>(std::move(left), std::move(right));
    case Token::GreaterEqual:
      return Make<CompareOp<Token::GreaterEqual>>(std::move(left), std::move(right));
    case Token::Greater:
      return Make<CompareOp<Token::Greater>>(std::move(left), std::move(right));
    case Token::Less:
      return Make<CompareOp<Token::Less>>(std::move(left), std::move(right));
    default:
      // AND and OR end here too if they are passed by mistake, since MakeLogical builds those.
      Fail(Error::Code);
  }
}

namespace {

// AND and OR are evaluated strictly from left to right. Evaluation stops as soon as the result is certain.
template <bool isAnd>
struct Logical final : NumberNode {
  Logical(ExpressionPtr l, ExpressionPtr r) : left(std::move(l)), right(std::move(r)) {}
  vlt::Number AsNumber(Interpreter& in) const override {
    bool first = !left->AsNumber(in).IsZero();
    // For AND, a false left side settles the result; for OR, a true one does. Otherwise the right
    // side alone decides. The result is a truth value and not an operand: 5 AND 3 gives 1.
    if (first != isAnd) return first;
    return !right->AsNumber(in).IsZero();
  }
  const ExpressionPtr left, right;
};

}  // namespace

// Any token other than And becomes an OR, so callers must pass nothing but these two.
ExpressionPtr MakeLogical(Token op, ExpressionPtr left, ExpressionPtr right) {
  if (op == Token::And) return std::make_unique<Logical<true>>(std::move(left), std::move(right));
  return std::make_unique<Logical<false>>(std::move(left), std::move(right));
}

// Functions, system variables, members.

Value SystemVariable::Evaluate(Interpreter& in) const {
  // Raised only on evaluation, so a line that names an unavailable variable fails when it gets
  // there and not while its tree is built.
  if (!entry.handler) RaiseError(in, Error::NotAvailable);
  return entry.handler(in);
}

Value FunctionCall::Evaluate(Interpreter& in) const {
  if (!entry.handler) RaiseError(in, Error::NotAvailable);
  in.outside += reachesOut;
  // An error inside the function looks for an ERR= among these arguments first. The code that
  // catches it removes the entry.
  in.errors.functions.push_back(arguments);
  // Each call gets a new cursor at the start of the arguments. The node keeps no position, so a
  // recursive call can use it meanwhile.
  Cursor c(in, line, arguments);
  Value value = entry.handler(in, c);
  // Calls nested in the arguments have pushed and popped their own entries by now, so the last
  // entry is the one from above.
  in.errors.functions.pop_back();
  return value;
}

// Evaluates the operand once and picks the branch by the kind of its value. Without a branch for
// text, a text raises the error; the branch for numbers must exist.
Value Choice::Evaluate(Interpreter& in) const {
  Value value = operand->Evaluate(in);
  if (value.IsText() && !asText) Fail(Error::ValueKind);
  // There is one slot for the held value. It is set after the operand has run, so a Choice inside
  // the operand can't leave its own value there for the chosen branch.
  in.held = value;
  return (value.IsText() ? asText : asNumber)->Evaluate(in);
}

}  // namespace vlt
