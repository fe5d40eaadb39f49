#include "core/slips.h"

#include <algorithm>
#include <map>

#include "base/characters.h"
#include "core/code.h"
#include "core/first_statement.h"
#include "core/habits.h"
#include "core/lexicon.h"
#include "core/source.h"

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

// Other languages want an argument there.
std::string ConstantChance(const uint8_t* rnd, const uint8_t* end) {
  const uint8_t* const argument = SkipToken(rnd, end);
  const bool isOne = IsAt(argument, Token::LitInteger) && ShortAt(argument + 1) == 1 &&
                     IsAt(SkipToken(argument, end), Token::CloseParen);
  return isOne ? "RND(1) is always 0: RND gives a fraction, RND(6) 0 to 5" : "";
}

std::string SlipIn(const Line& line) {
  const uint8_t* const end = line.End();
  if (IsAt(FirstStatement(line), Token::Else))
    return "ELSE stands in the line of its IF, or behind its }";
  for (const uint8_t* at = line.FirstToken(); !EndsLine(at); at = SkipToken(at, end)) {
    const Token token = TokenAt(at, end);
    std::string slip;
    if (IsInput(token)) slip = MisplacedBranch(at, end);
    if (token == Token::Gosub) slip = MissingSubroutine(line, at);
    if (token == Token::FnRnd) slip = ConstantChance(at, end);
    if (!slip.empty()) return slip;
  }
  return {};
}

// What a line alone does not show: whether its label and its braces are what they seem.
class Surroundings {
 public:
  Surroundings(Interpreter& in, const Program& program) : in_(in), program_(program) {}

  // Of each line in its turn.
  std::string Slip(const Line& line) {
    std::string slip = OfBraces(line);
    if (slip.empty()) slip = OfLabel(line);
    if (slip.empty()) slip = OfEmptiedRecord(line);
    const Token first = TokenAt(FirstStatement(line), line.End());
    switches_ += (first == Token::Switch) - (first == Token::EndSwitch);
    if (!EndsLine(FirstStatement(line))) isReached_ = !LeadsAway(line);
    return slip;
  }

 private:
  // One that cannot be read may have the other brace.
  std::string OfBraces(const Line& line) {
    isUnclear_ |= UnreadableText(line).find_first_of("{}") != std::string_view::npos;
    if (isUnclear_) return {};
    const uint8_t* const end = line.End();
    for (const uint8_t* at = line.FirstToken(); !EndsLine(at); at = SkipToken(at, end)) {
      braces_ += IsAt(at, Token::OpenBrace) - IsAt(at, Token::CloseBrace);
      if (braces_ >= 0) continue;
      braces_ = 0;
      return "this } has no {";
    }
    return {};
  }

  std::string OfLabel(const Line& line) {
    if (!IsAt(line.FirstToken(), Token::Label)) return {};
    const std::string name(NameAt(line.FirstToken() + 1, line.End()));
    const Line* const other = program_.FindLabel(name, line.Number());
    if (other != &line && IsNamed(name) && !IsNamed(name, &line))
      return name + ": stands in line " + std::to_string(other->Number()) +
             " too, and nothing leads to this one";
    if (switches_ > 0 && name == "DEFAULT" && !IsNamed(name))
      return "DEFAULT: is a label here; DEFAULT has no colon";
    // Behind the end of another part it may be where other programs call this one.
    if (isReached_ && IsWholeStatement(name) && !IsNamed(name))
      return name + ": is a label here; statements are parted by a semicolon";
    return {};
  }

  // DIM R$:"..." gives R$ its fields, and they are empty: also when a record was just read into it.
  std::string OfEmptiedRecord(const Line& line) {
    const uint8_t* const end = line.End();
    for (const uint8_t* at = line.FirstToken(); !EndsLine(at); at = SkipToken(at, end)) {
      if (!(kTokenClasses[*at] & kStatementToken)) continue;
      const std::string record = std::exchange(record_, {});
      const Token verb = TokenAt(at, end);
      const uint8_t* const behind = SkipToken(at, end);
      if (verb == Token::Dim && !record.empty() && IsAt(behind, Token::StringName) &&
          NameAt(behind + 1, end) == record && IsAt(SkipToken(behind, end), Token::Colon))
        return "this DIM empties " + record + "$ behind its READ RECORD: the layout comes first";
      if ((verb == Token::Read || verb == Token::Extract || verb == Token::Find) &&
          IsAt(behind, Token::Record))
        for (const uint8_t* item = behind; !EndsStatement(*item); item = SkipToken(item, end))
          if (IsAt(item, Token::StringName)) record_ = NameAt(item + 1, end);
    }
    return {};
  }

  // By any line, or by one that leads to this place of several.
  bool IsNamed(std::string_view label, const Line* place = nullptr) const {
    for (const auto& line : program_.Lines()) {
      const uint8_t* const end = line->End();
      for (const uint8_t* at = FirstStatement(*line); !EndsLine(at); at = SkipToken(at, end))
        if (IsAt(at, Token::Label) && NameAt(at + 1, end) == label &&
            (!place || program_.FindLabel(label, line->Number()) == place))
          return true;
    }
    return false;
  }

  bool IsWholeStatement(const std::string& name) const {
    if (name == "START" || name == "BEGIN") return false;  // headings
    const Lexicon::Found word = in_.lexicon->Find(name.data(), name.data() + name.size(), false);
    if (!word.word || word.end != name.data() + name.size()) return false;
    const size_t stop = in_.compileStop;
    const CompileResult compiled = CompileSource(in_, name, program_);
    in_.compileStop = stop;
    return !compiled.error &&
           kTokenClasses[static_cast<uint8_t>(compiled.code[2])] & kStatementToken;
  }

  Interpreter& in_;
  const Program& program_;
  int switches_ = 0, braces_ = 0;
  std::string record_;      // into which the statement before has read
  bool isReached_ = false;  // by what stands above
  bool isUnclear_ = false;  // where blocks begin and end
};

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

std::string SlipInText(Interpreter& in, const Program& program) {
  if (program.isProtected || !in.lexicon) return {};
  try {
    Surroundings surroundings(in, program);
    for (const auto& line : program.Lines()) {
      std::string slip = surroundings.Slip(*line);
      if (slip.empty()) slip = SlipIn(*line);
      if (!slip.empty()) return ForeignValues::InLine(line->Number()) + slip;
    }
  } catch (const ValueError&) {  // damaged code raises its error when it runs
  }
  return {};
}

std::string SilentSlip(Interpreter& in) {
  const Program& program = *in.level->program;
  if (program.isProtected) return {};
  if (std::string slip = SlipInText(in, program); !slip.empty()) return slip;
  ForeignValues values(in);
  for (const auto& line : program.Lines()) values.Read(*line);
  return values.Advice();
}

std::string SilentSlip(Interpreter& in, const Line& typed) {
  ForeignValues values(in);
  values.Read(typed);
  return values.Advice();
}

}  // namespace vlt
