// Builds expression trees from token code.
#include <algorithm>

#include "base/bytes.h"
#include "core/code.h"
#include "core/expression_nodes.h"
#include "core/step.h"

namespace vlt {
namespace {

// Returns 0 for anything but a binary operator. AND, OR and LIKE have rules of their own.
int Precedence(uint8_t byte) {
  Token token = static_cast<Token>(byte);
  if (token >= Token::Equal && token <= Token::Less) return 1;
  if (token == Token::Plus || token == Token::Minus) return 2;
  if (token == Token::Star || token == Token::Slash || token == Token::Remainder) return 3;
  return token == Token::Power ? 4 : 0;
}

class Parser {
 public:
  Parser(Interpreter& i, const Line& l, const uint8_t* c)
      : in(i),
        line(const_cast<Line&>(l)),
        p(c),
        end(l.End()),
        copies(l.prepared && l.prepared->runsCode) {}

  ParsedExpression Parse(ParseMode mode) {
    ExpressionPtr root;
    switch (mode) {
      case ParseMode::Full:
        root = Full();
        break;
      case ParseMode::TextOnly:
        root = WithJoins(Operand());
        break;
      case ParseMode::Operand:
        root = Operand();
        break;
      case ParseMode::Target:
        root = Target();
        break;
      case ParseMode::Name:
        root = Variable();
        break;
    }
    return {std::move(root), p};
  }

 private:
  // These loops implement the rules of the language: strings are joined and compared before anything
  // else; operators of the same precedence are evaluated from left to right, and so are AND and OR.
  ExpressionPtr Full(ExpressionPtr first = nullptr) {
    ExpressionPtr left = Operators(0, std::move(first));
    while (At(Token::And) || At(Token::Or)) {
      Token op = static_cast<Token>(*p++);
      left = MakeLogical(op, std::move(left), Operators(0));
    }
    return left;
  }

  ExpressionPtr Operators(int level, ExpressionPtr left = nullptr) {
    if (!left) {
      left = Operand();
      if (left->kind == Kind::Either && BeginsOperator()) return Either(std::move(left), level);
    }
    left = Compared(std::move(left));
    while (p < end && Precedence(*p) > level) {
      Token op = static_cast<Token>(*p);
      int strength = Precedence(*p++);
      left = MakeBinary(op, std::move(left), Operators(strength));
    }
    return left;
  }

  // If only the evaluation shows the kind of an operand, what follows is parsed for both kinds.
  // Both readings consume the same tokens, up to the end of the comparison or sum at this level.
  ExpressionPtr Either(ExpressionPtr operand, int level) {
    const uint8_t* start = p;
    ExpressionPtr text;
    const uint8_t* textEnd = nullptr;
    try {
      text = Operators(level, std::make_unique<HeldOperand>(Kind::Text));
      textEnd = p;
    } catch (const ValueError&) {
      text = nullptr;
    }
    p = start;
    ExpressionPtr number = Operators(level, std::make_unique<HeldOperand>(Kind::Number));
    if (text && textEnd != p) text = nullptr;
    return std::make_unique<Choice>(std::move(operand), std::move(number), std::move(text));
  }

  bool BeginsOperator() const { return p < end && (Precedence(*p) > 0 || At(Token::Like)); }

  ExpressionPtr WithJoins(ExpressionPtr first) {
    if (first->kind == Kind::Number || !At(Token::Plus)) return first;
    auto joined = std::make_unique<Joined>();
    joined->parts.push_back(std::move(first));
    while (At(Token::Plus)) {
      ++p;
      joined->parts.push_back(Operand());
    }
    return joined;
  }

