/*
 * Turns the source text of one line into token code. CompileLine reads the line number and, after
 * a number with a colon, appends the text to the line already there; CompileText then runs the
 * grammar machine over a SourceTape. The tape looks ahead from its current place, offers up to
 * three readings of what stands there, and writes the bytes of the one that is asked for. A Mark
 * takes back both reading and writing, while the farthest failure outlasts it and supplies the
 * error and the stop. A line that doesn't compile keeps its text, after its number and a 0.
 */
#include "core/compiler.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/characters.h"
#include "core/grammar_machine.h"
#include "core/lexicon.h"
#include "core/program.h"

namespace vlt {
namespace {

using grammar::SlotOf;

constexpr size_t kLongestSource = 0x6000;
// Match tests this before it writes, so the code can end beyond it by the last token and its body.
constexpr size_t kLongestCode = 29872;

// Also fills the unused entries of Ahead::also, so Match and Find must refuse it explicitly.
constexpr uint16_t kNoToken = 0;
constexpr uint16_t kComma = SlotOf(Token::Comma), kColon = SlotOf(Token::Colon),
                   kLabel = SlotOf(Token::Label), kNumberName = SlotOf(Token::NumberName),
                   kStringName = SlotOf(Token::StringName), kHandle = SlotOf(Token::Handle),
                   kMember = SlotOf(Token::Member), kText = SlotOf(Token::LitText),
                   kLineNumber = SlotOf(Token::LineNumber), kInteger = SlotOf(Token::LitInteger),
                   kEndOfLine = SlotOf(Token::EndOfLine);

// The compiler's tape: reads source text and writes code. How a piece of source is read depends on
// what the grammar asks for: PRINT may be the statement, a variable or a label.
class SourceTape {
 public:
  // Source place and code length belong together: going back in one without the other would write
  // tokens twice or lose them. The farthest failure is deliberately no part of it.
  struct Mark {
    const char* at;
    size_t written;
  };

  SourceTape(const Lexicon& lexicon, const CompileSettings& settings, std::string_view source,
             std::string& code)
      : lexicon_(lexicon),
        settings_(settings),
        at_(source.data()),
        end_(source.data() + source.size()),
        farthest_(at_),
        code_(code) {}

  int Next() { return Look().slot; }
  bool Sees(uint16_t slot) {
    const Ahead& ahead = Look();
    return slot == ahead.slot || slot == ahead.also[0] || slot == ahead.also[1];
  }
  // Returns the token of this set that can be next, or none.
  int Find(const uint64_t* set) {
    // The set is a bitmap in words of 64 bits: slot 70 is bit 6 of set[1]. The main reading is
    // tried before the alternatives.
    const Ahead& ahead = Look();
    for (uint16_t slot : {ahead.slot, ahead.also[0], ahead.also[1]})
      if (slot && set[slot / 64] >> slot % 64 & 1) return slot;
    return kNoToken;
  }

  bool Match(uint16_t slot);
  bool Number();
  bool Name(uint16_t slot);
  bool Rest();
  bool Digits();
  // Accepts a token that the code doesn't need: the source place moves on, but the bytes written
  // are cut off again.
  bool Drop(uint16_t slot) {
    size_t written = code_.size();
    if (!Match(slot)) return false;
    code_.resize(written);
    return true;
  }
  bool Byte(uint8_t byte) {
    code_ += static_cast<char>(byte);
    return true;
  }

  Mark Save() const { return {at_, code_.size()}; }
  void Restore(const Mark& mark) {
    at_ = mark.at;
    code_.resize(mark.written);
  }
  void Failed(int wantedKind = 0) {
    // Progress beyond the old farthest place makes the earlier reason obsolete, so it falls back
    // to a plain syntax error.
    if (at_ > farthest_) {
      farthest_ = at_;
      error_ = Error::Syntax;
      wantedKind_ = 0;
    }
    // A failure before the farthest place says nothing about the real mistake, so its kind is
    // ignored.
    if (at_ == farthest_ && wantedKind) wantedKind_ = wantedKind;
  }

  // The farthest place that any form has reached, and why it failed there.
  const char* Farthest() const {
    const char* at = farthest_;
    while (at < end_ && IsBlank(*at)) ++at;
    return at;
  }
  Error FarthestError() const { return error_; }
  Misfit FarthestMisfit() const {
    switch (wantedKind_) {
      case 0:
        return Misfit::kNone;
      case grammar::kString:
        return Misfit::kNumberForText;
      case grammar::kEither:
        return Misfit::kMixed;
      default:
        return Misfit::kTextForNumber;
    }
  }

