// Reads the operands of statements and functions from token code.
//
// A handler starts after its own token. It evaluates operands, accepts the words and separators of
// its form, and leaves the cursor on the token that ends the statement or the argument list.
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

// A line by number, or one of the words after "*" (Token::Next, Token::Retry, ...).
struct LineReference {
  int number = 0;
  Token word = Token::None;
  explicit operator bool() const { return number != 0 || word != Token::None; }
};

class Cursor {
 public:
  Cursor(Interpreter& in, Line& line, const uint8_t* code) : in_(&in), line_(&line), code_(code) {}

  // Returns the next token, of one or two bytes, without moving.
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
  // Returns true on a token that ends a statement: ; } ELSE END_IF, a remark or the end of the line.
  bool AtEnd() const { return EndsStatement(*code_) || *code_ == 0; }

  // Operands. A string is valid until the end of the statement, or until its variable changes.
  Value Any();              // number or string
  vlt::Number Number();     // Error::ValueKind for a string
  std::string_view Text();  // operands joined by +; a comparison after them isn't read
  Value Joined();           // like Text, but a single number is allowed
  int32_t Integer();        // Error::Range with decimals or beyond 32 bits
  // Raises Error::Range outside of the limits, too. With high < low there is no upper limit.
  int32_t Integer(int32_t low, int32_t high);
  int64_t Integer64();
  int32_t Hundredths();  // times 100, rounded
  Place Target();        // a place to store into; Error::Access if it is protected
  // A variable by its name alone. Sets `whole` to true if {ALL} follows.
  Variable& Name(bool* whole = nullptr);
  uint32_t NameIndex();  // the same, by its index in the program's names
  void Skip();           // skips one expression without evaluating it

  LineReference Reference();  // a line number, a label or a word after "*"
  LineReference LineOnly();   // without these words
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
  std::string_view Bytes(size_t length);  // Error::Code if the line is shorter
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

// Raises Error::Range with the value in the hint, as Cursor::Integer(low, high) does.
void CheckRange(Interpreter& in, int32_t value, int32_t low, int32_t high);

}  // namespace vlt
