/*
 * Places texts, boxes and drawings on a sheet, turning positions inside the margins into dots of
 * the whole sheet. Texts in cells are held back and joined as long as they continue one line.
 * Whatever else is drawn must therefore call PrintLine first, to keep the order of painting.
 * Wishes for another orientation or paper source are also held back, until EndPage applies them.
 */
#include "devices/print_backend/canvas_target.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/characters.h"
#include "base/error.h"
#include "base/mnemonic_code.h"
#include "base/text.h"
#include "drawing/palette.h"
#include "drawing/pictures.h"
#include "drawing/text.h"

namespace vlt {
namespace {

// Fine sizes are in thousandths of a dot, so cells need not be whole dots wide.
constexpr int kFine = 1000;
constexpr double kPointsOfInch = 72;
constexpr int kLettersMeasured = 10;

PageMargins Turned(const PageMargins& margins) {
  // Swaps left with top and right with bottom, so turning twice restores the margins.
  return {margins[1], margins[0], margins[3], margins[2]};
}

}  // namespace

Box CanvasPage::TextArea() const {
  const auto dots = [this](int thousandths) {
    return static_cast<int>(thousandths * sheetDotsPerInch / 1000);
  };
  PageMargins margins;
  // A named margin of 0 counts, since only negative ones fall back to the printer's. At 600 dots
  // per inch, 250 thousandths become 150 dots.
  for (size_t i = 0; i < margins.size(); ++i)
    margins[i] = dots(namedMargins[i] >= 0 ? namedMargins[i] : ownMargins[i]);
  const auto [left, top, right, bottom] = margins;
  return {left + dots(offset.x), top + dots(offset.y), sheet.width - left - right,
          sheet.height - top - bottom};
}

// Named margins that would leave less than half an inch turn as well; otherwise each line would get
// a page of its own. The next turn finds the same lack of space, and turns them back.
void CanvasPage::Turn() {
  std::swap(sheet.width, sheet.height);
  ownMargins = Turned(ownMargins);
  const Box area = TextArea();
  if (std::min(area.width, area.height) < sheetDotsPerInch / 2) namedMargins = Turned(namedMargins);
}

CanvasTarget::CanvasTarget(std::unique_ptr<Sheet> sheet, const CanvasPage& page, bool hasPages)
    : sheet_(std::move(sheet)), page_(page), hasPages_(hasPages) {}

void CanvasTarget::EndPage() {
  // The open line still belongs to this page, so it must be drawn before the page ends.
  PrintLine();
  isEmpty_ = false;
  // Turning comes before the calls below, because both the sheet and newSheet are given the size
  // of the next page.
  if (std::exchange(turnsNext_, false)) page_.Turn();
  sheet_->EndPage(page_.sheet);
  const std::string source = std::exchange(nextSource_, {});
  std::unique_ptr<Sheet> next =
      source.empty() || !newSheet ? nullptr : newSheet(source, page_.sheet);
  if (!next) return;
  // Any text returned by Finish counts as a failure. The old sheet must be finished before it is
  // replaced.
  if (!sheet_->Finish().empty()) Fail(Error::SystemCall);
  sheet_ = std::move(next);
  isEmpty_ = true;
}

// 'LM' and 'PM' select landscape and portrait from the next page on. Returns false, so that the
// program's definition of the mnemonic runs as well.
bool CanvasTarget::Run(uint16_t code) {
  if (hasPages_ && (code == MnemonicCode("LM") || code == MnemonicCode("PM")))
    TurnNext(code == MnemonicCode("LM"));
  return false;
}

void CanvasTarget::SetOffset(Point offset) {
  // The open line keeps its place, as its position was already converted when it arrived.
  if (hasPages_) page_.offset = offset;
}

Point CanvasTarget::OnSheet(Point at) const {
  const Box area = page_.TextArea();
  return {area.x + at.x, area.y + at.y};
}

void CanvasTarget::TurnNext(bool isWide) {
  // The last wish wins: landscape and then portrait on a portrait page turn nothing. A square
  // sheet counts as portrait.
  turnsNext_ = (page_.sheet.width > page_.sheet.height) != isWide;
}

void CanvasTarget::Set(std::string_view name, std::string_view value, const PageState&) {
  if (!hasPages_ || value.empty()) return;
  if (EqualIgnoringCase(name, "SOURCE")) nextSource_ = value;
  if (EqualIgnoringCase(name, "ORIENTATION"))
    if (const char letter = Capital(value.front()); letter == 'L' || letter == 'P')
      TurnNext(letter == 'L');
}

double CanvasTarget::Width(std::string_view text, const Font& font) const {
  return sheet_->Measure(text, font).width;
}

bool CanvasTarget::IsProportional(const Font& font) const {
  // Eight narrow and eight wide letters measure the same only in a font with fixed width. The last
  // answer is kept, because Text asks for each piece it gets.
  if (!lastProportional_ || lastProportional_->first != font)
    lastProportional_ = {font,
                         sheet_->Measure("iiiiiiii", font) != sheet_->Measure("WWWWWWWW", font)};
  return lastProportional_->second;
}

int CanvasTarget::FineCellWidth(const Font& font) const {
  if (font == page_.font) return page_.fineCellWidth;
  if (page_.forces6x10) return FineLineHeight(font) * 6 / 10;
  // Ten letters give a tenth of a dot: 123 dots make a cell of 12300. cellOf must be a single
  // byte, because the loop counts bytes and would never end if it were empty.
  std::string sample;
  while (sample.size() < size_t{kLettersMeasured}) sample += page_.cellOf;
  return sheet_->Measure(sample, font).width * kFine / kLettersMeasured;
}

int CanvasTarget::FineLineHeight(const Font& font) const {
  if (font == page_.font) return page_.fineLineHeight;
  const bool isOfLetters = page_.forces6x10 && font.ofLetters;
  return isOfLetters ? static_cast<int>(font.height * kFine)
                     : sheet_->Measure(page_.cellOf, font).height * kFine;
}

std::optional<Font> CanvasTarget::DrawnFont() const {
  return hasFont_ ? std::optional(painter_->font()) : std::nullopt;
}

FontPlace CanvasTarget::FontsOf(const PageState& state) const {
  return {.lineHeight = state.fineLineHeight / kFine,
          .pointHeight = page_.dotsPerInch / kPointsOfInch,
          .usual = page_.font,
          .system = page_.font,
          .menu = page_.font};
}

Size CanvasTarget::TextSize(std::string_view text, std::string_view name, int width,
                            const PageState& state) {
  // Widths are in sixteenths of a cell. With a cell of 12000, a width of 160 is 120 dots. The cell
  // must not be 0, as the results are divided by it.
  const int64_t cell = state.fineCellWidth;
  const Font inForce = DrawnFont().value_or(page_.font);
  const std::optional<FontRequest> wish = ParseFontText(name);
  const Font font = wish ? MakeFont(*wish, FontsOf(state), inForce) : inForce;
  const TextFlags flags = wish ? wish->flags : hasFont_ ? painter_->textFlags() : TextFlags();
  const Size size = MeasureText(*sheet_, ShownText(text, flags), font,
                                static_cast<int>(width * cell / (16 * kFine)));
  const auto units = [cell](int dots) {
    // Rounds up, so that the reported size is never too small: 121 dots give 162, not 161.
    return static_cast<int>((int64_t{dots} * 16 * kFine + cell - 1) / cell);
  };
  return {units(size.width), units(size.height)};
}

bool CanvasTarget::Continues(const Line& line) const {
  // Blanks between the texts would show a filled background or an underline, so such texts stay
  // apart. The fonts are equal at this point, so testing one for underline and angle is enough.
  return !line_.text.empty() && line.at.y == line_.at.y && line.cell == line_.cell &&
         line.look.font == line_.look.font && line.look.colour == line_.look.colour &&
         !line.look.filled && !line_.look.filled && !line.look.font.underlined &&
         line.look.font.angle == 0;
}

void CanvasTarget::PrintLine() {
  if (!line_.text.empty()) sheet_->TextInCells(line_.at, line_.text, line_.look, line_.cell);
  line_.text.clear();
}

void CanvasTarget::Text(Point at, std::string_view text, const TextLook& look, double cell) {
  constexpr double kMostBlanks = 100;
  isEmpty_ = false;
  const Point place = OnSheet(at);
  if (IsProportional(look.font)) {
    PrintLine();
    return sheet_->Text(place, text, look);
  }
  Line line = {place, std::string(text), look, cell};
  if (Continues(line)) {
    // Counts the cells between the end of the open line and the new text. A line from 100 with 15
    // letters in cells of 12 and a text at 340 give 240 / 12 - 15 = 5 blanks. A negative number
    // means that they overlap, so the new text starts its own line.
    const double blanks =
        std::round((place.x - line_.at.x) / line_.cell) - static_cast<double>(line_.text.size());
    if (blanks >= 0 && blanks < kMostBlanks) {
      line_.text.append(static_cast<size_t>(blanks), ' ').append(text);
      return;
    }
  }
  PrintLine();
  line_ = std::move(line);
}

void CanvasTarget::Fill(Box place, Rgb colour) {
  PrintLine();
  isEmpty_ = false;
  const Point corner = OnSheet({place.x, place.y});
  sheet_->Shape({.box = {corner.x, corner.y, place.width, place.height}}, {.style = Pen::kNone},
                {.pattern = Brush::kSolid, .colour = colour});
}

void CanvasTarget::Draw(uint8_t kind, std::string_view data, const PageState& state) {
  // A drawing that can't be read changes nothing, not even the open line.
  std::optional<Drawing> drawing = ReadDrawing(kind, data, state.palette);
  if (!drawing) return;
  PrintLine();
  DrawingPlace place{.canvas = sheet_.get(),
                     .palette = &state.palette,
                     .cellWidth = state.fineCellWidth / double{kFine},
                     .origin = OnSheet({}),
                     .fonts = FontsOf(state),
                     .keepsDashes = true};
  // The painter is kept, since its font and text flags serve later calls. It gets its place anew
  // each time, because the sheet, margins or offset may have changed.
  if (painter_)
    painter_->Move(place);
  else
    painter_.emplace(place);
  drawing->look = state.look;
  // On paper, the width of a pen is in half points, as in a PDF file.
  if (auto* pen = std::get_if<Pen>(&drawing->what); pen && hasPages_)
    pen->width = std::max(pen->width * page_.dotsPerInch / 144, 1);
  // Pictures without a name skip the loading and are drawn as they were read.
  auto* picture = std::get_if<PictureDrawing>(&drawing->what);
  if (picture && !picture->name.empty()) {
    picture->picture = loadPicture(picture->name, RoomOf(*picture, place.cellWidth / 16));
    // At its own size, a picture has one pixel per point, as in a PDF file. A printer's dots are
    // too small to see.
    if (hasPages_) picture->picture.scale *= kPointsOfInch / page_.dotsPerInch;
  }
  painter_->Draw(*drawing);
  // From now on the painter's font replaces the page's in DrawnFont and TextSize.
  if (std::holds_alternative<FontRequest>(drawing->what)) hasFont_ = true;
  // Choosing a tool marks nothing, so the sheet may still count as empty.
  if (!drawing->IsTool()) isEmpty_ = false;
}

}  // namespace vlt
