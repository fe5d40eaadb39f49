/*
 * Draws texts, filled boxes and drawings on one Sheet, and answers questions about fonts by
 * measuring there. Text and Fill add the origin of the page themselves, while Draw hands it to a
 * painter that is kept from the first drawing on. Run only notes that the paper is to turn;
 * EndPage does it, before it tells the sheet the size of the next page.
 */
#include "devices/paper/canvas_target.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/mnemonic_code.h"
#include "drawing/palette.h"
#include "drawing/text.h"

namespace vlt {
namespace {

constexpr int kFine = 1000;
constexpr double kPointsOfInch = 72;
// Ten letters share the rounding: 72 dots for all of them give 72 * 1000 / 10 = 7200, a cell of
// 7.2 dots.
constexpr std::string_view kSample = "0000000000";

}  // namespace

CanvasTarget::CanvasTarget(std::unique_ptr<Sheet> sheet, const CanvasPage& page, bool hasPages)
    : sheet_(std::move(sheet)), page_(page), hasPages_(hasPages) {}

void CanvasTarget::EndPage() {
  isEmpty_ = false;
  // The wish is used up by one page end. Both sizes and the origin have to turn together.
  if (std::exchange(turnsNext_, false)) {
    const auto turn = [](Size& size) { std::swap(size.width, size.height); };
    turn(page_.sheet);
    turn(page_.size);
    std::swap(page_.origin.x, page_.origin.y);
  }
  sheet_->EndPage(page_.sheet);
}

// LM and PM: wide or upright from the next page on.
bool CanvasTarget::Run(uint16_t code) {
  if (!hasPages_ || (code != MnemonicCode("LM") && code != MnemonicCode("PM"))) return false;
  // True only if the sheet lies otherwise than asked: LM turns an upright sheet and leaves a wide
  // one. The last code before the page ends wins, so LM and then PM keep an upright sheet upright.
  turnsNext_ = (page_.sheet.width > page_.sheet.height) != (code == MnemonicCode("LM"));
  return true;
}

double CanvasTarget::Width(std::string_view text, const Font& font) const {
  return sheet_->Measure(text, font).width;
}

bool CanvasTarget::IsProportional(const Font& font) const {
  return sheet_->Measure("iiiiiiii", font) != sheet_->Measure("WWWWWWWW", font);
}

int CanvasTarget::FineCellWidth(const Font& font) const {
  if (font == page_.font) return page_.fineCellWidth;
  return sheet_->Measure(kSample, font).width * kFine / static_cast<int>(kSample.size());
}

int CanvasTarget::FineLineHeight(const Font& font) const {
  return font == page_.font ? page_.fineLineHeight : sheet_->Measure(kSample, font).height * kFine;
}

std::optional<Font> CanvasTarget::DrawnFont() const {
  // Only Draw sets hasFont_, after it has made the painter, so painter_ has a value here.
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
  const int cell = std::max(state.fineCellWidth / kFine, 1);
  const Font inForce = DrawnFont().value_or(page_.font);
  const std::optional<FontWish> wish = ParseFontText(name);
  const Font font = wish ? MakeFont(*wish, FontsOf(state), inForce) : inForce;
  const Size size = MeasureText(*sheet_, text, font, width * cell / 16);
  // Dots become sixteenths of a cell, rounded up: 26 dots in cells of 10 are 41.6, so 42.
  const auto units = [cell](int dots) { return (dots * 16 + cell - 1) / cell; };
  return {units(size.width), units(size.height)};
}

// Fixed pitch: where the font's own letters are as wide as the cells the text stays in one piece, which can be
// searched for in a PDF file.
void CanvasTarget::Text(Point at, std::string_view text, const TextLook& look) {
  isEmpty_ = false;
  TextLook placed = look;
  if (!IsProportional(look.font)) {
    const int cells = static_cast<int>(int64_t{FineCellWidth(look.font)} *
                                       static_cast<int64_t>(text.size()) / kFine);
    // A difference of one dot is tolerated. Twenty letters in cells of 7200 take 144 dots:
    // measured as 145 they stay whole, as 150 they get a cell width.
    if (std::abs(cells - sheet_->Measure(text, look.font).width) > 1)
      placed.cellWidth = FineCellWidth(look.font) / kFine;
  }
  sheet_->Text({page_.origin.x + at.x, page_.origin.y + at.y}, text, placed);
}

void CanvasTarget::Fill(Box place, Rgb colour) {
  isEmpty_ = false;
  place.x += page_.origin.x;
  place.y += page_.origin.y;
  sheet_->Shape({.box = place}, {.style = Pen::kNone},
                {.pattern = Brush::kSolid, .colour = colour});
}

void CanvasTarget::Draw(uint8_t kind, std::string_view data, const PageState& state) {
  std::optional<Drawing> drawing = ReadDrawing(kind, data, state.palette);
  if (!drawing) return;
  DrawingPlace place{.canvas = sheet_.get(),
                     .palette = &state.palette,
                     .cellWidth = state.fineCellWidth / kFine,
                     .origin = page_.origin,
                     .fonts = FontsOf(state)};
  // Kept between calls, since DrawnFont reads the font from it.
  if (painter_)
    painter_->Move(place);
  else
    painter_.emplace(place);
  drawing->look = state.look;
  // On paper a pen is as wide as in a PDF file: so many half points.
  if (auto* pen = std::get_if<Pen>(&drawing->what); pen && hasPages_)
    pen->width = std::max(pen->width * page_.dotsPerInch / 144, 1);
  auto* picture = std::get_if<PictureDrawing>(&drawing->what);
  if (picture && !picture->name.empty()) picture->picture = loadPicture(picture->name);
  painter_->Draw(*drawing);
  if (std::holds_alternative<FontWish>(drawing->what)) hasFont_ = true;
  if (!drawing->IsTool()) isEmpty_ = false;
}

}  // namespace vlt
