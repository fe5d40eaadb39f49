#include "core/lint.h"

#include <algorithm>
#include <climits>
#include <map>

#include "base/characters.h"
#include "base/text.h"
#include "core/code.h"
#include "core/first_statement.h"
#include "core/foreign_syntax.h"
#include "core/lexicon.h"
#include "core/source.h"
#include "core/syntax_advice.h"

namespace vlt {
namespace {

bool IsInput(Token token) {
  return token == Token::Input || token == Token::Obtain;
}

// INPUT A$,END=DONE compares two variables and shows the result. Only ERR= can follow the list.
std::string MisplacedBranch(const uint8_t* statement, const uint8_t* end) {
  Token before = Token::None;
  for (const uint8_t* at = statement; !EndsStatement(*at); at = SkipToken(at, end)) {
    const Token token = TokenAt(at, end);
    const bool isSpelledOut = token == Token::NumberName && at[1] < 0x80;
    if (before == Token::Comma && isSpelledOut) {
      const std::string name(NameAt(at + 1, end));
      const uint8_t* const behind = SkipToken(at, end);
      if ((name == "END" || name == "DOM") && IsAt(behind, Token::Equal))
        return name + "= belongs in parentheses: INPUT (0," + name + "=...)";
    }
    before = token;
  }
  return {};
}

const uint8_t* SkipOperandOrToken(const uint8_t* at, const uint8_t* end) {
  const bool isOperand = kTokenClasses[*at] & (kOperandToken | kFunctionToken | kVariableToken) ||
                         IsAt(at, Token::OpenParen);
  return isOperand ? SkipOperand(at, end) : SkipToken(at, end);
}

// READ (1,ENDE=DONE) also compares two variables. The result is a number without an option's name,
// and is taken for a size or a record.
std::string MisplacedOption(const uint8_t* statement, const uint8_t* end) {
  const uint8_t* at = SkipToken(statement, end);
  if (!IsAt(at, Token::OpenParen)) return {};
  for (++at; !IsAt(at, Token::CloseParen) && !EndsStatement(*at);) {
    const bool isBehindComma = IsAt(at, Token::Comma);
    if (isBehindComma) ++at;
    const uint8_t* const behind = SkipOperandOrToken(at, end);
    if (isBehindComma && IsAt(at, Token::NumberName) && at[1] < 0x80 && IsAt(behind, Token::Equal))
      return std::string(NameAt(at + 1, end)) +
             "= is not an option of the channel, but a comparison";
    at = behind;
  }
  return {};
}

// GOSUB to a missing line goes to the next one. After the last line, the program ends.
std::string MissingSubroutine(const Line& line, const uint8_t* gosub) {
  const uint8_t* const target = SkipToken(gosub, line.End());
  if (!IsAt(target, Token::LineNumber)) return {};
  const int number = ShortAt(target + 1);
  if (line.program->LineAt(number).Number() != kEndLine) return {};
  return "GOSUB " + std::to_string(number) +
         " ends the program: there is no such line, nor a later one";
}

// After DEF, the program continues in the next line, even if more statements follow.
std::string LostBehindDefinition(const uint8_t* def, const uint8_t* end) {
  const uint8_t* const name = SkipToken(def, end);
  if (!IsAt(name, Token::NumberName) && !IsAt(name, Token::StringName)) return {};
  const uint8_t* const behind = SkipStatement(name, end);
  const bool isLost = IsAt(behind, Token::Separator) && !EndsLine(behind + 1);
  return isLost ? "statements after DEF in the same line never run" : "";
}

// Other languages require an argument for RND.
std::string ConstantChance(const uint8_t* rnd, const uint8_t* end) {
  const uint8_t* const argument = SkipToken(rnd, end);
  const bool isOne = IsAt(argument, Token::LitInteger) && ShortAt(argument + 1) == 1 &&
                     IsAt(SkipToken(argument, end), Token::CloseParen);
  return isOne ? "RND(1) is always 0: write RND for a fraction, RND(6) for 0 to 5" : "";
}

// The letters of strftime mean something else here: in DTE(0:"%Y-%m-%d"), the minute is in the
// middle.
std::string ForeignDateFormat(const uint8_t* dte, const uint8_t* end) {
  const uint8_t* const behind = SkipOperand(dte, end);
  for (const uint8_t* at = SkipToken(dte, end); at < behind; at = SkipToken(at, end)) {
    if (!IsAt(at, Token::LitString)) continue;
    for (std::string_view format = TextAt(at + 1, end); !format.empty();) {
      TakePart(format, "%");
      if (format.starts_with('d'))
        return "DTE( takes %D for the day and %M for the month; %m is the minute";
      format.remove_prefix(std::min<size_t>(format.size(), 1));
    }
  }
  return {};
}

// PRINT D$:"00/00/0000" prints D$ without the mask: in PRINT, only numbers have masks.
std::string MaskedString(const uint8_t* print, const uint8_t* end) {
  for (const uint8_t* at = SkipToken(print, end); !EndsStatement(*at);) {
    const uint8_t* const behind = SkipOperandOrToken(at, end);
    if (IsAt(at, Token::StringName) && IsAt(behind, Token::Colon)) {
      const std::string name = std::string(NameAt(at + 1, end)) + '$';
      return "PRINT ignores masks for strings: write STR(" + name + ":...)";
    }
    at = behind;
  }
  return {};
}

// IF X != 0 THEN ... only tests X and does nothing, because ! begins a remark.
std::string RemarkInCondition(const uint8_t* statement, const uint8_t* end) {
  const uint8_t* const behind = SkipExpression(SkipToken(statement, end), end);
  if (!IsAt(behind, Token::Remark)) return {};
  // A remark may be a heading such as !====.
  const bool isComparison = behind[1] == '=' && behind[2] != '=';
  return isComparison ? std::string(kUnequalAdvice) : "";
}

std::string SlipIn(const Line& line) {
  const uint8_t* const end = line.End();
  const bool isTyped = line.Number() == 0;  // GOSUB and DEF are errors there
  if (IsAt(FirstStatement(line), Token::Else))
    return "ELSE belongs in the line of its IF, or directly after its }";
  for (const uint8_t* at = line.FirstToken(); !EndsLine(at); at = SkipToken(at, end)) {
    const Token token = TokenAt(at, end);
    std::string slip;
    if (kTokenClasses[*at] & kStatementToken) slip = MisplacedOption(at, end);
    if (token == Token::FnDte) slip = ForeignDateFormat(at, end);
    if (IsInput(token)) slip = MisplacedBranch(at, end);
    if (token == Token::Print && slip.empty()) slip = MaskedString(at, end);
    if (token == Token::Gosub && !isTyped) slip = MissingSubroutine(line, at);
    if (token == Token::Def && !isTyped) slip = LostBehindDefinition(at, end);
    if (token == Token::FnRnd) slip = ConstantChance(at, end);
    if (token == Token::If || token == Token::While || token == Token::Until)
      slip = RemarkInCondition(at, end);
    if (!slip.empty()) return slip;
  }
  return {};
}

// Finds mistakes that a single line doesn't show, such as labels and braces that don't match.
class Surroundings {
 public:
  Surroundings(Interpreter& in, const Program& program) : in_(in), program_(program) {}

