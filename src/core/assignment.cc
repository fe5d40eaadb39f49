// The less frequent assignments: with an operator, appending, to whole arrays and slices, increments.
#include <algorithm>

#include "core/code.h"
#include "core/control.h"
#include "core/expression_nodes.h"
#include "core/parameter_names.h"
#include "core/parts.h"
#include "core/ports.h"

namespace vlt {

// The target's old value is `left`, so the order matters for Minus, Slash, Power and Remainder: an
// old value of 10 with Minus and 3 gives 7. A token that is no arithmetic operator raises
// Error::Code.
Number Combine(Interpreter& in, Token op, Number left, Number right) {
  switch (op) {
    case Token::Plus:
      return Add(in.arithmetic, left, right);
    case Token::Minus:
      return Subtract(in.arithmetic, left, right);
    case Token::Star:
      return Multiply(in.arithmetic, left, right);
    case Token::Slash:
      return Divide(in.arithmetic, left, right);
    case Token::Power:
      return Power(in.arithmetic, left, right);
    case Token::Remainder:
      return Remainder(in.arithmetic, left, right);
    default:
      RaiseError(in, Error::Code);
  }
}

namespace {

// "AB" with a count of 3 becomes "ABABAB", and 0 gives an empty string. The sign is checked first,
// because a negative count would turn into a huge one when multiplied by a size. The result is
// built in a string of its own, as `text` is only a view of the target's text.
void Repeat(Interpreter& in, const Place& place, int count) {
  if (count < 0) RaiseError(in, Error::Range);
  std::string_view text = ValueAt(in, place).text;
  if (text.size() * count > kTextLimit) RaiseError(in, Error::Length);
  std::string repeated;
  repeated.reserve(text.size() * count);
  for (int i = 0; i < count; ++i) repeated += text;
  Store(in, place, std::string_view(repeated));
}

// The cursor is after the target, on "=" or on the operator before it.
void AssignOne(Interpreter& in, Cursor& c, const Place& place) {
  in.arithmetic.marks = 0;
  Token op = c.Take();
  if (op != Token::Equal) c.Expect(Token::Equal);
  if (place.IsText()) {
    if (op == Token::Equal)
      Store(in, place, c.Text());
    else if (op == Token::Plus)
      Append(in, place, c.Text());
    else
      Repeat(in, place, c.Integer());
    return;
  }
  // Copied before the expression is evaluated, so a function in it that changes the target has no
  // influence on the left operand.
  const Number old = ValueAt(in, place).number;
  Number value = c.Number();
  if (op != Token::Equal) value = Combine(in, op, old, value);
  AssignNumber(in, place, value);
}

// A{ALL}=B{ALL}: gives A the bounds of B if their sizes differ.
void TakeBounds(Interpreter& in, Cursor c, Variable& target) {
  // The cursor is a copy, so the caller's stays in front of the value.
  c.Expect(Token::Equal, Error::Subscript);
  if (!c.At(Token::NumberName) && !c.At(Token::StringName)) RaiseError(in, Error::Subscript);
  bool whole;
  Variable& source = c.Name(&whole);
  if (!whole || source.kind != target.kind || !source.array) RaiseError(in, Error::Subscript);
  // Only the counts are compared, not the shapes: a target of 2 by 6 keeps its bounds for a source
  // of 3 by 4.
  if (target.array && target.array->Count() == source.array->Count()) return;
  // The copy supplies the bounds. Its values are blanked, as AssignElements fills them in
  // afterwards. It is complete before the old array is freed.
  auto array = std::make_unique<Array>(*source.array);
  std::fill(array->numbers.begin(), array->numbers.end(), Number());
  std::fill(array->texts.begin(), array->texts.end(), std::string());
  FreeArray(in, target);
  target.array = std::move(array);
}

// Runs the assignment once for each element. Operands like B{ALL} give the element at the same
// position. A retry begins with the element that failed.
void AssignElements(Interpreter& in, Cursor& c, const uint8_t* target, int64_t count) {
  if (count == 0) RaiseError(in, Error::Subscript);
  const int64_t outerIndex = in.elementIndex, outerCount = in.elementCount;
  const Scratch::Mark mark = in.scratch.Top();
  in.elementCount = count;
  const size_t increments = in.errors.increments.size();
  Progress& at = in.errors.attempt.at;
  // Progress from a failed run may lie beyond an array that has become smaller since. With element
  // 7 and a count of 5, the assignment begins anew at 0.
  if (at.element >= count) at = {};
  // The position moves on only when an element is done. An error at element 1 of 3 leaves it
  // there, and the retry assigns 1 and 2.
  for (in.elementIndex = at.element; in.elementIndex < count; in.elementIndex = ++at.element) {
    c.Move(target);
    Place place = c.Target();
    AssignOne(in, c, place);
    in.scratch.GoBack(mark);
    ApplyIncrements(in, increments);  // the next element gets the next number
    EndPart(in, increments);
  }
  // Clears the progress, or the next array assignment would skip elements.
  EndParts(in);
  in.elementIndex = outerIndex;
  in.elementCount = outerCount;
}

// Returns the number of elements in a slice. Gives a variable without DIM its bounds.
int64_t SliceCount(Interpreter& in, Cursor c, Variable& variable) {
  // The cursor is a copy placed after the opening brace. With sizes of 4 and 10, {2:3,*} counts 2
  // * 10 = 20.
  Array bounds;
  int64_t count = 1;
  int d = 0;
  for (; !c.At(Token::CloseBrace); ++d) {
    if (d == 3) RaiseError(in, Error::Range);
    int64_t from, to;
    if (c.Accept(Token::Star)) {
      if (!variable.array) RaiseError(in, Error::Subscript);
      from = variable.array->lower[d];
      to = from + variable.array->sizes[d] - 1;
    } else {
      from = c.Integer();
      to = c.Accept(Token::Colon) ? c.Integer() : from;
    }
    // A range may run backwards: 5:2 has the size 4 and the lower bound 2, like 2:5.
    const int64_t size = std::abs(to - from) + 1;
    // The size is checked before it enters the product, so one huge range can't overflow it.
    if (size > kMostElements || (count *= size) > kMostElements) RaiseError(in, Error::Range);
    bounds.lower[d] = static_cast<int32_t>(std::min(from, to));
    bounds.sizes[d] = static_cast<int32_t>(size);
    c.Accept(Token::Comma);
  }
  if (!variable.array) {
    bounds.dimensions = std::max(d, 1);
    MakeArray(in, variable, bounds);
  } else {
    // Dimensions that the slice leaves out count in full: {2:3} of a 4 by 10 array also has 20
    // elements.
    for (; d < 3; ++d) count *= variable.array->sizes[d];
  }
  return count;
}

void CountBy(Interpreter& in, const Place& place, Token sign) {
  if (place.IsText()) RaiseError(in, Error::ValueKind);
  const Number by = sign == Token::Increment ? 1 : -1;
  AssignNumber(in, place, Add(in.arithmetic, ValueAt(in, place).number, by));
}

}  // namespace

// Each assignment of a list is a statement of its own, so none is repeated when a later one fails.
void AssignmentStatement(Interpreter& in, Cursor& c) {
  const uint8_t* target = c.Code();
  const uint8_t* behindName = SkipToken(target, c.InLine().End());
  if (IsAt(behindName, Token::All)) {
    Cursor ahead = c;
    Variable& variable = ahead.Name();
    // After this the variable has an array, which AssignElements needs for its count: TakeBounds
    // supplies one or raises an error.
    if (!variable.array || in.parameters[param::kArraysTakeOverBounds])
      TakeBounds(in, ahead, variable);
    AssignElements(in, c, target, variable.array->Count());
  } else if (IsAt(behindName, Token::OpenBrace)) {
    Cursor ahead = c;
    Variable& variable = ahead.Name();
    ahead.Move(behindName + 1);
    AssignElements(in, c, target, SliceCount(in, ahead, variable));
  } else {
    Place place = c.Target();
    if (c.At(Token::Increment) || c.At(Token::Decrement))
      CountBy(in, place, c.Take());
    else
      AssignOne(in, c, place);
  }
  c.Accept(Token::Comma);
}

void IncrementStatement(Interpreter& in, Cursor& c) {
  // Taken in a statement of its own, since C++ doesn't fix the order in which arguments are
  // evaluated.
  Token sign = c.Take();
  CountBy(in, c.Target(), sign);
}

int64_t ElementsNamed(Interpreter& in, Cursor c) {
  bool isWhole;
  Variable& variable = c.Name(&isWhole);
  // Checked before SliceCount, which would otherwise create the missing array.
  if (!variable.array) RaiseError(in, Error::Subscript);
  if (isWhole) return variable.array->Count();
  c.Expect(Token::OpenBrace);
  int64_t count = SliceCount(in, c, variable);
  if (count == 0) RaiseError(in, Error::Subscript);
  return count;
}

}  // namespace vlt
