#include "core/slips.h"

#include "core/code.h"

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

}  // namespace

std::string SilentSlip(const Program& program) {
  if (program.isProtected) return {};
  for (const auto& line : program.Lines())
    if (const std::string slip = SlipIn(*line); !slip.empty())
      return "Line " + std::to_string(line->Number()) + ": " + slip;
  return {};
}

}  // namespace vlt
