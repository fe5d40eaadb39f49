// Expressions that are ready to run: trees of nodes, with names, constants and operators resolved.
//
// A tree is built from token code when it is first evaluated, and belongs to its line. It has no
// state of a run, so several call levels, or a recursive function, can evaluate the same tree.
#pragma once

#include <memory>
#include <string_view>

#include "core/value.h"
#include "core/variable.h"

namespace vlt {

class Interpreter;
struct Line;

class Expression {
 public:
  explicit Expression(Kind k) : kind(k) {}
  virtual ~Expression() = default;

  // Both raise Error::ValueKind if the value is of the other kind.
  virtual vlt::Number AsNumber(Interpreter& in) const;
  virtual std::string_view AsText(Interpreter& in) const;
  virtual Value Evaluate(Interpreter& in) const = 0;

  const Kind kind;
};

// Destination of a store: a variable, an element, or a part of a string. A Place has no address
// within the variable, since program code may change the variable before the value is stored.
struct Place {
  Variable* variable = nullptr;
  int64_t element = -1;  // of the variable's array; -1: the variable itself
  int64_t start = 0;     // part of a string: 0-based
  int64_t length = -1;   // -1 for the whole string
  bool IsText() const { return variable->kind == Kind::Text; }
};

// An operand that can also be stored into.
class PlaceExpression : public Expression {
 public:
  using Expression::Expression;
  virtual Place Locate(Interpreter& in) const = 0;
};

enum class ParseMode : uint8_t {
  Full,      // a number or string with all operators
  TextOnly,  // operands joined by +; any other token ends it
  Operand,   // one operand
  Target,    // a variable, an element or a part of a string, to store into
  Name,      // a variable by its name alone
};

struct ParsedExpression {
  std::unique_ptr<Expression> root;
  const uint8_t* end;
};

// Raises Error::Code if the code is damaged or the line ends inside the expression.
ParsedExpression ParseExpression(Interpreter& in, const Line& line, const uint8_t* code,
                                 ParseMode mode);

}  // namespace vlt
