#include "channels/text_channel.h"

#include <algorithm>

#include "base/line_drawing.h"
#include "core/parameter_names.h"
#include "drawing/printer_mnemonics.h"

namespace vlt {
namespace {

constexpr int kMostLine = 32000;

constexpr uint16_t kTranslation = MnemonicCode("@@");
constexpr uint16_t kGlyphs = MnemonicCode("GD");

// Mnemonics that only switch something on a terminal are skipped, as those of printers are.
constexpr uint16_t kPassedOver[] = {MnemonicCode("BG"), MnemonicCode("EG"), MnemonicCode("BI"),
                                    MnemonicCode("EI"), MnemonicCode("BO"), MnemonicCode("EO"),
                                    MnemonicCode("EL")};

// Page size of 'BM'
constexpr int kRecordedColumns = 85, kRecordedLines = 66;

// JC, JD, JL, JN, JR and JS leave the position in the line unchanged.
bool KeepsPlace(uint16_t code) {
  return code >> 8 == 'J' && IsPrinterMnemonic(code);
}

}  // namespace

void TextChannel::Send(std::string_view text) {
  const size_t over = std::min(text.size(), text_.size() - at_);
  if (isPrinting_ && ended_.empty() && at_ < before_.size && over > 0 && !before_.text)
    before_.text = text_.substr(0, before_.size);
  text_.replace(at_, over, text);
  at_ += text.size();
}

void TextChannel::Print(std::string_view text) {
  if (definitions.empty()) return PrintMapped(text);
  const MnemonicDefinition* glyphs = graphics_ ? FindDefinition(kGlyphs) : nullptr;
  const MnemonicDefinition* table = FindDefinition(kTranslation);
  if (!glyphs && !table) return PrintMapped(text);
  std::string mapped(text);
  for (char& c : mapped) {
    if (glyphs && c != ' ') {
      const size_t index = static_cast<uint8_t>(LineDrawingLetter(c)) - size_t{'A'};
      c = index < glyphs->text.size() ? glyphs->text[index] : '*';
    } else if (!glyphs && table->text.size() == 256) {
      c = table->text[static_cast<uint8_t>(c)];
    }
  }
  PrintMapped(mapped);
}

void TextChannel::PrintMapped(std::string_view text) {
  while (columns > 0 && column_ + static_cast<int64_t>(text.size()) >= columns) {
    const size_t fitting = std::max(columns - column_, 0);
    Send(text.substr(0, fitting));
    text.remove_prefix(fitting);
    Mnemonic(MnemonicCode("LF"));
  }
  Send(text);
  column_ += static_cast<int>(text.size());
}

void TextChannel::Resize(int newColumns, int newLines) {
  if (newColumns) columns = newColumns;
  if (newLines) lines = newLines;
}

// Between BM and EM: returns true if the mnemonic is a part of the text now.
bool TextChannel::RecordMnemonic(uint16_t code) {
  if (code == MnemonicCode("BM") && IsWithinText()) return true;  // printed data can't begin this
  if (code == MnemonicCode("BM")) {
    records_ = true;
    columns = kRecordedColumns;
    lines = kRecordedLines;
    return true;
  }
  if (code == MnemonicCode("EM")) records_ = false;
  if (!records_ || code == MnemonicCode("CR") || code == MnemonicCode("LF") ||
      code == MnemonicCode("FF"))
    return false;
  const char sequence[] = {kEscape, static_cast<char>(code >> 8), static_cast<char>(code)};
  Send({sequence, sizeof sequence});
  return true;
}

bool TextChannel::RunSwitch(uint16_t code) {
  switch (code) {
    case MnemonicCode("GS"):
    case MnemonicCode("GE"):
      graphics_ = code == MnemonicCode("GS");
      return true;
    case MnemonicCode("SL"):
      lineStore_ = true;
      return true;
    default:
      return lineStore_ && ((code >= MnemonicCode("S0") && code <= MnemonicCode("S?")) ||
                            code == MnemonicCode("VT"));
  }
}

void TextChannel::EndExpanded() {
  if (!std::exchange(expanded_, false)) return;
  if (const MnemonicDefinition* end = FindDefinition(MnemonicCode("EF"))) Send(end->text);
}

void TextChannel::GoToEnd() {
  column_ += static_cast<int>(text_.size() - at_);
  at_ = text_.size();
}

void TextChannel::Mnemonic(uint16_t code) {
  stream_.Reset();
  if (!KeepsPlace(code)) GoToEnd();
  if (RecordMnemonic(code)) return;
  if (code == MnemonicCode("LF") || code == MnemonicCode("FF")) EndExpanded();

  const MnemonicDefinition* defined = FindDefinition(code);
  if (defined) {
    Send(defined->text);
    if (defined->columns) columns = defined->columns;
    if (defined->lines) lines = defined->lines;
  }
  switch (code) {
    case MnemonicCode("LF"):
      column_ = 0;
      line_ = std::min(line_ + 1, kMostLine);
      if (lines > 0) line_ %= lines;
      if (!defined) ended_.emplace_back(TakeText());
      return;
    case MnemonicCode("FF"):
      if (!defined) Send("\f");
      column_ = line_ = 0;
      return;
    case MnemonicCode("CR"):
      if (!defined) Send("\r");
      column_ = 0;
      return;
    case MnemonicCode("ES"):
      if (!defined) Send({&kEscape, 1});
      return;
    case MnemonicCode("PE"):
    case MnemonicCode("EF"):
      expanded_ = defined && code == MnemonicCode("PE");
      return;
    default:
      if (RunSwitch(code) || defined) return;
      if (IsPrinterMnemonic(code) || std::ranges::find(kPassedOver, code) != std::end(kPassedOver))
        return;
      if (!in.parameters[param::kIgnoreMnemonicErrors])
        RaiseErrorWithHint(in, Error::Position, "Use 'ES' to send the escape character");
  }
}

// Only recorded text has a use for drawings. Otherwise, the program's definition of 'mn' is sent.
void TextChannel::WindowMnemonic(uint8_t kind, std::string_view data) {
  if (!records_) return Mnemonic(MnemonicCode("mn"));
  GoToEnd();
  Send(WindowMnemonicText(kind, data));
}

void TextChannel::MoveTo(int column, int line) {
  stream_.Reset();
  if (column == column_ && line == line_) return;
  // Lines are counted up to kMostLine: no number of line ends leads to a line after that.
  if (column < 0 || line < 0 || (lines == 0 && line > kMostLine)) {
    if (in.parameters[param::kIgnoreMnemonicErrors]) return;
    Refuse(Error::Position);
  }
  if (line < line_) Mnemonic(MnemonicCode("FF"));
  while (line_ < line && (lines == 0 || line < lines)) Mnemonic(MnemonicCode("LF"));
  GoToEnd();
  if (column < column_) {
    const size_t back = column_ - column;
    if (back > at_) {
      Mnemonic(MnemonicCode("CR"));
    } else {
      at_ -= back;
      column_ = column;
    }
  }
  if (column > column_) Print(std::string(column - column_, ' '));
}

void TextChannel::MoveToColumn(int column) {
  MoveTo(column, line_);
}

std::string_view TextChannel::TakeText() {
  if (text_.empty()) return {};
  taken_.swap(text_);
  text_.clear();
  at_ = 0;
  return taken_;
}

void TextChannel::DropText() {
  text_.clear();
  at_ = 0;
  column_ = 0;
}

void TextChannel::BeginText() {
  before_ = {.size = text_.size(), .at = at_, .column = column_, .line = line_};
  isPrinting_ = true;
}

bool TextChannel::TakeBackText() {
  isPrinting_ = false;
  if (!ended_.empty()) text_ = std::move(ended_.front());
  text_.resize(std::min(text_.size(), before_.size));
  if (before_.text) text_ = std::move(*before_.text);
  ended_.clear();
  at_ = std::min(before_.at, text_.size());
  column_ = before_.column;
  line_ = before_.line;
  return true;
}

// Sends the complete lines, which come before the line that is open now. If the first one can't be written, the text of
// the statement can still be undone.
void TextChannel::SendLines() {
  isPrinting_ = false;
  if (ended_.empty()) return;
  std::vector<std::string> lines = std::exchange(ended_, {});
  std::string open = std::exchange(text_, {});
  const size_t at = std::exchange(at_, 0);
  const std::string* next = lines.data();
  try {
    for (const std::string& line : lines) {
      EndLine(line);
      ++next;
    }
  } catch (...) {
    if (next == lines.data())
      ended_ = std::move(lines);
    else
      before_ = {};
    text_ = std::move(open);
    throw;
  }
  text_ = std::move(open);
  at_ = at;
}

// Text that has been sent can't be overwritten. If the position was inside it, the channel moves there from the start
// of the line.
void TextChannel::EndText(const Request&) {
  SendLines();
  if (text_.empty()) return;
  const int column = column_;
  GoToEnd();
  PutPart(TakeText());
  MoveToColumn(column);
}

}  // namespace vlt