 private:
  // The next token after blanks.
  struct Ahead {
    // Serves as the key of the cache: Look scans again only if the tape has moved. It is null at
    // first, which forces the first scan.
    const char* from = nullptr;  // where the search began
    const char* start = nullptr;
    const char* end = nullptr;
    uint16_t slot = kNoToken;
    uint16_t also[2] = {};  // other ways to read it
    const Lexicon::Word* word = nullptr;
  };
  struct ScannedName {
    uint16_t slot = kNoToken;
    const char* textEnd = nullptr;  // the end of the name itself
    const char* end = nullptr;      // the end after its $ or quote mark
  };

  const Ahead& Look() {
    if (ahead_.from != at_) Scan();
    return ahead_;
  }
  void Scan();
  ScannedName ScanName(const char* at) const;
  void WriteName(uint16_t slot, const char* start, const char* end);
  void WriteShort(size_t value) { AppendBig<uint16_t>(code_, static_cast<uint16_t>(value)); }
  // Writes the length of what follows `place` into the two bytes that were left free there.
  void WriteLengthAt(size_t place) {
    // The place is an index and not a pointer, since the code may have been reallocated while it
    // grew. The length fits into two bytes because CompileLine limits the source to 0x6000 bytes.
    WriteBig<uint16_t>(&code_[place], static_cast<uint16_t>(code_.size() - place - 2));
  }
  // Failed must come first: it resets the error to Syntax when it reaches a new farthest place,
  // and would otherwise wipe out this one.
  bool Reject(Error error) {
    Failed();
    if (at_ == farthest_) error_ = error;
    return false;
  }

  bool ReadLineNumber();
  bool ReadText();
  bool ReadHex();
  bool ReadMnemonic();
  bool ReadBracketed();

