#include "builtins/program/program_text.h"

#include <algorithm>

#include "base/bytes.h"
#include "base/characters.h"
#include "base/encoding.h"
#include "base/text.h"
#include "builtins/program/programs.h"
#include "core/code.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/source.h"
#include "platform/folder.h"

namespace vlt {
namespace {

constexpr char kEndOfFile = 26;

// Iterates over the lines of a file, without their line ends.
class TextLines {
 public:
  explicit TextLines(std::string_view text) : rest_(text) {
    if (rest_.ends_with(kEndOfFile)) rest_.remove_suffix(1);
  }

  int Count() const {
    const bool endsInLine = !rest_.empty() && rest_.back() != '\n';
    return static_cast<int>(std::ranges::count(rest_, '\n')) + endsInLine;
  }
  bool AtEnd() const { return rest_.empty(); }
  char First() const { return rest_.empty() ? '\0' : rest_.front(); }
  int Taken() const { return taken_; }
  std::string_view Next() {
    ++taken_;
    size_t end = rest_.find('\n');
    std::string_view line = rest_.substr(0, end);
    rest_.remove_prefix(end == rest_.npos ? rest_.size() : end + 1);
    if (line.ends_with('\r')) line.remove_suffix(1);
    if (line.ends_with(kEndOfFile)) line.remove_suffix(1);
    return line;
  }

 private:
  std::string_view rest_;
  int taken_ = 0;
};

// Uses the step from the time of the start-up. Later changes by AUTO and SETPARAMS apply only to
// typed lines: the same text must get the same numbers, whatever program loads it.
int LineStep(Interpreter& in) {
  const int atStart = ProgramsOf(in).lineStep;
  return atStart ? atStart : in.parameters[param::kLineStep];
}

// Returns true if a compiled line refers to others by their numbers.
bool NamesLine(const std::string& code) {
  auto* at = reinterpret_cast<const uint8_t*>(code.data());
  auto* const end = at + code.size();
  for (at += 2; at < end && !EndsLine(at); at = SkipToken(at, end))
    if (IsAt(at, Token::LineNumber) && ShortAt(at + 1)) return true;
  return false;
}

bool EndsInRemark(const std::string& code) {
  auto* at = reinterpret_cast<const uint8_t*>(code.data());
  auto* const end = at + code.size();
  for (at += 2; at < end; at = SkipToken(at, end)) {
    if (IsRemark(at)) return true;
    if (EndsLine(at) || IsAt(at, Token::Table)) return false;
  }
  return false;
}

bool MayPartRemark(std::string_view source) {
  return source.ends_with(" \\");
}

class TextReader {
 public:
  TextReader(Interpreter& in, std::string_view text, Program& program, bool endsAtEnd)
      : in_(in),
        linesBefore_(program.starter.empty() ? 0 : 1),
        lines_(text),
        program_(program),
        isNumbered_(IsDigit(lines_.First())),
        endsAtEnd_(endsAtEnd),
        step_(StepFor(lines_.Count())),
        fileStep_(StepFor(lines_.Count() + linesBefore_)) {}

  void Read() {
    bool isEmpty = true;
    while (!lines_.AtEnd()) {
      std::string source(NextLine());
      const int place = Place();
      if (!isNumbered_) source.insert(0, std::to_string(NextNumber(source)) + ' ');
      std::string code = Compile(source);
      while (GoesOn(source, code)) {
        if (source.ends_with('\\')) source.pop_back();
        std::string_view more = NextLine();
        if (!isNumbered_ && more.starts_with(':')) more.remove_prefix(1);
        code = Compile(source += more);
      }
      if (code[0] == 0 && code[1] == 0) {
        if (source.find_first_not_of(" \t") == source.npos) continue;
        const bool isBehindBlank = IsDigit(source[source.find_first_not_of(" \t")]);
        Refuse(place,
               isBehindBlank ? " has a space before its number"
                             : " needs a number from 1 to " + std::to_string(kLastLine),
               source);
      }
      isEmpty &= code.size() == 3;
      if (isNumbered_) numbers_.push_back({place, NumberOf(code)});
      const bool isLast = endsAtEnd_ && static_cast<Token>(code[2] & 0xFF) == Token::End;
      if (isNumbered_)
        StoreNumbered(code);
      else if (code.size() > 3)
        unnumbered_.push_back({std::move(code), place});
      if (isLast) break;
    }
    if (isEmpty) Fail(Error::NoProgram);
    program_.isUnnumbered = !isNumbered_;
    StoreUnnumbered();
  }

