/*
 * Finds where tokens, operands, expressions and statements end in tokenized code, without running
 * it. SkipToken knows the length of each token, and the other functions advance with it until the
 * structure they follow is complete. Parentheses need the context kept by Nesting, because
 * function tokens can open a group by themselves. StatementWalk keeps slices apart from blocks, as
 * both end with the same brace. ByteAt and Forward raise Error::Code where a read or step would
 * pass `end`.
 */
#include "core/code.h"

#include <algorithm>

#include "base/error.h"

namespace vlt {
namespace {

// Compares with the bytes that are left, so no pointer past `end` is ever formed. The result may
// be `end` itself, which ByteAt then refuses to read.
const uint8_t* Forward(const uint8_t* at, const uint8_t* end, int count) {
  if (end - at < count) Fail(Error::Code);
  return at + count;
}

uint8_t ByteAt(const uint8_t* at, const uint8_t* end) {
  if (at >= end) Fail(Error::Code);
  return *at;
}

bool IsFunction(Token token) {
  // The classes are listed by first byte: a two-byte token with the value 0x1234 is looked up
  // under 0x12.
  int first = IsTwoByte(token) ? static_cast<int>(token) >> 8 : static_cast<int>(token);
  return kTokenClasses[first] & kFunctionToken;
}

// Finds the tokens that open parentheses which a 38 will close. A few functions are a part of
// another form, and have no 38 of their own.
class Nesting {
 public:
  explicit Nesting(Token before = Token::None) : before_(before) {}

  // Returns by how much this token changes the depth.
  int Change(Token token) {
    int change = 0;
    if (token == Token::OpenParen || token == Token::ColonOpen) {
      change = 1;
    } else if (token == Token::CloseParen) {
      // FnFn and the functions with a channel clause don't count themselves. The parenthesis that
      // follows them has a token of its own, which does.
      change = -1;
    } else if (IsFunction(token) && token != Token::FnFn && !TakesChannelClause(token)) {
      // In the sequence FnDim, Read, function, only FnDim adds 1, so a single CloseParen brings
      // the depth back.
      bool part = before_ == Token::ColonSubscript ||  // a field format
                  (before_ == Token::OptRec && token == Token::FnFieldStr) ||
                  (before_ == Token::Read && beforeThat_ == Token::FnDim);
      change = part ? 0 : 1;
    }
    beforeThat_ = before_;
    before_ = token;
    return change;
  }

 private:
  Token before_, beforeThat_ = Token::None;
};

// Moves token by token to the end of a statement. A } that closes a slice doesn't end it.
struct StatementWalk {
  StatementWalk(const uint8_t* start, const uint8_t* e) : at(start), end(e) {}

  bool AtEnd() const {
    uint8_t token = ByteAt(at, end);
    return token == 0 || (EndsStatement(token) && !(IsAt(at, Token::CloseBrace) && slices > 0));
  }
  Token Step() {
    Token token = TokenAt(at, end);
    // A brace after Then or Else opens a block. It isn't counted, so the matching closing brace
    // ends the statement.
    bool block = before == Token::Then || before == Token::Else;
    if (token == Token::OpenBrace && !block) ++slices;
    if (token == Token::CloseBrace) --slices;
    before = token;
    at = SkipToken(at, end);
    return token;
  }