  // Returns the warning for a line. Requires: a call for each line, in order.
  std::string Slip(const Line& line) {
    std::string slip = OfBraces(line);
    if (slip.empty()) slip = OfLabel(line);
    if (slip.empty()) slip = OfEmptiedRecord(line);
    if (slip.empty()) slip = OfCases(TokenAt(FirstStatement(line), line.End()));
    if (!EndsLine(FirstStatement(line))) isReached_ = !EndsWithJump(line);
    return slip;
  }

 private:
  // A line that didn't compile may contain the matching brace.
  std::string OfBraces(const Line& line) {
    isUnclear_ |= UnreadableText(line).find_first_of("{}") != std::string_view::npos;
    if (isUnclear_) return {};
    const uint8_t* const end = line.End();
    for (const uint8_t* at = line.FirstToken(); !EndsLine(at); at = SkipToken(at, end)) {
      braces_ += IsAt(at, Token::OpenBrace) - IsAt(at, Token::CloseBrace);
      if (braces_ >= 0) continue;
      braces_ = 0;
      return "this } has no matching {";
    }
    return {};
  }

  // `first`: the first statement of the line.
  std::string OfCases(Token first) {
    if (first == Token::Switch) hadDefault_.push_back(false);
    if (hadDefault_.empty()) return {};
    if (first == Token::EndSwitch) hadDefault_.pop_back();
    if (first == Token::Default) hadDefault_.back() = true;
    return first == Token::Case && hadDefault_.back()
               ? "DEFAULT comes before this CASE, and takes its values"
               : "";
  }

