#include "channels/text_channel.h"

#include <algorithm>

#include "core/mnemonic_code.h"

namespace vlt {
namespace {

constexpr int kMostLine = 32000;

constexpr uint16_t kTranslation = MnemonicCode("@@");
constexpr uint16_t kGlyphs = MnemonicCode("GD");

// What only matters to a screen or a printer, and is passed over by all others.
constexpr uint16_t kPassedOver[] = {
    MnemonicCode("BG"), MnemonicCode("EG"), MnemonicCode("BI"), MnemonicCode("EI"),
    MnemonicCode("BO"), MnemonicCode("EO"), MnemonicCode("EL"), MnemonicCode("EM"),
    MnemonicCode("PE"), MnemonicCode("EF"), MnemonicCode("+B"), MnemonicCode("-B"),
    MnemonicCode("+O"), MnemonicCode("-O"), MnemonicCode("MP"), MnemonicCode("MS"),
    MnemonicCode("JC"), MnemonicCode("JD"), MnemonicCode("JL"), MnemonicCode("JN"),
    MnemonicCode("JR"), MnemonicCode("JS"),
};

// The page of 'BM'.
constexpr int kRecordedColumns = 85, kRecordedLines = 66;

// JC, JD, JL, JN, JR and JS leave the place in the line alone.
bool KeepsPlace(uint16_t code) {
  return code >> 8 == 'J' && std::ranges::find(kPassedOver, code) != std::end(kPassedOver);
}

// Digits stand for line drawing characters too.
char GlyphLetter(char c) {
  constexpr std::string_view kLetters = "EFABCDHIJKG";
  return c >= '0' && c <= ':' ? kLetters[static_cast<size_t>(c - '0')] : c;
}

bool IsPlain(char c) {
  return c != 8 && c != 10 && c != 12 && c != 13 && c != kEscape;
}

}  // namespace

void TextChannel::PutText(std::string_view text) {
  while (!text.empty()) {
    if (escape_ == Escape::kNone) {
      size_t plain = std::find_if_not(text.begin(), text.end(), IsPlain) - text.begin();
      PrintMapped(text.substr(0, plain));
      text.remove_prefix(plain);
      if (text.empty()) return;
    }
    PutByte(text.front());
    text.remove_prefix(1);
  }
}

void TextChannel::PutByte(char c) {
  if (escape_ != Escape::kNone) return TakeEscape(c);
  switch (c) {
    case 8:
      return Mnemonic(MnemonicCode("BS"));
    case 10:
      return Mnemonic(MnemonicCode("LF"));
    case 12:
      return Mnemonic(MnemonicCode("FF"));
    case 13:
      return Mnemonic(MnemonicCode("CR"));
    default:
      escape_ = Escape::kFirst;
  }
}

void TextChannel::TakeEscape(char c) {
  const Escape state = std::exchange(escape_, Escape::kNone);
  switch (state) {
    case Escape::kNone:
      return;
    case Escape::kFirst:
      escapeByte_ = c;
      escape_ = c == 1 ? Escape::kColumn : c == 2 ? Escape::kPosition : Escape::kSecond;
      return;
    case Escape::kSecond:
      if (escapeByte_ == '@' && c == '1')
        escape_ = Escape::kColumn;
      else if (escapeByte_ == '@' && c == '2')
        escape_ = Escape::kPosition;
      else
        Mnemonic(MnemonicCode(escapeByte_, c));
      return;
    case Escape::kColumn:
      return MoveToColumn(static_cast<uint8_t>(c));
    case Escape::kPosition:
      escapeByte_ = c;
      escape_ = Escape::kLine;
      return;
    case Escape::kLine:
      return MoveTo(static_cast<uint8_t>(escapeByte_), static_cast<uint8_t>(c));
  }
}

void TextChannel::Send(std::string_view text) {
  const size_t over = std::min(text.size(), text_.size() - at_);
  text_.replace(at_, over, text);
  at_ += text.size();
}

void TextChannel::PrintMapped(std::string_view text) {
  if (definitions.empty()) return Print(text);
  const MnemonicDefinition* glyphs = graphics_ ? FindDefinition(kGlyphs) : nullptr;
  const MnemonicDefinition* table = FindDefinition(kTranslation);
  if (!glyphs && !table) return Print(text);
  std::string mapped(text);
  for (char& c : mapped) {
    if (glyphs && c != ' ') {
      const size_t index = static_cast<uint8_t>(GlyphLetter(c)) - size_t{'A'};
      c = index < glyphs->text.size() ? glyphs->text[index] : '*';
    } else if (!glyphs && table->text.size() == 256) {
      c = table->text[static_cast<uint8_t>(c)];
    }
  }
  Print(mapped);
}

void TextChannel::Print(std::string_view text) {
  while (columns > 0 && column_ + static_cast<int64_t>(text.size()) >= columns) {
    const size_t fitting = std::max(columns - column_, 0);
    Send(text.substr(0, fitting));
    text.remove_prefix(fitting);
    Mnemonic(MnemonicCode("LF"));
  }
  Send(text);
  column_ += static_cast<int>(text.size());
}

// Between BM and EM: true when the mnemonic is part of the text now.
bool TextChannel::RecordMnemonic(uint16_t code) {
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
      if (!defined) EndLine(TakeText());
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
      if (std::ranges::find(kPassedOver, code) != std::end(kPassedOver)) return;
      if (!in.parameters["EG"]) Refuse(Error::Position);
  }
}

void TextChannel::MoveTo(int column, int line) {
  if (column == column_ && line == line_) return;
  // Lines are counted up to kMostLine: no number of line ends leads to one behind it.
  if (column < 0 || line < 0 || (lines == 0 && line > kMostLine)) {
    if (in.parameters["EG"]) return;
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
  if (column != column_) MoveTo(column, line_);
}

std::string_view TextChannel::TakeText() {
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

void TextChannel::EndText(const Request&) {
  if (!text_.empty()) PutPart(TakeText());
}

}  // namespace vlt
