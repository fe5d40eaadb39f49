#include "core/cursor.h"

#include "core/code.h"
#include "core/control.h"
#include "core/expression_nodes.h"
#include "core/interpreter.h"

namespace vlt {

const Expression& Cursor::Parse(ParseMode mode) {
  const PreparedLine::Parsed& parsed = ExpressionAt(*in_, *line_, code_, mode);
  code_ = line_->Begin() + parsed.end;
  return *parsed.root;
}

Value Cursor::Any() {
  return Parse(ParseMode::Full).Evaluate(*in_);
}
vlt::Number Cursor::Number() {
  return Parse(ParseMode::Full).AsNumber(*in_);
}
std::string_view Cursor::Text() {
  return Parse(ParseMode::TextOnly).AsText(*in_);
}
Value Cursor::Joined() {
  return Parse(ParseMode::TextOnly).Evaluate(*in_);
}
void Cursor::Skip() {
  code_ = SkipExpression(code_, line_->End());
}

int32_t Cursor::Integer() {
  int64_t value = Integer64();
  if (value != static_cast<int32_t>(value)) Fail(Error::Range);
  return static_cast<int32_t>(value);
}

int32_t Cursor::Integer(int32_t low, int32_t high) {
  const int32_t value = Integer();
  CheckRange(*in_, value, low, high);
  return value;
}

void CheckRange(Interpreter& in, int32_t value, int32_t low, int32_t high) {
  if (value < low || (high >= low && value > high)) {
    const std::string least = std::to_string(low);
    Advise(
        in, Error::Range,
        std::to_string(value) + " is not allowed here: the number must be " +
            (high < low ? "at least " + least : "from " + least + " to " + std::to_string(high)));
    Fail(Error::Range);
  }
}

int64_t Cursor::Integer64() {
  vlt::Number value = Number();
  return value.scale == 0 ? value.mantissa : WholeOf(*in_, value);
}

int32_t Cursor::Hundredths() {
  vlt::Number value = Number();
  value.scale -= 2;
  return ToInt32(value);
}

Place Cursor::Target() {
  auto& place = static_cast<const PlaceExpression&>(Parse(ParseMode::Target));
  Place target = place.Locate(*in_);
  CheckWritable(*in_, *target.variable);
  return target;
}

uint32_t Cursor::NameIndex() {
  const Expression& name = Parse(ParseMode::Name);
  return name.kind == Kind::Text ? static_cast<const TextVariable&>(name).name
                                 : static_cast<const NumberVariable&>(name).name;
}

Variable& Cursor::Name(bool* whole) {
  const uint32_t index = NameIndex();
  bool all = Accept(Token::All);
  if (whole) *whole = all;
  return CellVariable(*in_, index);
}

LineReference Cursor::Reference() {
  if (Accept(Token::Star)) return {0, Take()};
  return LineOnly();
}

LineReference Cursor::LineOnly() {
  if (Accept(Token::LineNumber)) return {Short(), Token::None};
  Expect(Token::Label);
  const std::string_view label = NameText();
  vlt::Line* target = line_->program->FindLabel(label, in_->CurrentLine());
  if (!target) RaiseMissingLabel(*in_, label);
  return {target->Number(), Token::None};
}

bool Cursor::ErrClause() {
  if (!Accept(Token::OptErr)) return false;
  in_->errors.branch = Reference();
  in_->errors.clauses = nullptr;
  return true;
}

std::string_view Cursor::Bytes(size_t length) {
  if (length >= static_cast<size_t>(line_->End() - code_)) Fail(Error::Code);
  std::string_view bytes(reinterpret_cast<const char*>(code_), length);
  code_ += length;
  return bytes;
}

std::string_view Cursor::NameText() {
  return Bytes(Byte());
}

}  // namespace vlt
