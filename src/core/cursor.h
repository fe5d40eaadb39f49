// The way in which handlers of statements and functions read their operands.
//
// A handler starts behind its own token. It evaluates operands, accepts the words and separators
// that its form names, and leaves the cursor on the token that ends the statement or the argument
// list.
#pragma once

#include <cassert>
#include <cstdint>
#include <string_view>

#include "core/code.h"
#include "core/expression.h"
#include "core/program.h"
#include "core/token.h"
#include "core/value.h"

namespace vlt {

class Interpreter;

// A line by number, or one of the words behind "*" (Token::Next, Token::Retry, ...).
struct LineReference {
  int number = 0;
  Token word = Token::None;
  explicit operator bool() const { return number != 0 || word != Token::None; }
};

class Cursor {
 public:
  Cursor(Interpreter& in, Line& line, const uint8_t* code) : in_(&in), line_(&line), code_(code) {}

  // The next token, of one or two bytes, without taking it.
  Token Peek() const {
    assert(code_ >= line_->Begin() && code_ <= line_->End());  // damaged code ends with a zero
    Token token = static_cast<Token>(*code_);
    return IsTokenPrefix(*code_) ? static_cast<Token>(Two(code_[0], code_[1])) : token;
  }
  bool At(Token token) const { return Peek() == token; }
  Token Take() {
    Token token = Peek();
    code_ += IsTwoByte(token) ? 2 : 1;
    return token;
  }
  bool Accept(Token token) {
    if (Peek() != token) return false;
    Take();
    return true;
  }
  void Expect(Token token, Error error = Error::Code) {
    if (!Accept(token)) Fail(error);
  }
  // True on a token that ends a statement: ; } ELSE END_IF a remark or the end of the line.
  bool AtEnd() const { return EndsStatement(*code_) || *code_ == 0; }

  // Operands. A text is good until the end of the statement, or until its variable changes.
  Value Any();              // number or text
  vlt::Number Number();     // Error::ValueKind for a text
  std::string_view Text();  // operands joined by +; what follows is not compared
  Value Joined();           // as Text, but a lone number may stand there
  int32_t Integer();        // Error::Range with decimals or beyond 32 bits
  // Also outside the range; no upper end when high < low.
  int32_t Integer(int32_t low, int32_t high);
  int64_t Integer64();
  int32_t Hundredths();  // times 100, rounded
  Place Target();        // where to store; checks that it may be written
  // A variable by its name alone; `whole` when {ALL} follows.
  Variable& Name(bool* whole = nullptr);
  uint32_t NameIndex();  // the same, by its index in the program's names
  void Skip();           // one expression, not evaluated

  LineReference Reference();  // a line number, a label or a word behind "*"
  LineReference LineOnly();   // without the words
  bool ErrClause();           // [,ERR=target], which becomes the statement's error branch

  // Raw bytes, for the forms that have them.
  uint8_t Byte() {
    if (code_ + 1 >= line_->End()) Fail(Error::Code);
    return *code_++;
  }
  int Short() {
    int high = Byte();
    return high << 8 | Byte();
  }
  std::string_view Bytes(size_t length);  // Error::Code when the line is shorter
  std::string_view NameText();            // a length byte and the name

  const uint8_t* Code() const { return code_; }
  void Move(const uint8_t* code) { code_ = code; }
  vlt::Line& InLine() const { return *line_; }
  Interpreter& In() const { return *in_; }

 private:
  const Expression& Parse(ParseMode mode);

  Interpreter* in_;
  vlt::Line* line_;
  const uint8_t* code_;
};

// Raises Error::Range with the value, as Cursor::Integer(low, high) does.
void CheckRange(Interpreter& in, int32_t value, int32_t low, int32_t high);

}  // namespace vlt
