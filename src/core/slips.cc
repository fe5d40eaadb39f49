#include "core/slips.h"

#include <map>

#include "base/characters.h"
#include "core/code.h"
#include "core/habits.h"

namespace vlt {
namespace {

bool IsInput(Token token) {
  return token == Token::Input || token == Token::Obtain;
}

// INPUT A$,END=DONE compares two variables and shows the result. Only ERR= stands behind the list.
std::string MisplacedBranch(const uint8_t* statement, const uint8_t* end) {
  Token before = Token::None;
  for (const uint8_t* at = statement; !EndsStatement(*at); at = SkipToken(at, end)) {
    const Token token = TokenAt(at, end);
    const bool isSpelledOut = token == Token::NumberName && at[1] < 0x80;
    if (before == Token::Comma && isSpelledOut) {
      const std::string name(NameAt(at + 1, end));
      const uint8_t* const behind = SkipToken(at, end);
      if ((name == "END" || name == "DOM") && IsAt(behind, Token::Equal))
        return name + "= stands in parentheses: INPUT (0," + name + "=...)";
    }
    before = token;
  }
  return {};
}

// A number that is missing means the next line. Behind the last one the program ends.
std::string MissingSubroutine(const Line& line, const uint8_t* gosub) {
  const uint8_t* const target = SkipToken(gosub, line.End());
  if (!IsAt(target, Token::LineNumber)) return {};
  const int number = ShortAt(target + 1);
  if (line.program->LineAt(number).Number() != kEndLine) return {};
  return "GOSUB " + std::to_string(number) + " ends the program: there is no such line";
}

std::string SlipIn(const Line& line) {
  const uint8_t* const end = line.End();
  for (const uint8_t* at = line.FirstToken(); !EndsLine(at); at = SkipToken(at, end)) {
    const Token token = TokenAt(at, end);
    std::string slip;
    if (IsInput(token)) slip = MisplacedBranch(at, end);
    if (token == Token::Gosub) slip = MissingSubroutine(line, at);
    if (!slip.empty()) return slip;
  }
  return {};
}

// What other languages fill by themselves, such as DATE$, is a variable here like any other. It was meant as there when
// the program reads it, gives it to nobody who could fill it, and has ended without a value in it.
class ForeignValues {
 public:
  explicit ForeignValues(Interpreter& in) : in_(in) {}

  void Read(const Line& line) {
    const uint8_t* const end = line.End();
    Token statement = Token::None;
    const uint8_t* before = end;
    for (const uint8_t* at = line.FirstToken(); !EndsLine(at); at = SkipToken(at, end)) {
      const Token token = TokenAt(at, end);
      if (kTokenClasses[*at] & kStatementToken) statement = token;
      const bool isName = token == Token::NumberName || token == Token::StringName;
      if (isName && at[1] < 0x80) {
        const Kind kind = token == Token::StringName ? Kind::Text : Kind::Number;
        std::string name = MapBytes(NameAt(at + 1, end), kUpperCase);
        const Variable* variable = in_.level->variables->Find(kind, name);
        if (kind == Kind::Text) name += '$';
        if (!AdviceForForeignValue(name).empty()) {
          Use& use = uses_.try_emplace(name, Use{line.Number(), true}).first->second;
          use.isForeign &= IsRead(statement, before, end) && !(variable && variable->HasValue());
        }
      }
      before = at;
    }
  }

  // Of the first line that has one.
  std::string Advice() const {
    const std::pair<const std::string, Use>* first = nullptr;
    for (const auto& use : uses_)
      if (use.second.isForeign && (!first || use.second.line < first->second.line)) first = &use;
    if (!first) return {};
    return InLine(first->second.line) + first->first +
           " is a variable without a value: " + std::string(AdviceForForeignValue(first->first));
  }

  static std::string InLine(int number) {
    return number ? "Line " + std::to_string(number) + ": " : "";
  }

 private:
  struct Use {
    int line;
    bool isForeign;
  };
  static bool IsRead(Token statement, const uint8_t* before, const uint8_t* end) {
    const Token token = TokenAt(before, end);
    if (token != Token::None && kTokenClasses[*before] & kFunctionToken) return true;
    switch (token) {
      case Token::Print:
      case Token::If:
      case Token::While:
      case Token::Until:
      case Token::On:
        return true;
      case Token::Comma:
        return statement == Token::Print;
      default:
        return token >= Token::Equal && token <= Token::Or;
    }
  }

  Interpreter& in_;
  std::map<std::string, Use> uses_;
};

}  // namespace

std::string SilentSlip(Interpreter& in) {
  const Program& program = *in.level->program;
  if (program.isProtected) return {};
  ForeignValues values(in);
  for (const auto& line : program.Lines()) {
    if (const std::string slip = SlipIn(*line); !slip.empty())
      return ForeignValues::InLine(line->Number()) + slip;
    values.Read(*line);
  }
  return values.Advice();
}

std::string SilentSlip(Interpreter& in, const Line& typed) {
  ForeignValues values(in);
  values.Read(typed);
  return values.Advice();
}

}  // namespace vlt
