// Walks over token code, the bytes of compiled lines.
//
// A line consists of its number (two bytes, high byte first), the tokens of its statements, and
// 255. A token has one byte, or two after a prefix. Some tokens have a body:
//
//   1 2 10 250   name: a length below 128 and that many bytes, or, if the high bit is set in the
//                first byte, two bytes that index the names of a stored program
//   3 4          number: decimal places (signed), then six bytes, high byte first
//   5 6 9 227    string: a length of two bytes, and that many bytes
//   7 8 11       two bytes: a line number, a mnemonic, a whole number
//   252 253      two bytes: the index of a line in a stored program
//   0 206 207    everything up to the 255: a line that did not compile, a remark
//
// The code may come from a damaged file. So these functions never read beyond `end`, and raise
// Error::Code if the code doesn't end as it must.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "base/error.h"
#include "core/token.h"

namespace vlt {

enum TokenClass : uint8_t {
  kOperandToken = 1,    // a literal or a name
  kFunctionToken = 2,   // the first byte of a function
  kVariableToken = 4,   // the first byte of a system variable
  kStatementToken = 8,  // the first byte of a statement
  kEndToken = 16,       // ends a statement
  kOperatorToken = 32,  // between two operands
};

inline constexpr auto kTokenClasses = [] {
  std::array<uint8_t, 256> classes{};
  auto mark = [&](auto first, auto last, uint8_t kind) {
    for (int token = static_cast<int>(first); token <= static_cast<int>(last); ++token)
      classes[token] |= kind;
  };
  mark(Token::NumberName, Token::LitText, kOperandToken);
  mark(kVariablePrefix, Token::VarTimeOfDay, kVariableToken);
  mark(Token::Equal, Token::Or, kOperatorToken);
  mark(Token::Like, Token::Like, kOperatorToken);
  mark(kFunctionPrefix, Token::FnKen, kFunctionToken);
  mark(kMoreFunctionsPrefix, kMoreFunctionsPrefix, kFunctionToken);
  mark(kStatementPrefix, Token::EndSwitch, kStatementToken);
  for (Token token : {Token::CloseBrace, Token::Separator, Token::EndIf, Token::Else, Token::Rem,
                      Token::Remark, Token::EndOfLine})
    mark(token, token, kEndToken);
  return classes;
}();

inline bool EndsStatement(uint8_t token) {
  return kTokenClasses[token] & kEndToken;
}

// Returns true if this token of one byte stands there.
inline bool IsAt(const uint8_t* at, Token token) {
  return static_cast<Token>(*at) == token;
}

inline bool IsRemark(const uint8_t* at) {
  return IsAt(at, Token::Rem) || IsAt(at, Token::Remark);
}

// Returns true at a remark, at a line that did not compile, and at the end of the line: no statement follows.
inline bool EndsLine(const uint8_t* at) {
  return IsAt(at, Token::None) || IsRemark(at) || IsAt(at, Token::EndOfLine);
}

// Returns the token at a place, with both bytes if it has two.
inline Token TokenAt(const uint8_t* at, const uint8_t* end) {
  if (at >= end) return Token::None;
  if (IsTokenPrefix(*at) && at + 1 < end) return static_cast<Token>(Two(at[0], at[1]));
  return static_cast<Token>(*at);
}

// The Skip functions return the place after what they skip. This one skips a token and its body.
const uint8_t* SkipToken(const uint8_t* at, const uint8_t* end);
// Skips an operand with its subscripts, arguments and members, or a whole expression of any kind.
const uint8_t* SkipOperand(const uint8_t* at, const uint8_t* end);
const uint8_t* SkipExpression(const uint8_t* at, const uint8_t* end);
// Skips to the end of the parentheses or function whose first operand is at `at`, including the closing 38.
const uint8_t* SkipGroup(const uint8_t* at, const uint8_t* end, Token opening = Token::OpenParen);
// Skips from after the word of a statement to the token that ends it: ; } ELSE END_IF, a remark, or
// the end of the line.
const uint8_t* SkipStatement(const uint8_t* at, const uint8_t* end);
// Skips a line number, a label, or a * and its word.
const uint8_t* SkipReference(const uint8_t* at, const uint8_t* end);
// Skips the label at the beginning of a line and its colon, if there is one.
const uint8_t* SkipLabel(const uint8_t* at, const uint8_t* end);

// Returns true for functions that read their channel clause as a statement does: their token is
// followed by a real 36, which the 38 closes.
bool TakesChannelClause(Token function);

// Returns the ERR= that belongs to the statement itself and not to a function in it, or null. The
// line reference follows its token.
const uint8_t* FindErrClause(const uint8_t* statement, const uint8_t* end);

// Returns a name that is written out (`at` is its length byte), or the body of a 5, 6, 9 or 227.
std::string_view NameAt(const uint8_t* at, const uint8_t* end);
std::string_view TextAt(const uint8_t* at, const uint8_t* end);

// Returns true if a relation holds for two values. `comparison` is less than 0, 0, or greater than
// 0, as their order is.
inline bool Holds(Token relation, int64_t comparison) {
  switch (relation) {
    case Token::Equal:
      return comparison == 0;
    case Token::NotEqual:
      return comparison != 0;
    case Token::LessEqual:
      return comparison <= 0;
    case Token::GreaterEqual:
      return comparison >= 0;
    case Token::Greater:
      return comparison > 0;
    case Token::Less:
      return comparison < 0;
    default:
      Fail(Error::Code);
  }
}

inline int ShortAt(const uint8_t* at) {
  return at[0] << 8 | at[1];
}

}  // namespace vlt