  std::vector<int> doubleLines;  // lines whose number a later line has taken
  // In a program without line numbers that is too long for the usual step: lines that refer to
  // others by number.
  std::vector<int> misledLines;
  int step() const { return step_; }

  // Converts line positions in the file to the line numbers that errors, LIST and the prompt use.
  std::vector<int> Numbered(std::vector<int> places) const {
    for (int& place : places) {
      const auto behind = std::ranges::upper_bound(numbers_, place, {}, &NumberAt::place);
      if (behind != numbers_.begin()) place = std::prev(behind)->number;
    }
    places.erase(std::ranges::unique(places).begin(), places.end());
    return places;
  }

 private:
  // Long programs without line numbers get a smaller step.
  int StepFor(int lines) const {
    return std::clamp(kLastLine / std::max(lines, 1), 1, LineStep(in_));
  }

  std::string_view NextLine() {
    const std::string_view line = lines_.Next();
    for (const char c : line)
      if (static_cast<uint8_t>(c) < ' ' && c != '\t') {
        Advise(in_, Error::FileType,
               "Line " + std::to_string(Place()) + " has the character " + std::to_string(c) +
                   ", which no text file contains");
        Fail(Error::FileType);
      }
    return line;
  }

  int Place() const { return linesBefore_ + lines_.Taken(); }  // line in the file, from 1

  int NextNumber(const std::string& source) {
    if (IsDigit(source.empty() ? '\0' : source[0]))
      Refuse(Place(), " begins with a number, but the first line doesn't", source);
    if ((number_ += step_) > kLastLine)
      Refuse(Place(), " gets no number, because the highest is " + std::to_string(kLastLine),
             source);
    return number_;
  }

  [[noreturn]] void Refuse(int place, const std::string& why, std::string_view source) {
    constexpr size_t kShown = 60;
    Advise(in_, Error::LineNumber,
           "Line " + std::to_string(place) + why + ": " +
               std::string(TrimLeft(source).substr(0, kShown)));
    Fail(Error::LineNumber);
  }

  static int NumberOf(const std::string& code) { return ReadBig<uint16_t>(code.data()); }

  void StoreNumbered(std::string& code) {
    const int number = NumberOf(code);
    if (code.size() > 3 && program_.FindExactly(number)) doubleLines.push_back(number);
    program_.Store(std::move(code));
  }

  // The line number shows the position in the file. But if lines refer to others by number, "#!..."
  // and continuation lines are not counted, because such programs have always been numbered that
  // way.
  void StoreUnnumbered() {
    const bool namesLines =
        std::ranges::any_of(unnumbered_, NamesLine, &Unnumbered::code) || Place() > kLastLine;
    for (Unnumbered& line : unnumbered_) {
      if (!namesLines)
        WriteBig<uint16_t>(line.code.data(), static_cast<uint16_t>(line.place * fileStep_));
      numbers_.push_back({line.place, NumberOf(line.code)});
      if (step_ < LineStep(in_) && NamesLine(line.code)) misledLines.push_back(NumberOf(line.code));
      program_.Store(std::move(line.code));
    }
  }

  std::string Compile(const std::string& source) {
    return CompileSource(in_, source, program_).code;
  }

  // Returns true if the next line of the file continues this one. A remark may end with any
  // character, such as the backslash of a folder, so a line with a number of its own never continues it.
  bool GoesOn(const std::string& source, const std::string& code) const {
    if (lines_.AtEnd()) return false;
    if (!isNumbered_ && lines_.First() == ':') return true;
    if (!source.ends_with('\\') && !source.ends_with(';')) return false;
    const bool begins = isNumbered_ && IsDigit(lines_.First());
    if (!EndsInRemark(code)) return source.ends_with('\\') || !begins;
    return isNumbered_ ? source.ends_with('\\') && !begins
                       : MayPartRemark(source) && IsBlank(lines_.First());
  }

  struct Unnumbered {
    std::string code;
    int place;
  };