  std::string OfLabel(const Line& line) {
    if (!IsAt(line.FirstToken(), Token::Label)) return {};
    const std::string name(NameAt(line.FirstToken() + 1, line.End()));
    const Line* const other = program_.FindLabel(name, line.Number());
    if (other != &line && IsNamed(name) && !IsNamed(name, &line))
      return name + ": is also a label in line " + std::to_string(other->Number()) +
             ", and nothing refers to this one";
    if (!hadDefault_.empty() && name == "DEFAULT" && !IsNamed(name))
      return "DEFAULT: is a label here; write DEFAULT without a colon";
    // After a jump, it may be an entry that other programs call.
    if (isReached_ && IsWholeStatement(name) && !IsNamed(name))
      return name + ": is a label here; separate statements with a semicolon";
    return {};
  }

  // DIM R$:"..." gives R$ empty fields, even if a record was just read into it.
  std::string OfEmptiedRecord(const Line& line) {
    const uint8_t* const end = line.End();
    for (const uint8_t* at = line.FirstToken(); !EndsLine(at); at = SkipToken(at, end)) {
      if (!(kTokenClasses[*at] & kStatementToken)) continue;
      const std::string record = std::exchange(record_, {});
      const Token verb = TokenAt(at, end);
      const uint8_t* const behind = SkipToken(at, end);
      if (verb == Token::Dim && !record.empty() && IsAt(behind, Token::StringName) &&
          NameAt(behind + 1, end) == record && IsAt(SkipToken(behind, end), Token::Colon))
        return "this DIM clears " + record + "$ after its READ RECORD: put the DIM first";
      if ((verb == Token::Read || verb == Token::Extract || verb == Token::Find) &&
          IsAt(behind, Token::Record))
        for (const uint8_t* item = behind; !EndsStatement(*item); item = SkipToken(item, end))
          if (IsAt(item, Token::StringName)) record_ = NameAt(item + 1, end);
    }
    return {};
  }

