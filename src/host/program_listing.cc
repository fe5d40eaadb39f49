#include "host/program_listing.h"

#include <algorithm>
#include <vector>

#include "channels/channels.h"
#include "core/code.h"
#include "core/command_mode.h"
#include "core/lexicon.h"
#include "core/line_editing.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/program_editing.h"
#include "core/source.h"
#include "platform/signals.h"
#include "terminal/input_ring.h"
#include "terminal/key_definitions.h"
#include "terminal/screen.h"

namespace vlt {
namespace {

constexpr int kPaperWidth = 79;
constexpr int kUnbroken = 511;
constexpr int kPageEndText = 128;  // number of the message at the end of a page
constexpr uint8_t kEscapeKey = 27;

// Reads a quoted, hexadecimal or bracketed string of an editing command without evaluating it.
std::string_view ReadPlainText(Cursor& c) {
  c.Take();
  return c.Bytes(c.Short());
}

bool AtPlainText(const Cursor& c) {
  return c.At(Token::LitText) || c.At(Token::LitString) || c.At(Token::LitHex);
}

}  // namespace

ProgramListing::Output ProgramListing::ToTerminal() {
  Output output{*FindChannel(in_, 0), kUnbroken};
  if (terminal().kind() == Terminal::Kind::kStream) return output;
  FitToTerminal(output);
  return output;
}

void ProgramListing::FitToTerminal(Output& output) const {
  const int columns = terminal().ColumnsInView(terminal().columns());
  output.width = columns > 9 ? columns : kUnbroken;
  output.page = std::max(terminal().linesInView() - 2, 1);
}

std::string ProgramListing::TextOf(const Line& line, bool indent, bool coloured) const {
  ListSettings settings = ListingSettings(in_);
  settings.indent = indent;
  std::string colours;
  if (coloured && in_.parameters[param::kColouredList]) colours = in_.channels->ListingColours();
  settings.colours = colours;
  const Step* next = StoppedBefore();
  if (!colours.empty() && next && next->line == &line)
    settings.running = static_cast<size_t>(next->code - line.Begin());
  return ListLine(*in_.lexicon, settings, line.code);
}

// Returns the step at which a program that lists itself is running, or at which a stopped program
// will continue.
const Step* ProgramListing::StoppedBefore() const {
  return in_.IsRunningProgram() ? in_.step : in_.level->standing.Next(in_);
}

// Shows the line number with a colour if the line doesn't compile, has a breakpoint, or comes next.
void ProgramListing::ShowNumber(std::string_view number, const Line& line) {
  TextWindow& window = terminal().screen().window();
  const Attributes before = window.attributes;
  const char mark = number.back();
  if (mark == '?' || mark == '>') {
    const int colour =
        mark == '?' ? in_.parameters[param::kErrorColour] : in_.parameters[param::kStopLineColour];
    terminal().Mnemonic(MnemonicCode('F', static_cast<char>('0' + colour)));
  } else {
    terminal().Mnemonic(MnemonicCode("SB"));
  }
  if (const Step* next = StoppedBefore(); next && next->line == &line) {
    terminal().Mnemonic(MnemonicCode("SF"));
    terminal().Mnemonic(MnemonicCode("BR"));
  }
  terminal().Write(number);
  terminal().SetLook(before);
}

// Highlights the matches, except in redirected output.
std::string ProgramListing::MarkFound(const std::string& text) const {
  if (terminal().kind() == Terminal::Kind::kStream || wanted_.empty()) return text;
  std::string marked;
  for (size_t at = 0;;) {
    size_t found = FindInLine(text, wanted_, at, in_.parameters[param::kSearchIgnoresCase]);
    marked += text.substr(at, found - at);
    if (found == text.npos) return marked;
    marked += "\x1B\x42R" + text.substr(found, wanted_.size()) + "\x1B\x45R";
    at = found + wanted_.size();
  }
}

bool ProgramListing::Show(Output& output, const Line& line, bool indent, bool markFound) {
  bool isTerminal = output.channel.number == 0;
  std::string text = TextOf(line, indent, isTerminal && !markFound);
  const std::vector<int>& stops = in_.debugging->stopLines;
  size_t behindNumber = line.Number() < 10000 ? 4 : 5;
  bool isStop = std::find(stops.begin(), stops.end(), line.Number()) != stops.end();
  if (isTerminal && isStop && text[behindNumber] == ' ') text[behindNumber] = '>';
  if (markFound) text = MarkFound(text);
  bool isFirst = isTerminal && terminal().IsAttended();
  for (std::string_view row : LayOutLine(text, line.Number(), output.width)) {
    if (output.page && !WaitAtPageEnd(output)) return false;
    if (std::exchange(isFirst, false)) {
      ShowNumber(row.substr(0, behindNumber + 1), line);
      row.remove_prefix(behindNumber + 1);
    }
    EndRow(output, row);
  }
  return !InterruptPending();
}

// After a full row, the cursor of a screen is already in the next one.
void ProgramListing::EndRow(Output& output, std::string_view text) {
  output.channel.PutText(text);
  const bool isScreen = output.channel.number == 0 && terminal().kind() != Terminal::Kind::kStream;
  if (!isScreen || text.empty() || terminal().column() != 0)
    output.channel.Mnemonic(MnemonicCode("LF"));
}

void ProgramListing::ShowPages(std::string_view lines) {
  Output output = ToTerminal();
  while (!lines.empty() && !InterruptPending()) {
    if (output.page && !WaitAtPageEnd(output)) return;
    size_t end = std::min(lines.find('\n'), lines.size());
    EndRow(output, lines.substr(0, end));
    lines.remove_prefix(std::min(end + 1, lines.size()));
  }
}

bool ProgramListing::WaitAtPageEnd(Output& output) {
  if (output.onPage++ < output.page) return true;
  output.onPage = 1;
  terminal().Write(ErrorText(in_, kPageEndText));
  std::optional<uint8_t> key = terminal().ReadKey();
  terminal().ring().PassOverRest();  // Page Down has three bytes
  terminal().Mnemonic(MnemonicCode("CR"));
  terminal().Mnemonic(MnemonicCode("CL"));
  FitToTerminal(output);  // the terminal may have been resized
  return key && *key != kEscapeKey && *key != static_cast<uint8_t>(kInterruptKey);
}

// LIST [EDIT] [channel] [lines]
void ProgramListing::List(Cursor& c) {
  RequireChangeable(in_);
  bool indent = c.Accept(Token::Edit) || in_.parameters[param::kIndentedList];
  if (!ReadChannelClause(in_, c, Token::List)) return;
  const Request request = CurrentRequest(in_);
  Channel& channel = *request.channel;
  Output output = channel.number == 0 ? ToTerminal() : Output{channel, kPaperWidth};
  channel.PrepareOutput();
  LineRange range = ReadLineRange(c);
  if (c.At(Token::NumberName) || c.At(Token::StringName)) RaiseError(in_, Error::NoLine);
  const auto& lines = in_.level->program->Lines();
  for (size_t i = in_.level->program->IndexAt(range.first);
       i < lines.size() && lines[i]->Number() <= range.last; ++i)
    if (!Show(output, *lines[i], indent)) break;
  channel.EndText(request);
}

// EDIT [line {clause}]
void ProgramListing::Edit(Cursor& c) {
  RequireChangeable(in_);
  int number = c.AtEnd() ? in_.typedLine : c.LineOnly().number;
  Line* line = in_.level->program->FindExactly(number);
  if (!line || number == kEndLine) RaiseError(in_, Error::LineNumber);
  std::string text = ListText(in_, line->code);
  if (c.AtEnd()) return Offer(*line);

  std::vector<EditClause> clauses;
  while (!c.AtEnd()) {
    EditClause clause{EditClause::kInsert, ""};
    if (c.Accept(Token::NumberName)) {
      std::string_view name = c.NameText();
      size_t action = name.size() == 1 ? std::string_view("CDR").find(name[0]) : name.npos;
      if (action == name.npos || !AtPlainText(c)) RaiseError(in_, Error::EditCommand);
      clause.action = static_cast<EditClause::Action>(action);
    } else if (!c.At(Token::LitText)) {
      RaiseError(in_, Error::EditCommand);
    }
    clause.text = ReadPlainText(c);
    clauses.push_back(clause);
  }
  Output output = ToTerminal();
  if (std::optional<Error> error = StoreAndShow(output, EditLine(text, clauses)))
    RaiseError(in_, *error);
}

// Puts the line on the prompt for editing. If it doesn't compile, the cursor is where the compiler
// stopped.
void ProgramListing::Offer(const Line& line) {
  std::string text = ListText(in_, line.code);
  TypedAhead ahead{text, kEditLine};
  if (*line.FirstToken() == 0) ahead.cursor = static_cast<int>(CompileSource(in_, text).stop);
  terminal().TypeAhead(ahead, true);
}

std::optional<Error> ProgramListing::StoreAndShow(Output& output, const std::string& text) {
  CompileResult compiled = CompileSource(in_, text);
  int number = ShortAt(reinterpret_cast<const uint8_t*>(compiled.code.data()));
  if (!number) RaiseError(in_, Error::NoLineNumber);
  StoreProgramLine(in_, compiled.code);
  if (Line* line = in_.level->program->FindExactly(number)) Show(output, *line);
  return compiled.error;
}

// [text] [EDIT | =text], number[text], number,line[text], number*[text]
ProgramListing::SearchRequest ProgramListing::ReadSearch(Cursor& c) {
  SearchRequest request;
  int number = c.InLine().Number();
  if (c.Accept(Token::Comma))
    request.range = {number, c.LineOnly().number};
  else if (c.Accept(Token::Star))
    request.range.first = number;
  else if (number)
    request.range = {number, number};
  else
    request.onlyNext = true;
  if (AtPlainText(c))
    if (std::string_view text = ReadPlainText(c); !text.empty()) wanted_ = text;
  if (c.Accept(Token::Equal)) request.replacement = ReadPlainText(c);
  request.edit = c.Accept(Token::Edit);
  return request;
}

void ProgramListing::Search(Cursor& c) {
  RequireChangeable(in_);
  SearchRequest request = ReadSearch(c);
  std::vector<int> numbers;
  for (const auto& line : in_.level->program->Lines())
    if (line->Number() >= request.range.first && line->Number() <= request.range.last)
      numbers.push_back(line->Number());
  // The next search starts after the line that was found last, and wraps around to the first line.
  if (request.onlyNext)
    std::rotate(numbers.begin(), std::upper_bound(numbers.begin(), numbers.end(), found_),
                numbers.end());

  Output output = ToTerminal();
  bool any = false;
  for (int number : numbers) {
    const Line& line = in_.level->program->LineAt(number);
    std::string text = ListText(in_, line.code);
    if (FindInLine(text, wanted_, 0, in_.parameters[param::kSearchIgnoresCase]) == text.npos)
      continue;
    bool goOn = true;
    if (request.replacement) {
      std::string changed = ReplaceInLine(text, wanted_, *request.replacement,
                                          in_.parameters[param::kSearchIgnoresCase]);
      if (changed == text) continue;
      StoreAndShow(output, changed);
    } else if (request.edit) {
      Offer(line);
    } else {
      goOn = Show(output, line, false, true);
    }
    any = true;
    found_ = number;
    if (request.onlyNext || !goOn) break;
  }
  if (!any) RaiseError(in_, Error::TextNotFound);
}

void ProgramListing::Register(HandlerTables& t) {
  t.Set(Token::List, [](Interpreter& in, Cursor& c) { ProgramListing(in).List(c); });
  t.Set(Token::Edit, [](Interpreter& in, Cursor& c) { ProgramListing(in).Edit(c); });
}

}  // namespace vlt