  // A string operand with everything that is joined to it, and its comparison or pattern.
  ExpressionPtr Compared(ExpressionPtr first) {
    if (first->kind != Kind::Text) return first;
    ExpressionPtr left = WithJoins(std::move(first));
    if (p < end && (Precedence(*p) == 1 || At(Token::Like))) {
      Token op = static_cast<Token>(*p++);
      return std::make_unique<TextComparison>(op, std::move(left), WithJoins(Operand()));
    }
    if (p < end && Precedence(*p) > 0) Fail(Error::Code);
    return left;
  }

  ExpressionPtr Operand() {
    if (int by = TakeIncrement()) return PrefixIncrement(by);
    Token token = static_cast<Token>(Next());
    switch (token) {
      case Token::NumberName:
        return NumberOperand();
      case Token::StringName:
        return TextOperand();
      case Token::LitInteger:
        return std::make_unique<ConstantNumber>(vlt::Number(Short()));
      case Token::LitScaled:
      case Token::LitExponent:
        return Literal();
      case Token::LitString:
      case Token::LitHex:
        return std::make_unique<ConstantText>(std::string(Bytes(Short())));
      case Token::LitMnemonic:
        return std::make_unique<ConstantText>("\x1b" + std::string(Bytes(2)));
      case Token::OpenParen: {
        ExpressionPtr inner = Full();
        Close(Token::CloseParen);
        return std::make_unique<Parentheses>(std::move(inner));
      }
      case Token::Plus:
        return Operand();
      case Token::Minus:
        return std::make_unique<Negative>(Operand());
      case Token::Handle:
        return Member();
      default:
        --p;
        return FunctionOrVariable();
    }
  }

  ExpressionPtr PrefixIncrement(int by) {
    ExpressionPtr target = Operand();
    if (!dynamic_cast<PlaceExpression*>(target.get()) || target->kind != Kind::Number)
      Fail(Error::ValueKind);
    return std::make_unique<Increment>(std::move(target), by, true);
  }

  ExpressionPtr Literal() {
    int scale = static_cast<int8_t>(Next());
    int64_t mantissa = static_cast<int64_t>(ReadBigField(Bytes(6)));
    return std::make_unique<ConstantNumber>(vlt::Number(mantissa, scale));
  }

  ExpressionPtr NumberOperand() {
    ExpressionPtr place =
        Subscripted(Kind::Number, line.program->names.Index(Kind::Number, Name()));
    int by = TakeIncrement();
    if (!by) return place;
    return std::make_unique<Increment>(std::move(place), by, false);
  }

  ExpressionPtr TextOperand() {
    std::unique_ptr<PlaceExpression> place =
        Subscripted(Kind::Text, line.program->names.Index(Kind::Text, Name()));
    return Part(std::move(place));
  }

  std::unique_ptr<PlaceExpression> Part(std::unique_ptr<PlaceExpression> place) {
    if (!At(Token::OpenParen)) return place;
    ++p;
    ExpressionPtr start = Full(), length;
    if (At(Token::Comma)) {
      ++p;
      length = Full();
    }
    Close(Token::CloseParen);
    return std::make_unique<PartOfText>(std::move(place), std::move(start), std::move(length));
  }

  std::unique_ptr<PlaceExpression> Subscripted(Kind kind, uint32_t name) {
    RefreshCells(in);
    bool list = At(Token::OpenSubscript) || (kind == Kind::Number && At(Token::OpenParen));
    if (!list && !At(Token::OpenBrace) && !At(Token::All)) {
      if (kind == Kind::Text) return std::make_unique<TextVariable>(name, copies);
      return std::make_unique<NumberVariable>(name);
    }
    Token opening = static_cast<Token>(Next());
    if (opening == Token::OpenBrace || opening == Token::All) {
      auto element = std::make_unique<ElementInHand>(kind, name, copies);
      if (opening == Token::OpenBrace) ParseSlice(element->parts);
      return element;
    }
    std::vector<ExpressionPtr> subscripts;
    do subscripts.push_back(Full());
    while (At(Token::Comma) && ++p);
    Close(opening == Token::OpenSubscript ? Token::CloseSubscript : Token::CloseParen);
    return std::make_unique<Element>(kind, name, copies, std::move(subscripts));
  }