  const Lexicon& lexicon_;
  const CompileSettings& settings_;
  const char* at_;
  const char* end_;
  const char* farthest_;
  Error error_ = Error::Syntax;
  int wantedKind_ = 0;  // the kind that the value before it should have had; 0: no such error
  std::string& code_;
  Ahead ahead_;
};

void SourceTape::Scan() {
  ahead_ = {};
  ahead_.from = at_;
  const char* at = at_;
  while (at < end_ && IsBlank(*at)) ++at;
  ahead_.start = ahead_.end = at;
  // Lines from files and records end with a control character or the field separator. Any other unknown
  // character, such as a typographic dash, must not end the line: the rest would be lost without an error.
  if (at == end_ || static_cast<uint8_t>(*at) < 32 || *at == settings_.separator) {
    ahead_.slot = kEndOfLine;
    return;
  }
  char next = at + 1 < end_ ? at[1] : 0;
  // A point before a quote mark is left to ScanName, which reads the two as a handle.
  if (IsDigit(*at) || (*at == '.' && next != '\'')) {
    ahead_.slot = kInteger;
    // 100 may be a number or a line number, but .5 can only be a number.
    if (*at != '.') ahead_.also[0] = kLineNumber;
    return;
  }
  Lexicon::Found found = lexicon_.Find(at, end_, settings_.shortNames);
  if (!found.word) {
    // Text that is neither a word nor a name leaves the slot at kNoToken, which Match refuses.
    ahead_.slot = ScanName(at).slot;
    if (ahead_.slot == kNumberName) ahead_.also[0] = kLabel;
    return;
  }
  ahead_.word = found.word;
  ahead_.slot = found.word->slot;
  ahead_.end = found.end;
  switch (*at) {
    // The token of an option includes its comma. But where the grammar asks for a comma, it is read
    // as one. Only ERR= always wins, since it is allowed nearly everywhere.
    case ',':
      if (ahead_.slot != SlotOf(Token::OptErr)) ahead_.also[0] = kComma;
      break;
    case ':':
      ahead_.also[0] = kColon;
      break;
    case '[':
    case '{':
      ahead_.also[0] = kText;
      break;
    case '\'':
      // A blank before the quote mark rules out a member.
      if (at == at_) ahead_.also[0] = kMember;
      break;
    default: {
      bool isHandle = found.end < end_ && *found.end == '\'';
      if (found.word->flags & kMayBeVariable) ahead_.also[0] = isHandle ? kHandle : kNumberName;
      if (found.word->flags & kMayBeLabel && !isHandle) ahead_.also[1] = kLabel;
      // This replaces the reading as a variable or handle, if there was one.
      if (found.word->shorter) ahead_.also[0] = found.word->shorter->slot;
    }
  }
}

// Only looks, and leaves the tape where it is. A name that can't be read has the slot kNoToken.
SourceTape::ScannedName SourceTape::ScanName(const char* at) const {
  ScannedName name;
  const char* start = at;
  if (at + 1 < end_ && *at == '.' && at[1] == '\'') return {kHandle, at + 1, at + 2};
  if (at < end_ && *at == '%') ++at;
  if (at == end_ || !IsNameCharacter(*at) || *at == '.') return name;
  ++at;
  while (at < end_ && (settings_.shortNames ? IsDigit(*at) : IsNameCharacter(*at))) ++at;
  name.slot = kNumberName;
  if (at < end_ && *at == '$') {
    name.slot = kStringName;
    // The $ is implied by the token and left out of the text, so A$ is written as A. A % at the
    // end stays part of the name.
    name.textEnd = at++;
  } else {
    if (at < end_ && *at == '%') ++at;
    name.textEnd = at;
    if (at < end_ && *at == '\'') {
      name.slot = kHandle;
      ++at;
    }
  }
  name.end = at;
  // WriteName has one byte for the length, so a name that is too long is no token at all.
  if (name.textEnd - start > static_cast<ptrdiff_t>(kLongestName)) name.slot = kNoToken;
  return name;
}

void SourceTape::WriteName(uint16_t slot, const char* start, const char* end) {
  code_ += static_cast<char>(slot);
  code_ += static_cast<char>(end - start);
  for (const char* c = start; c < end; ++c) code_ += settings_.keepCase ? *c : Capital(*c);
}

bool SourceTape::Match(uint16_t slot) {
  const Ahead ahead = Look();
  if (slot != ahead.slot && slot != ahead.also[0] && slot != ahead.also[1]) return false;
  if (slot == kNoToken) return false;
  if (code_.size() > kLongestCode) Fail(Error::StatementTooLong);
  switch (static_cast<Token>(slot)) {
    case Token::NumberName:
    case Token::StringName:
    case Token::Handle:
    case Token::Label: {
      ScannedName name = ScanName(ahead.start);
      // A label must look like a plain numeric name: neither a $ or quote mark nor a % may end it.
      if (slot == kLabel && (name.slot != kNumberName || name.textEnd[-1] == '%')) return false;
      if (name.slot == kNoToken) return false;
      WriteName(slot, ahead.start, name.textEnd);
      at_ = name.end;
      return true;
    }
    case Token::Comma:
    case Token::Colon:
    case Token::Member:
      code_ += static_cast<char>(slot);
      // Takes one character, even if the lexicon found a longer word there. The rest of that word
      // is scanned anew.
      at_ = ahead.start + 1;
      return true;
    case Token::EndOfLine:
      code_ += static_cast<char>(slot);
      // Whatever follows a control character or the field separator is skipped here.
      at_ = end_;
      return true;
    case Token::LineNumber:
      return ReadLineNumber();
    case Token::LitString:
      return ReadText();
    case Token::LitHex:
      return ReadHex();
    case Token::LitMnemonic:
      return ReadMnemonic();
    case Token::LitText:
      return ReadBracketed();
    default:
      break;
  }
  const Lexicon::Word* word = ahead.word;
  at_ = ahead.end;
  if (slot != ahead.slot) {
    // AND( where the grammar asks for AND: the parenthesis is a token of its own.
    word = word->shorter;
    while (at_[-1] != '(') --at_;
    // The loop has stopped just behind the parenthesis. One more step back leaves it to be read as
    // the next token.
    --at_;
  }
  if (word->prefix) code_ += static_cast<char>(word->prefix);
  code_ += static_cast<char>(word->token);
  return true;
}

// Reads a name, even if it is a word of the language.
bool SourceTape::Name(uint16_t slot) {
  // Goes past Look and thus the lexicon, so that PRINT can be read as a name.
  const char* start = at_;
  while (start < end_ && IsBlank(*start)) ++start;
  ScannedName name = ScanName(start);
  if (name.slot != slot) return false;
  WriteName(slot, start, name.textEnd);
  at_ = name.end;
  return true;
}

bool SourceTape::Rest() {
  while (at_ < end_ && IsBlank(*at_)) ++at_;
  code_.append(at_, end_);
  at_ = end_;
  return true;
}

// Digits are added as long as the number stays below 2^48: its high 16 bits must be below 3276.
bool SourceTape::Number() {
  const Ahead ahead = Look();
  if (ahead.slot != kInteger) return false;
  const char* at = ahead.start;
  uint64_t mantissa = 0;
  int scale = 0;
  bool behindPoint = false;
  for (; at < end_; ++at) {
    if (*at == '.' && !behindPoint) {
      behindPoint = true;
      continue;
    }
    if (!IsDigit(*at)) break;
    // Below 3276 * 2^32, another digit gives at most 32760 * 2^32 - 1, which is less than 2^47.
    if (mantissa >> 32 < 3276) {
      mantissa = mantissa * 10 + (*at - '0');
      // Scale counts decimal places: 1.25 becomes 125 with scale 2. Once the mantissa is full,
      // further digits before the point lower the scale, and those behind it are dropped.
      scale += behindPoint;
    } else if (!behindPoint) {
      --scale;
    }
  }
  Token token = Token::LitScaled;
  auto beginsExponent = [&](const char* c) { return IsDigit(*c) || *c == '+' || *c == '-'; };
  // An E without a digit or sign after it isn't part of the number and stays for the next token.
  if (at + 1 < end_ && Capital(*at) == 'E' && beginsExponent(at + 1)) {
    ++at;
    bool negative = *at == '-';
    if (!IsDigit(*at)) ++at;
    int exponent = 0;
    // The cap keeps a long row of digits from overflowing the int.
    for (; at < end_ && IsDigit(*at); ++at) exponent = std::min(exponent * 10 + *at - '0', 10000);
    // 1.5E3 has mantissa 15 and scale 1 - 3 = -2, which is 15 * 100.
    scale += negative ? exponent : -exponent;
    token = Token::LitExponent;
  }
  // The short form holds whole numbers up to 65535: 100 becomes the token, 0 and 100. 10.0 has
  // scale 1 and 5E0 has an exponent, so both take the long form.
  if (token == Token::LitScaled && scale == 0 && mantissa <= 65535) {
    code_ += static_cast<char>(Token::LitInteger);
    WriteShort(mantissa);
  } else {
    const vlt::Number number = MakeNumber(static_cast<int64_t>(mantissa), scale);
    code_ += static_cast<char>(token);
    code_ += static_cast<char>(number.scale);
    char bytes[6];
    WriteBigField(bytes, sizeof bytes, number.mantissa);
    code_.append(bytes, sizeof bytes);
  }
  at_ = at;
  return true;
}

bool SourceTape::ReadLineNumber() {
  int number = 0;
  const char* at = Look().start;
  for (; at < end_ && IsDigit(*at); ++at) {
    number = number * 10 + *at - '0';
    // Tested after each digit, so the number can't overflow. The tape hasn't moved yet, and the
    // error is reported where the number begins.
    if (number > 65000) return Reject(Error::LineNumber);
  }
  // Line numbers in commands of the prompt aren't references in the program.
  bool inLine = (code_[0] || code_[1]) && code_.size() > 2 && code_[2] != static_cast<char>(kComma);
  // The number 0 remains allowed even where references to lines are not.
  if (settings_.noLineNumbers && number && inLine) return Reject(Error::LineReference);
  code_ += static_cast<char>(kLineNumber);
  WriteShort(number);
  at_ = at;
  return true;
}

bool SourceTape::ReadText() {
  const char* at = Look().start + 1;
  code_ += static_cast<char>(Token::LitString);
  size_t length = code_.size();
  WriteShort(0);
  for (;; ++at) {
    if (at == end_) return Reject(Error::Syntax);
    // A doubled quote mark stands for one: "a""b" gives a"b with length 3. After the first mark,
    // `at` is on the second, which is then copied as text.
    if (*at == '"' && (++at == end_ || *at != '"')) break;
    code_ += *at;
  }
  WriteLengthAt(length);
  at_ = at;
  return true;
}

// Reads pairs of hexadecimal digits, and writes their length before them.
bool SourceTape::Digits() {
  // Blanks between digits are ignored, and the first other character ends the row. No digits at
  // all give a length of 0.
  const char* at = at_;
  size_t length = code_.size();
  WriteShort(0);
  int high = -1;
  for (; at < end_; ++at) {
    if (IsBlank(*at)) continue;
    int digit = HexDigit(*at);
    if (digit < 0) break;
    if (high >= 0) {
      code_ += static_cast<char>(high << 4 | digit);
      high = -1;
    } else {
      high = digit;
    }
  }
  // An odd last digit becomes the high half of a byte: ABC gives AB C0.
  if (high >= 0) code_ += static_cast<char>(high << 4);
  WriteLengthAt(length);
  at_ = at;
  return true;
}

bool SourceTape::ReadHex() {
  const char* start = at_;
  // Digits reads from the current place, so the tape must first step over the opening mark.
  at_ = Look().start + 1;
  code_ += static_cast<char>(Token::LitHex);
  Digits();
  if (at_ < end_ && *at_ != '$') {
    // Going back first puts the error at the beginning of the literal and not at the wrong digit.
    at_ = start;
    return Reject(Error::HexDigits);
  }
  // The closing $ may be missing at the end of the source.
  if (at_ < end_) ++at_;
  return true;
}

bool SourceTape::ReadMnemonic() {
  const char* at = Look().start + 1;
  // Two characters must follow the quote mark, and then either a closing one or the end of the
  // source.
  bool closed = end_ - at == 2 || (end_ - at > 2 && at[2] == '\'');
  if (!closed) return Reject(Error::Position);
  code_ += static_cast<char>(Token::LitMnemonic);
  code_ += Capital(at[0]);
  code_ += Capital(at[1]);
  at_ = std::min(at + 3, end_);
  return true;
}

bool SourceTape::ReadBracketed() {
  const char* start = Look().start;
  // In ASCII, ] and } come two places after [ and {. Brackets don't nest: the first closing one
  // ends the text.
  const char* close = std::find(start + 1, end_, static_cast<char>(*start + 2));
  if (close == end_) return Reject(Error::Syntax);
  code_ += static_cast<char>(kText);
  WriteShort(close - start - 1);
  code_.append(start + 1, close);
  at_ = close + 1;
  return true;
}

// Appends the tokens of a line to its number. Returns false if the line doesn't compile: the result
// then has the error and the place where it arose.
bool CompileText(const Lexicon& lexicon, const CompileSettings& settings, std::string_view text,
                 CompileResult& result) {
  result.code.reserve(text.size() + text.size() / 2 + 16);
  SourceTape tape(lexicon, settings, text, result.code);
  try {
    if (grammar::Machine(tape).Run()) return true;
    result.error = tape.FarthestError();
    result.misfit = tape.FarthestMisfit();
  } catch (const ValueError& error) {
    // An error raised on the way takes precedence over the farthest failure, and no misfit is
    // recorded.
    result.error = error.error;
  }
  // CompileLine has set the stop to where the text begins, so the sum is a place in the whole
  // source.
  result.stop += tape.Farthest() - text.data();
  return false;
}

}  // namespace

CompileResult CompileLine(const Lexicon* lexicon, const CompileSettings& settings,
                          std::string_view source) {
  CompileResult result;
  size_t at = 0;
  int number = 0;
  for (; at < source.size() && IsDigit(source[at]); ++at) {
    number = number * 10 + source[at] - '0';
    if (number > kLastLine) {
      // Such a number can't be stored in the code, so the result has line number 0 and no
      // statements.
      result.code = {0, 0, '\xFF'};
      result.error = Error::LineNumber;
      return result;
    }
  }
  if (number && at < source.size() && source[at] == '?') ++at;
  auto skipBlanks = [&] {
    while (at < source.size() && IsBlank(source[at])) ++at;
  };
  skipBlanks();

  std::string joined;
  if (number && at < source.size() && source[at] == ':') {
    ++at;
    std::string present = settings.lineText ? settings.lineText(number) : "";
    if (!present.empty()) {
      // `source` becomes a view of `joined`, which therefore has to live until the function
      // returns.
      joined = present + std::string(source.substr(at));
      source = joined;
      // The joined text begins anew, so the number in front of the present line has to be skipped
      // again. `number` itself is kept.
      for (at = 0; at < source.size() && IsDigit(source[at]); ++at) continue;
      if (at < source.size() && source[at] == '?') ++at;
    }
    skipBlanks();
  }

  std::string& code = result.code;
  AppendBig<uint16_t>(code, static_cast<uint16_t>(number));
  result.stop = at;
  if (at == source.size()) {
    // A mere number gives three bytes, which StoreProgramLine takes as a request to delete the
    // line.
    code += '\xFF';
    return result;
  }
  // Tested only now, so that the limit covers a joined line as well.
  if (source.size() > kLongestSource) Fail(Error::StatementTooLong);

  std::string_view text = source.substr(at);
  if (!lexicon) {
    result.error = Error::NoLexicon;
  } else if (CompileText(*lexicon, settings, text, result)) {
    result.stop = source.size();
    return result;
  }
  // Removes the tokens written before the failure and keeps the number. The 0 marks the rest as
  // source text, so a numbered line can be stored and shown despite its error.
  code.resize(2);
  code += '\0';
  code += text;
  code += '\xFF';
  return result;
}

}  // namespace vlt
