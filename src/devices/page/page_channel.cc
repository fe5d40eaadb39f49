/*
 * Turns text and mnemonics into drawing calls on a page target, in a grid whose cells are measured
 * in thousandths of the target's dots. PutText sends text through stream_, which hands it back to
 * Print and WindowMnemonic. Print only collects the run. PrintRun draws it with the font, look and
 * position of that moment, so whatever changes these must call it first. The cell size comes from
 * the font, a mnemonic or Resize, and MeasureGrid then derives the lines and columns of the page
 * from it.
 */
#include "devices/page/page_channel.h"

#include <algorithm>

#include "base/characters.h"
#include "base/line_drawing.h"
#include "core/parameter_names.h"
#include "devices/state.h"
#include "drawing/font_text.h"
#include "drawing/mnemonic_data.h"
#include "drawing/printer_mnemonics.h"
#include "drawing/window_mnemonics.h"

namespace vlt {
namespace {

constexpr int kFine = 1000;
constexpr int kPaperColour = 7;  // the colour of paper

}  // namespace

// target_ is declared before font_ and therefore already holds the target when FontOf is called.
// The parameter `target` is empty by then.
PageChannel::PageChannel(Interpreter& i, const ChannelKind& k, std::unique_ptr<PageTarget> target,
                         const Font& font)
    : Channel(i, k),
      page_(++DevicesOf(i).pages),
      target_(std::move(target)),
      font_(target_->FontOf(font)) {
  MeasureFont();
}

// '!P' is in hundredths of a point.
int PageChannel::FineLineGap() const {
  // A gap of 150 is 1.5 points: 1500 at 72 dots per inch, which is 1.5 dots, and 6250 at 300.
  return in.parameters[ParameterName("!P")] * target_->DotsPerInch() * (kFine / 100) / 72;
}

// Replaces both sizes of the cell, so a line height set by 'L6', 'L8' or Resize is lost.
void PageChannel::MeasureFont() {
  fineLineHeight_ = target_->FineLineHeight(font_);
  fineCellWidth_ = target_->FineCellWidth(font_);
  if (target_->Grid().printsLineGap) fineLineHeight_ += FineLineGap();
  MeasureGrid();
}

void PageChannel::MeasureGrid() {
  const Size page = target_->PageSize();
  // The cell sizes are divisors below and in AsDevice, so they must not be 0.
  fineCellWidth_ = std::max(fineCellWidth_, 1);
  fineLineHeight_ = std::max(fineLineHeight_, 1);
  const GridRules rules = target_->Grid();
  // A remainder of less than a dot is a rounding error.
  const auto count = [&](int length, int cell) {
    // With a cell of 6000, a page 595 dots wide has 99.17 columns and counts 100. With a cell of
    // 5995, 594 dots leave a remainder of 495, less than a dot, and count 99.
    const int partial = rules.countsPartialCells ? std::max(cell - kFine, 0) : 0;
    return static_cast<int>((int64_t{length} * kFine + partial) / cell);
  };
  lines_ = count(page.height, fineLineHeight_ + (rules.countsLineGap ? FineLineGap() : 0));
  columns_ = count(page.width, fineCellWidth_);
}

// lineUnits is the line height in hundredths of a drawing unit, which is a sixteenth of the cell
// width: a cell of 6000 by 12000 gives 3200, or 32 units.
DeviceFacts PageChannel::AsDevice() {
  return {.columns = columns_,
          .lines = lines_,
          .look = look_.word,
          .lineUnits = static_cast<int>(int64_t{fineLineHeight_} * 1600 / fineCellWidth_)};
}

// Makes the cells as large as the page allows.
void PageChannel::Resize(int columns, int lines) {
  const Size page = target_->PageSize();
  // A count of 0 keeps that size. Rounding down makes sure that the columns fit: 595 dots for 80
  // columns give a cell of 7437, and MeasureGrid finds 80 again.
  if (columns) SetCell(std::max(page.width * kFine / columns, 1));
  if (lines) fineLineHeight_ = std::max(page.height * kFine / lines, 1);
  MeasureGrid();
}

Size PageChannel::TextSize(std::string_view text, std::string_view font, int width) {
  return target_->TextSize(text, font, width, State());
}

// Runs
// -------------------------------------------------------------------------------------------------

void PageChannel::Print(std::string_view text) {
  // One byte takes one column. Both lines belong together, because PrintRun finds the start of the
  // run by counting back from column_.
  run_ += text;
  column_ += static_cast<int>(text.size());
}

Answer PageChannel::Write(const Request&, std::string_view record) {
  PutText(record);
  Mnemonic(MnemonicCode("LF"));
  return Answer::kDone;
}

// fineShift_ takes back what narrower letters left unused. After 8 letters of 3750 in a grid of
// 6000 it is 18000, so column 8 stands at 48000 - 18000, or 30 dots, just behind them.
Point PageChannel::Place(int column) const {
  const int64_t fine = int64_t{fineCellWidth_} * column - fineShift_;
  return {
      static_cast<int>(fine / kFine),
      static_cast<int>(int64_t{fineLineHeight_} * line_ / kFine) + (pitch_ ? pitch_->lower : 0)};
}

// Multiplies before it rounds, so errors don't add up: 3 cells of 3750 are 11 dots, not 9.
int PageChannel::Across(size_t cells) const {
  return static_cast<int>(int64_t{FineCell()} * static_cast<int64_t>(cells) / kFine);
}

void PageChannel::PrintRun() {
  // An aborted channel drops its text, but column_ has advanced as usual.
  if (run_.empty() || isAborted_) return run_.clear();
  const int count = static_cast<int>(run_.size()), start = column_ - count;
  const int behind = ShownBackground(look_);
  // True only if the run begins left of text already printed on this line. 'CR' sets printedTo_ to
  // 0, so text printed after it leaves the earlier text visible.
  const bool covers = start < printedTo_;  // text hides the text that it is printed over
  printedTo_ = std::max(printedTo_, column_);
  TextLook look{.font = font(),
                .colour = palette_.At(ShownForeground(look_)),
                .filled = behind != kPaperColour || covers,
                .behind = palette_.At(behind)};
  look.font.bold |= look_.Has(kBlink) && target_->HasBold();
  look.font.underlined |= look_.Has(kUnderline);
  // The position must be taken before fineShift_ grows by this run, which only affects the text
  // after it.
  Point at = Place(start);
  fineShift_ += int64_t{count} * (fineCellWidth_ - FineCell());
  if (look_.Has(kGraphics)) {
    PrintLineCharacters(at, look);
  } else if (!PrintSeparator(at, look)) {
    at.x = JustifiedX(at.x, look.font);
    target_->Text(at, run_, look, FineCell() / double{kFine});
  }
  run_.clear();
}

// Only text in a proportional font has to be moved to stand in its columns.
int PageChannel::JustifiedX(int x, const Font& font) const {
  if ((justify_ == Justify::kLeft && !isNumeric_) || !target_->IsProportional(font)) return x;
  if (justify_ == Justify::kCentre)
    return x + (Across(run_.size()) - static_cast<int>(target_->Width(run_, font))) / 2;
  size_t whole = run_.size();
  // Only the part before the decimal point is aligned: in "12.50", "12" ends where its second cell
  // ends. Without a point, the part up to the last digit counts, so that the sign in "125-" hangs
  // behind the number.
  if (justify_ == Justify::kDecimal || isNumeric_) {
    const size_t point = run_.find(static_cast<char>(in.parameters[param::kPoint]));
    if (point != run_.npos) {
      whole = point;
    } else {
      while (whole > 0 && !IsDigit(run_[whole - 1])) --whole;
    }
  }
  return x + Across(whole) - static_cast<int>(target_->Width(run_.substr(0, whole), font));
}

// Draws a run of "-", "=" or "_" as a line, because a proportional font would leave it too short.
bool PageChannel::PrintSeparator(Point at, const TextLook& look) {
  // Returning false makes PrintRun print the run as text. Up to two characters stay text, as a
  // minus sign would.
  if (!drawsSeparators_ || run_.size() <= 2 || !target_->IsProportional(font()) ||
      run_.find_first_not_of("-=_") != run_.npos)
    return false;
  const int height = fineLineHeight_ / kFine, thick = std::max(height / 12, 1);
  // In one piece, because a fine gap shows between bars that only touch.
  for (size_t i = 0, end; i < run_.size(); i = end) {
    // The end of a group of equal characters. find_first_not_of returns npos for the last group,
    // which becomes the size of the run.
    end = std::min(run_.find_first_not_of(run_[i], i), run_.size());
    const auto line = [&](int down) {
      target_->Fill({at.x + Across(i), at.y + down, Across(end) - Across(i), thick}, look.colour);
    };
    if (run_[i] == '-') line(height / 2);
    if (run_[i] == '=') line(height / 3), line(height / 3 + height / 5);
    if (run_[i] == '_') line(height - thick);
  }
  return true;
}

// Draws half-lines from the centre of each cell: 1 left, 2 up, 4 right, 8 down. 'GD' redefines them
// for the letters from A on.
void PageChannel::PrintLineCharacters(Point at, const TextLook& look) {
  constexpr std::string_view kBuiltIn = "\x0C\x09\x06\x03\x05\x0A\x0F\x0E\x0B\x0D\x07";
  constexpr int kAllWays = 15;
  const MnemonicDefinition* own = FindDefinition(MnemonicCode("GD"));
  const std::string_view ways = own ? std::string_view(own->text) : kBuiltIn;
  // Down to where the next line begins.
  const int height = static_cast<int>(int64_t{fineLineHeight_} * (line_ + 1) / kFine -
                                      int64_t{fineLineHeight_} * line_ / kFine);
  const int thick = target_->BarWidth(FineCell() / kFine);
  const int centre = at.y + (height - thick) / 2;
  if (look.filled) target_->Fill({at.x, at.y, Across(run_.size()), height}, look.behind);
  Box level;  // in one piece, as a separator is
  for (size_t i = 0; i < run_.size(); ++i) {
    if (run_[i] == ' ') continue;
    const size_t letter = static_cast<uint8_t>(LineDrawingLetter(run_[i])) - size_t{'A'};
    // The subtraction is unsigned, so a character below 'A' becomes a huge number and gets
    // kAllWays, like a letter behind the end of `ways`.
    const int way = letter < ways.size() ? ways[letter] : kAllWays;
    const int left = at.x + Across(i), right = at.x + Across(i + 1);
    const int middle = left + (right - left - thick) / 2;
    if (way & (2 | 8)) {
      // A bar reaches the edge of its cell. Since `height` is a difference of rounded positions,
      // such as 12 and then 13 dots for lines of 12.5, bars of neighbouring lines meet.
      const int top = way & 2 ? at.y : centre, bottom = way & 8 ? at.y + height : centre + thick;
      target_->Fill({middle, top, thick, bottom - top}, look.colour);
    }
    if (!(way & (1 | 4))) continue;
    const int from = way & 1 ? left : middle, to = way & 4 ? right : middle + thick;
    // A piece that begins where the last one ended extends it. Any other piece draws the collected
    // one first, and the last is drawn after the loop.
    if (!level.IsEmpty() && level.right() == from) {
      level.width += to - from;
      continue;
    }
    if (!level.IsEmpty()) target_->Fill(level, look.colour);
    level = {from, centre, to - from, thick};
  }
  if (!level.IsEmpty()) target_->Fill(level, look.colour);
}

// Moves
// -------------------------------------------------------------------------------------------------

void PageChannel::MoveTo(int column, int line) {
  stream_.Reset();
  // The run ends at the old column_, so it is drawn before the move, even if the move is then
  // refused.
  PrintRun();
  if (column < 0 || line < 0) {
    if (in.parameters[param::kIgnoreMnemonicErrors]) return;
    Refuse(Error::Position);
  }
  if (line != line_ && pitch_ && pitch_->endsWithLine) EndPitch();
  column_ = printedTo_ = column;
  line_ = line;
  // Makes Place count columns in the width of the current letters: with cells of 6000 and letters
  // of 3750, column 10 stands at 37 dots instead of 60. Without a pitch, the shift is 0.
  fineShift_ = int64_t{column} * (fineCellWidth_ - FineCell());
}

void PageChannel::MoveToColumn(int column) {
  // Drawn before printedTo_ is saved, because PrintRun raises it. MoveTo lowers it to the new
  // column; restoring it lets text printed further left hide what it covers.
  PrintRun();
  const int printedTo = printedTo_;
  MoveTo(column, line_);
  printedTo_ = std::max(printedTo_, printedTo);
}

void PageChannel::EndLine() {
  if (pitch_ && pitch_->endsWithLine) EndPitch();
  ++line_;
  column_ = printedTo_ = 0, fineShift_ = 0;
  if (line_ >= lines_ && target_->HasPages()) EndPage();
}

void PageChannel::EndPage() {
  if (pitch_ && pitch_->endsWithLine) EndPitch();
  column_ = line_ = printedTo_ = 0, fineShift_ = 0;
  target_->EndPage();
  // Asks for the page size again, in case the next page differs.
  MeasureGrid();
}

// Mnemonics
// -------------------------------------------------------------------------------------------------

// Letters of another pitch get the same width.
void PageChannel::SetCell(int fineWidth) {
  fineCellWidth_ = fineWidth;
  if (!pitch_) return;
  pitch_->fineCell = fineWidth;
  // Letters and grid now have equal cells, so nothing falls behind any more.
  fineShift_ = 0;
}

// Text that follows on the line continues where these letters end.
void PageChannel::EndPitch() {
  pitch_.reset();
}

void PageChannel::SetPitch(const Font& font, bool endsWithLine) {
  // The third value moves smaller letters down and larger ones up, by three quarters of the
  // difference: a height of 8 beside 12 is lowered by 3.
  pitch_ = {font, std::max(target_->FineCellWidth(font), 1),
            static_cast<int>((font_.height - font.height) * 3 / 4), endsWithLine};
}

void PageChannel::ScalePitch(uint16_t code, int up, int down) {
  if (RunDefinition(code)) return;
  // Scales the normal font, not the current pitch, so a second 'CP' doesn't shrink the letters
  // further.
  Font font = font_;
  // Rounding up would leave no space for as many columns.
  font.height = std::max(font.height * up / down, 1.0);
  SetPitch(font, code == MnemonicCode("EP"));
}

// A program's definition of a mnemonic is the font that the mnemonic selects.
bool PageChannel::RunDefinition(uint16_t code) {
  const MnemonicDefinition* definition = FindDefinition(code);
  // An empty definition counts as none, so ScalePitch uses its own scale.
  if (!definition || definition->text.empty()) return false;
  const FontRequest wish = ReadFontText(definition->text, UnknownLetters::kIgnored);
  SetPitch(target_->FontOf(MakeFont(
               wish, {.lineHeight = static_cast<int>(font_.height), .usual = font_}, font_)),
           false);
  return true;
}

bool PageChannel::SetLook(uint16_t code) {
  const char letter = static_cast<char>(code >> 8), second = static_cast<char>(code);
  if (letter == 'f' || letter == 'b') {
    const int colour = static_cast<uint8_t>(second);
    look_ = letter == 'f' ? look_.WithForeground(colour) : look_.WithBackground(colour);
    return true;
  }
  // '0' to '?' are the colours 0 to 15. 'BB', 'BR' and 'BU' also begin with B, but their second
  // letter is outside this range, so they reach the switches below.
  if ((letter == 'F' || letter == 'B') && second >= '0' && second <= '?') {
    look_ = letter == 'F' ? look_.WithForeground(second - '0') : look_.WithBackground(second - '0');
    return true;
  }
  constexpr struct {
    uint16_t on, off;
    AttributeSwitch which;
  } kSwitches[] = {{MnemonicCode("BB"), MnemonicCode("EB"), kBlink},
                   {MnemonicCode("BR"), MnemonicCode("ER"), kReverse},
                   {MnemonicCode("BU"), MnemonicCode("EU"), kUnderline},
                   {MnemonicCode("GS"), MnemonicCode("GE"), kGraphics}};
  for (const auto& s : kSwitches) {
    if (code != s.on && code != s.off) continue;
    look_ = look_.With(s.which, code == s.on);
    return true;
  }
  return false;
}

bool PageChannel::SetJustification(uint16_t code) {
  switch (code) {
    case MnemonicCode("JL"):
      justify_ = Justify::kLeft;
      return true;
    case MnemonicCode("JR"):
      justify_ = Justify::kRight;
      return true;
    case MnemonicCode("JC"):
      justify_ = Justify::kCentre;
      return true;
    case MnemonicCode("JD"):
      justify_ = Justify::kDecimal;
      return true;
    case MnemonicCode("JN"):
    case MnemonicCode("JS"):
      // Leaves justify_ alone, so 'JS' returns to the justification chosen before 'JN'.
      isNumeric_ = code == MnemonicCode("JN");
      return true;
    default:
      return false;
  }
}

void PageChannel::Mnemonic(uint16_t code) {
  stream_.Reset();
  // JN and JS also apply to the text that was just printed.
  if (code != MnemonicCode("JN") && code != MnemonicCode("JS")) PrintRun();
  // The run was drawn above with the old look, so a change applies only to later text.
  if (isAborted_ || SetLook(code) || SetJustification(code)) return;
  switch (code) {
    case MnemonicCode("LF"):
      return EndLine();
    case MnemonicCode("FF"):
    case MnemonicCode("CS"):
      return EndPage();
    case MnemonicCode("CR"):
      column_ = printedTo_ = 0, fineShift_ = 0;  // more text may underline this line
      return;
    case MnemonicCode("+S"):
    case MnemonicCode("-S"):
      drawsSeparators_ = code == MnemonicCode("+S");
      return;
    case kGiveUpPages:
      // Nothing clears isAborted_ again: later text and mnemonics of this channel draw nothing.
      isAborted_ |= target_->HasPages() && !stream_.IsWriting();
      return;
    case MnemonicCode("CP"):
      return ScalePitch(code, 5, 8);
    case MnemonicCode("EP"):
      return ScalePitch(code, 2, 1);
    case MnemonicCode("SP"):
      return EndPitch();
    case MnemonicCode("DF"):
      EndPitch();
      fineShift_ = 0;
      font_ = target_->FontOf(target_->DrawnFont().value_or(font_));
      return MeasureFont();
    case MnemonicCode("L6"):
    case MnemonicCode("L8"):
      // At 72 dots per inch, 'L6' gives lines of 12000 and 'L8' of 9000.
      fineLineHeight_ = target_->DotsPerInch() * kFine / (code == MnemonicCode("L6") ? 6 : 8);
      return MeasureGrid();
    default:
      // Only a code that the target leaves open can select a font by the program's definition.
      if (!target_->Run(code)) RunDefinition(code);
  }
}

void PageChannel::SetColour(bool behind, std::string_view data) {
  MnemonicData bytes(data);
  int number = 0;
  // Two bytes of which the first is 0 are a colour number. Other data is a counted text that
  // describes a colour, which gets a number in palette_.
  if (data.size() == 2 && data[0] == 0) {
    number = bytes.Word();
  } else {
    const std::optional<Rgb> colour = palette_.Parse(bytes.CountedText());
    if (!colour || bytes.missing) Refuse(Error::Position);
    number = palette_.Add(*colour);
  }
  look_ = behind ? look_.WithBackground(number) : look_.WithForeground(number);
}

void PageChannel::WindowMnemonic(uint8_t kind, std::string_view data) {
  using namespace window_mnemonic;
  constexpr uint8_t kPrintOffset = 37;
  PrintRun();
  if (isAborted_) return;
  const int perInch = target_->DotsPerInch() * kFine * 100;  // for hundredths
  MnemonicData bytes(data);
  try {
    switch (kind) {
      case kLinesPerInch:
        // The value is in hundredths: 600 means 6 lines per inch, or 12000 at 72 dots per inch. A
        // value of 0 counts as 1 to avoid a division by zero.
        fineLineHeight_ = perInch / std::max(bytes.Word(), 1);
        return MeasureGrid();
      case kCharactersPerInch:
        SetCell(std::max(perInch / std::max(bytes.Word(), 1), 1));
        return MeasureGrid();
      case kAttributes:
        // One byte holds attributes, two bytes hold the colours of text and background, and three
        // hold both. Reading the first byte of three leaves the two that the next condition
        // expects.
        if (data.size() == 1 || data.size() == 3)
          look_.word = (look_.word & Attributes::kColours) | static_cast<uint32_t>(bytes.Byte());
        if (bytes.left() == 2) {
          const int colour = bytes.Byte();
          look_ = look_.WithForeground(colour == MnemonicData::kNone ? 0 : colour);
          const int behind = bytes.Byte();
          look_ = look_.WithBackground(behind == MnemonicData::kNone ? 0 : behind);
        }
        return;
      case kTextColour:
      case kColourBehind:
        return SetColour(kind == kColourBehind, data);
      case kOption:
      case kLongOption: {
        const std::string_view name = bytes.CountedText();
        const std::string_view value = kind == kLongOption ? bytes.LongText() : bytes.CountedText();
        if (bytes.missing || bytes.left() > 0) Refuse(Error::Position);
        return target_->Set(name, value, State());
      }
      case kPrintOffset: {
        const int across = bytes.Word();
        target_->SetOffset({across, bytes.Word()});
        column_ = 0, fineShift_ = 0;
        return;
      }
      default:
        return target_->Draw(kind, data, State());
    }
  } catch (const ValueError&) {
    // Also covers errors that the target throws from Set or Draw. Changes made before the error
    // remain.
    if (!in.parameters[param::kIgnoreMnemonicErrors]) throw;
  }
}

}  // namespace vlt