  void ParseSlice(std::vector<ExpressionPtr>& parts) {
    while (!At(Token::CloseBrace)) {
      if (parts.size() == 6) Fail(Error::Range);
      if (At(Token::Star)) {
        ++p;
        parts.resize(parts.size() + 2);
      } else {
        parts.push_back(Full());
        ExpressionPtr to;
        if (At(Token::Colon)) {
          ++p;
          to = Full();
        }
        parts.push_back(std::move(to));
      }
      if (At(Token::Comma)) ++p;
    }
    ++p;
  }

  ExpressionPtr Target() {
    Token token = static_cast<Token>(Next());
    if (token == Token::NumberName)
      return Subscripted(Kind::Number, line.program->names.Index(Kind::Number, Name()));
    if (token != Token::StringName) Fail(Error::Code);
    return Part(Subscripted(Kind::Text, line.program->names.Index(Kind::Text, Name())));
  }

  ExpressionPtr Variable() {
    const auto kind = static_cast<Kind>(Next());
    if (kind != Kind::Number && kind != Kind::Text) Fail(Error::Code);
    const uint32_t name = line.program->names.Index(kind, Name());
    RefreshCells(in);
    if (kind == Kind::Text) return std::make_unique<TextVariable>(name, copies);
    return std::make_unique<NumberVariable>(name);
  }

  // handle'member{'member}: only the module of the objects knows the members.
  ExpressionPtr Member() {
    const uint8_t* start = p;
    p = SkipOperand(start - 1, end);
    FunctionPreparer prepare = in.handlers.Function(Token::Handle).prepare;
    if (!prepare) Fail(Error::NotAvailable);
    return prepare(in, line, start);
  }

  ExpressionPtr FunctionOrVariable() {
    Token token = TokenAt(p, end);
    uint8_t kinds = kTokenClasses[*p];
    const uint8_t* arguments = p + (IsTwoByte(token) ? 2 : 1);
    if (kinds & kVariableToken) {
      p = arguments;
      return std::make_unique<SystemVariable>(in.handlers.Variable(token));
    }
    if (!(kinds & kFunctionToken)) Fail(Error::Code);
    p = SkipOperand(p, end);
    const FunctionEntry& entry = in.handlers.Function(token);
    if (entry.prepare) return entry.prepare(in, line, arguments);
    return std::make_unique<FunctionCall>(entry, line, arguments, ReachesOut(token));
  }

  bool At(Token token) const { return p < end && IsAt(p, token); }
  void Close(Token token) {
    if (!At(token)) Fail(Error::Code);
    ++p;
  }
  // Returns 1 for X++ and ++X, -1 for X-- and --X, otherwise 0.
  int TakeIncrement() {
    Token token = TokenAt(p, end);
    if (token != Token::Increment && token != Token::Decrement) return 0;
    p += 2;
    return token == Token::Increment ? 1 : -1;
  }
  uint8_t Next() {
    if (p >= end - 1) Fail(Error::Code);  // the last byte is the end of the line
    return *p++;
  }
  int Short() {
    int high = Next();
    return high << 8 | Next();
  }
  std::string_view Bytes(size_t length) {
    if (length > static_cast<size_t>(end - 1 - p)) Fail(Error::Code);
    std::string_view bytes(reinterpret_cast<const char*>(p), length);
    p += length;
    return bytes;
  }
  std::string_view Name() { return Bytes(Next()); }

  Interpreter& in;
  Line& line;
  const uint8_t* p;
  const uint8_t* const end;
  const bool copies;
};

}  // namespace

ParsedExpression ParseExpression(Interpreter& in, const Line& line, const uint8_t* code,
                                 ParseMode mode) {
  return Parser(in, line, code).Parse(mode);
}

}  // namespace vlt