  const uint8_t* at;
  const uint8_t* end;
  int slices = 0;
  Token before = Token::None;
};

// Skips to after the closing token of [ ] or { }, from after the opening one.
const uint8_t* SkipBrackets(const uint8_t* at, const uint8_t* end, Token close) {
  // Only brackets of the same kind are counted. From inside the first bracket of A[B[1]], the
  // depth goes 1, 2, 1, 0.
  int depth = 1;
  while (true) {
    Token token = TokenAt(at, end);
    at = SkipToken(at, end);
    if (token == close && --depth == 0) return at;
    if (token == (close == Token::CloseSubscript ? Token::OpenSubscript : Token::OpenBrace))
      ++depth;
  }
}

// Skips subscripts, a part of a string, arguments of a method, a slice, or {ALL}.
const uint8_t* SkipTail(const uint8_t* at, const uint8_t* end) {
  // Loops because several tails can follow each other, such as subscripts and then a part of a
  // string. Nothing is looked for after {ALL}.
  while (true) {
    switch (TokenAt(at, end)) {
      case Token::OpenSubscript:
        at = SkipBrackets(at + 1, end, Token::CloseSubscript);
        break;
      case Token::OpenBrace:
        at = SkipBrackets(at + 1, end, Token::CloseBrace);
        break;
      case Token::OpenParen:
        at = SkipGroup(at + 1, end);
        break;
      case Token::All:
        return at + 1;
      default:
        return at;
    }
  }
}

// Skips the names that follow a handle.
const uint8_t* SkipMembers(const uint8_t* at, const uint8_t* end) {
  while (true) {
    if (TokenAt(at, end) == Token::OpenSubscript) at = SkipTail(at, end);
    Token kind = TokenAt(at, end);
    at = SkipToken(at, end);
    if (kind == Token::Member) return SkipToken(at, end);  // 'name.* : the list of all members
    if (kind == Token::Handle) continue;
    if (kind != Token::NumberName && kind != Token::StringName) Fail(Error::Code);
    at = SkipTail(at, end);
    if (TokenAt(at, end) != Token::Member) return at;
    ++at;
  }
}

}  // namespace

// Nesting and SkipOperand both depend on this list. For these functions, the token after the
// function opens the group, so one of them counting differently would end the group at the wrong
// place.
bool TakesChannelClause(Token function) {
  switch (function) {
    case Token::FnInd:
    case Token::FnKey:
    case Token::FnReadRecord:
    case Token::FnKef:
    case Token::FnKel:
    case Token::FnRno:
    case Token::FnKen:
    case Token::FnKec:
    case Token::FnKep:
      return true;
    default:
      return false;
  }
}

const uint8_t* SkipToken(const uint8_t* at, const uint8_t* end) {
  switch (static_cast<Token>(ByteAt(at, end))) {
    case Token::None:
    case Token::Rem:
    case Token::Remark:
    case Token::EndOfLine:
      // Nothing can follow these on a line, so a walk that reaches one stops with an error and
      // doesn't run on.
      Fail(Error::Code);
    case Token::NumberName:
    case Token::StringName:
    case Token::Label:
    case Token::Handle: {
      // A length below 128 is followed by that many characters: with 5, the token takes 7 bytes.
      // From 128, the form has a fixed size of 3 bytes.
      uint8_t length = ByteAt(at + 1, end);
      return Forward(at, end, length < 128 ? 2 + length : 3);
    }
    case Token::LitScaled:
    case Token::LitExponent:
      return Forward(at, end, 8);
    case Token::LitString:
    case Token::LitHex:
    case Token::LitText:
    case Token::Table:
      // The inner Forward makes sure that both length bytes exist before ShortAt reads them. A
      // text of 10 bytes takes 13 in all.
      return Forward(at, end, 3 + ShortAt(Forward(at, end, 3) - 2));
    case Token::LineNumber:
    case Token::LitMnemonic:
    case Token::LitInteger:
    case Token::StoredLine:
    case Token::StoredLabel:
      return Forward(at, end, 3);
    default:
      return Forward(at, end, IsTokenPrefix(*at) ? 2 : 1);
  }
}

// Starts after the opening token, hence the depth of 1. `opening` gives Nesting its first context:
// after FnDim, it must recognize a Read and the function behind it.
const uint8_t* SkipGroup(const uint8_t* at, const uint8_t* end, Token opening) {
  Nesting nesting(opening);
  for (int depth = 1; depth > 0;) {
    Token token = TokenAt(at, end);
    at = SkipToken(at, end);
    depth += nesting.Change(token);
  }
  return at;
}

// Signs and a leading ++ or -- are skipped until the operand proper is found, so -A and --A end
// where A does.
const uint8_t* SkipOperand(const uint8_t* at, const uint8_t* end) {
  while (true) {
    Token token = TokenAt(at, end);
    at = SkipToken(at, end);
    switch (token) {
      case Token::Plus:
      case Token::Minus:
      case Token::Increment:
      case Token::Decrement:
        continue;
      case Token::OpenParen:
        return SkipGroup(at, end);
      case Token::Handle:
        return SkipMembers(at, end);
      case Token::FnFn:
        // The name of the function comes first. Its arguments are optional, and without them the
        // operand ends here.
        at = SkipToken(at, end);
        return TokenAt(at, end) == Token::OpenParen ? SkipGroup(at + 1, end) : at;
      case Token::NumberName:
      case Token::StringName: {
        at = SkipTail(at, end);
        Token next = TokenAt(at, end);
        // An increment or decrement behind the name belongs to the operand and takes two bytes.
        return next == Token::Increment || next == Token::Decrement ? at + 2 : at;
      }
      default:
        if (!IsFunction(token)) return at;
        // With a channel clause, the opening token is skipped here, as SkipGroup expects to start
        // behind it.
        return SkipGroup(TakesChannelClause(token) ? SkipToken(at, end) : at, end, token);
    }
  }
}

// Precedence doesn't matter, as only the end is wanted: A+B*2 is one operand, then twice an
// operator with its operand.
const uint8_t* SkipExpression(const uint8_t* at, const uint8_t* end) {
  at = SkipOperand(at, end);
  while (kTokenClasses[ByteAt(at, end)] & kOperatorToken) at = SkipOperand(at + 1, end);
  return at;
}

// The result points to the token that ends the statement, not behind it.
const uint8_t* SkipStatement(const uint8_t* at, const uint8_t* end) {
  StatementWalk walk(at, end);
  while (!walk.AtEnd()) walk.Step();
  return walk.at;
}

// A reference is one token, except that a star is followed by its word.
const uint8_t* SkipReference(const uint8_t* at, const uint8_t* end) {
  bool word = TokenAt(at, end) == Token::Star;
  at = SkipToken(at, end);
  return word ? SkipToken(at, end) : at;
}

const uint8_t* SkipLabel(const uint8_t* at, const uint8_t* end) {
  return TokenAt(at, end) == Token::Label ? SkipToken(SkipToken(at, end), end) : at;
}

const uint8_t* FindErrClause(const uint8_t* statement, const uint8_t* end) {
  Nesting nesting;
  // If the statement began inside parentheses and the walk has left them, an ERR= at the outer
  // level counts. One in a later function doesn't.
  int depth = 0, outermost = 0;
  for (StatementWalk walk(statement, end); !walk.AtEnd();) {
    const uint8_t* at = walk.at;
    Token token = walk.Step();
    if (token == Token::OptErr && depth == outermost) return at;
    depth += nesting.Change(token);
    // Lowered after the token is counted. If a closing parenthesis takes the depth to -1, an ERR=
    // at -1 is found, but one inside a following function, at 0, is passed over.
    outermost = std::min(depth, outermost);
  }
  return nullptr;
}

// `at` is on the length byte, not on the token before it. The view points into the code and is
// valid only as long as that is.
std::string_view NameAt(const uint8_t* at, const uint8_t* end) {
  uint8_t length = ByteAt(at, end);
  if (length > 127) Fail(Error::Code);
  Forward(at, end, 1 + length);
  return {reinterpret_cast<const char*>(at + 1), length};
}

// `at` is on the two length bytes. They are checked before they are read, and then the whole text
// is checked against `end`.
std::string_view TextAt(const uint8_t* at, const uint8_t* end) {
  const uint8_t* text = Forward(at, end, 2);
  int length = ShortAt(at);
  Forward(text, end, length);
  return {reinterpret_cast<const char*>(text), static_cast<size_t>(length)};
}

}  // namespace vlt