  Interpreter& in_;
  const int linesBefore_;
  TextLines lines_;
  Program& program_;
  const bool isNumbered_, endsAtEnd_;
  const int step_, fileStep_;
  int number_ = 0;
  std::vector<Unnumbered> unnumbered_;
  struct NumberAt {
    int place, number;
  };
  std::vector<NumberAt> numbers_;
};

}  // namespace

static void WarnOfLines(Interpreter& in, const Program& program, const std::vector<int>& lines,
                        std::string text) {
  if (lines.empty()) return;
  text += " in line ";
  for (const int& line : lines) text += (&line == &lines[0] ? "" : ", ") + std::to_string(line);
  if (!program.path.empty()) text += " of " + PathFromHere(program.path);
  in.host->Warn(text);
}

void ReportLossyLines(Interpreter& in, const Program& program) {
  WarnOfLines(in, program, program.lossyLines, "Characters that Windows-1252 lacks became \"?\"");
}

void ReadProgramText(Interpreter& in, std::string_view file, Program& program, bool endsAtEnd) {
  if (file.starts_with('\xFF')) {
    Advise(in, Error::FileType,
           "Another BASIC has saved it in its own format: save it there as text");
    Fail(Error::FileType);
  }
  DecodedText text = DecodeText(file);
  std::string_view lines = text.bytes;
  program.starter =
      lines.starts_with("#!") ? lines.substr(0, lines.find('\n')) : std::string_view();
  if (!program.starter.empty())
    lines.remove_prefix(std::min(program.starter.size() + 1, lines.size()));
  TextReader reader(in, lines, program, endsAtEnd);
  reader.Read();
  program.lossyLines = reader.Numbered(std::move(text.lossyLines));
  ReportLossyLines(in, program);
  WarnOfLines(in, program, reader.Numbered(std::move(text.otherLines)),
              "Characters are in Windows-1252, but elsewhere in UTF-8,");
  WarnOfLines(in, program, reader.doubleLines,
              "The same number appears twice, and only the second line is kept,");
  WarnOfLines(in, program, reader.misledLines,
              "This long program numbers its lines in steps of " + std::to_string(reader.step()) +
                  ": use labels instead of line numbers");
  program.encoding = text.encoding;
}

namespace {

// Line numbers can be omitted if reading the file produces the same ones again. Empty lines fill
// gaps, such as those that a statement of several lines leaves.
bool CanOmitNumbers(const Program& program, int step) {
  constexpr int kWidestGap = 30;
  int before = 0;
  for (const auto& line : program.Lines()) {
    int number = line->Number();
    if (number == kEndLine) break;
    if (number % step != 0 || number - before > kWidestGap * step) return false;
    before = number;
  }
  return program.isUnnumbered;
}

// Returns "0010 A=1" without the number; a line that doesn't compile has a question mark there.
// Without numbers, the first and the last character decide whether lines belong together, so a
// blank is added where they would join by mistake.
std::string WithoutNumber(std::string_view source, const std::string& code) {
  const size_t behind = source.find_first_not_of("0123456789");
  if (behind == source.npos) return {};
  std::string line(source.substr(behind + 1));
  if (line.starts_with(':') || IsDigit(line.empty() ? '\0' : line[0])) line.insert(0, 1, ' ');
  const bool wouldGoOn =
      EndsInRemark(code) ? MayPartRemark(line) : line.ends_with('\\') || line.ends_with(';');
  if (wouldGoOn) line += ' ';
  return line;
}

// Marks the line breaks inside a long statement, so that reading joins the lines again.
void JoinBrokenLines(std::string& source) {
  constexpr size_t kTabWidth = 6;
  for (size_t at = source.find('\n'); at != source.npos; at = source.find('\n', at + 3)) {
    size_t text = std::min(source.find_first_not_of('\t', at + 1), source.size());
    std::string blanks(kTabWidth * (text - at - 1), ' ');
    source.replace(at, text - at, " \\\n" + blanks);
  }
}

std::string WithCarriageReturns(std::string_view lines) {
  std::string text;
  for (char c : lines) {
    if (c == '\n' && !text.ends_with('\r')) text += '\r';
    text += c;
  }
  return text;
}

}  // namespace

std::string WriteProgramText(Interpreter& in, const Program& program) {
  const int step = LineStep(in);
  // Programs that refer to lines by number are written with numbers: a line inserted at the top
  // would shift all others.
  const bool omitsNumbers = CanOmitNumbers(program, step) &&
                            std::ranges::none_of(program.Lines(), NamesLine, &Line::code);
  std::string text = program.starter;
  if (!text.empty()) text += '\n';
  // Number that the next line of the file gets when it is read again, see StoreUnnumbered.
  int next = step;
  if (!text.empty() && program.LineAt(0).Number() > step) next += step;
  for (const auto& line : program.Lines()) {
    if (line->Number() == kEndLine) break;
    std::string source = ListText(in, line->code);
    if (in.parameters[param::kListWidth]) JoinBrokenLines(source);
    if (omitsNumbers) {
      for (; next < line->Number(); next += step) text += '\n';
      next += step * (1 + static_cast<int>(std::ranges::count(source, '\n')));
    }
    text += omitsNumbers ? WithoutNumber(source, line->code) : source;
    text += '\n';
  }
  if (program.encoding.crlf) text = WithCarriageReturns(text);
  return EncodeText(text, program.encoding);
}

}  // namespace vlt
