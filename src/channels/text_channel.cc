#include "channels/text_channel.h"

#include <algorithm>

namespace vlt {
namespace {

constexpr char kEsc = 27;
constexpr int kMostLine = 32000;

// What only matters to a screen or a printer, and is passed over by all others.
constexpr uint16_t kPassedOver[] = {
    MnemonicCode("BG"), MnemonicCode("EG"), MnemonicCode("BI"), MnemonicCode("EI"),
    MnemonicCode("BO"), MnemonicCode("EO"), MnemonicCode("EM"), MnemonicCode("PE"),
    MnemonicCode("EF"), MnemonicCode("+B"), MnemonicCode("-B"), MnemonicCode("+O"),
    MnemonicCode("-O"), MnemonicCode("GS"), MnemonicCode("GE"), MnemonicCode("MP"),
    MnemonicCode("MS"), MnemonicCode("JC"), MnemonicCode("JD"), MnemonicCode("JL"),
    MnemonicCode("JN"), MnemonicCode("JR"), MnemonicCode("JS"),
};

bool IsPlain(char c) {
  return c != 8 && c != 10 && c != 12 && c != 13 && c != kEsc;
}

}  // namespace

void TextChannel::PutText(std::string_view text) {
  while (!text.empty()) {
    if (escape_ == Escape::kNone) {
      size_t plain = std::find_if_not(text.begin(), text.end(), IsPlain) - text.begin();
      Print(text.substr(0, plain));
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

void TextChannel::Mnemonic(uint16_t code) {
  auto definition = definitions.find(code);
  const bool defined = definition != definitions.end();
  if (defined) {
    Send(definition->second.text);
    if (definition->second.columns) columns = definition->second.columns;
    if (definition->second.lines) lines = definition->second.lines;
  }
  switch (code) {
    case MnemonicCode("LF"):
      at_ = text_.size();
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
      at_ = text_.size();
      if (!defined) Send("\r");
      column_ = 0;
      return;
    case MnemonicCode("ES"):
      if (!defined) Send({&kEsc, 1});
      return;
    default:
      if (defined || std::ranges::find(kPassedOver, code) != std::end(kPassedOver)) return;
      if (!in.parameters["EG"]) Refuse(Error::Position);
  }
}

void TextChannel::MoveTo(int column, int line) {
  if (column < 0 || line < 0) Refuse(Error::Position);
  if (line < line_) Mnemonic(MnemonicCode("FF"));
  while (line_ < line && (lines == 0 || line < lines)) Mnemonic(MnemonicCode("LF"));
  column_ += static_cast<int>(text_.size() - at_);
  at_ = text_.size();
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