  // Returns true if any line refers to the label. With `place`, only references that lead to this
  // one of several equal labels count.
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
    if (name == "START" || name == "BEGIN") return false;  // used as headings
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
  std::vector<bool> hadDefault_;  // for each open SWITCH
  int braces_ = 0;
  std::string record_;      // variable into which the previous statement has read a record
  bool isReached_ = false;  // from the line above
  bool isUnclear_ = false;  // braces can't be matched
};

// Returns true if one letter is missing, superfluous, wrong or swapped with its neighbour. Short
// names, and names with digits, often differ only that much on purpose.
bool IsMistyped(std::string_view name, std::string_view meant) {
  constexpr size_t kShort = 3;
  if (std::max(name.size(), meant.size()) - name.ends_with('$') <= kShort) return false;
  const size_t same = std::ranges::mismatch(name, meant).in1 - name.begin();
  name.remove_prefix(same);
  meant.remove_prefix(same);
  const auto beginsWithDigit = [](std::string_view text) {
    return !text.empty() && IsDigit(text[0]);
  };
  if (name == meant || beginsWithDigit(name) || beginsWithDigit(meant)) return false;
  const auto behind = [](std::string_view text) { return text.substr(!text.empty()); };
  if (behind(name) == meant || name == behind(meant) || behind(name) == behind(meant)) return true;
  return name.size() > 1 && meant.size() > 1 && name[0] == meant[1] && name[1] == meant[0] &&
         name.substr(2) == meant.substr(2);
}

// Finds variables without a value that were probably meant as something else: the program reads
// them, passes them to nothing that could set them, and has ended without giving them a value.
// Examples are DATE$, which other languages set themselves, or PRIE for PRICE.
class MissingValues {
 public:
  explicit MissingValues(Interpreter& in) : in_(in) {}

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
        VariableTables& variables = *in_.level->variables;
        const Variable* const variable = variables.Find(kind, name);
        // An empty field of a record is normal.
        const bool isMissing =
            !variable || (variable == variables.Of(kind).Find(name) && !variable->HasValue());
        if (kind == Kind::Text) name += '$';
        Use& use = uses_.try_emplace(name, Use{line.Number(), true}).first->second;
        use.isMissing &= isMissing && IsRead(statement, before, end);
      }
      before = at;
    }
  }

  // Returns the warning for the first line with such a variable.
  std::string Advice() const {
    const std::vector<std::string> known = KnownNames();
    std::string first;
    int line = INT_MAX;
    for (const auto& [name, use] : uses_) {
      if (!use.isMissing || use.line >= line) continue;
      const std::string meant = Meant(name, known);
      if (meant.empty()) continue;
      first = InLine(use.line) + name + " is a variable without a value: " + meant;
      line = use.line;
    }
    return first;
  }

  static std::string InLine(int number) {
    return number ? "Line " + std::to_string(number) + ": " : "";
  }

 private:
  struct Use {
    int line;
    bool isMissing;
  };
  // Variables with values, fields, and the system's own variables.
  std::vector<std::string> KnownNames() const {
    std::vector<std::string> names;
    for (const Kind kind : {Kind::Number, Kind::Text})
      for (const Variable* variable : in_.level->variables->All(kind))
        if (variable->HasValue() || variable->hasPoint)
          names.push_back(MapBytes(variable->name, kUpperCase) + (kind == Kind::Text ? "$" : ""));
    for (const Lexicon::Word& word : in_.lexicon->words())
      if (kTokenClasses[word.prefix ? word.prefix : word.token] & kVariableToken)
        names.emplace_back(word.text);
    return names;
  }

  static std::string Meant(const std::string& name, const std::vector<std::string>& known) {
    const std::string_view foreign = AdviceForForeignValue(name);
    if (!foreign.empty()) return std::string(foreign);
    const auto meant = std::ranges::find_if(
        known, [&](const std::string& other) { return IsMistyped(name, other); });
    return meant == known.end() ? "" : "did you mean " + *meant + "?";
  }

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

std::string LintProgram(Interpreter& in, const Program& program) {
  if (program.isProtected || !in.lexicon) return {};
  try {
    Surroundings surroundings(in, program);
    for (const auto& line : program.Lines()) {
      std::string slip = surroundings.Slip(*line);
      if (slip.empty()) slip = SlipIn(*line);
      if (!slip.empty()) return MissingValues::InLine(line->Number()) + slip;
    }
  } catch (const ValueError&) {  // damaged code raises its error when it runs
  }
  return {};
}

std::string LintLastRun(Interpreter& in) {
  const Program& program = *in.level->program;
  if (program.isProtected || !in.lexicon) return {};
  if (std::string slip = LintProgram(in, program); !slip.empty()) return slip;
  MissingValues values(in);
  for (const auto& line : program.Lines()) values.Read(*line);
  return values.Advice();
}

std::string LintLastRun(Interpreter& in, const Line& typed) {
  if (std::string slip = SlipIn(typed); !slip.empty()) return slip;
  MissingValues values(in);
  values.Read(typed);
  return values.Advice();
}

}  // namespace vlt
