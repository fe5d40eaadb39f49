// Fonts of the windows: sizes chosen by the user, and fonts chosen by programs.
#include <algorithm>
#include <cmath>

#include "drawing/text.h"
#include "window/window_view.h"

namespace vlt {

Lettering WindowView::Measure(const Font& font, bool boldForeground) {
  // Measuring needs a canvas, so a pane of one by one in the main port supplies it. The result
  // therefore depends on none of the windows in windows_.
  return MeasureLettering(system_.NewPane(main_.port(), {0, 0, 1, 1})->canvas(), font,
                          boldForeground);
}

// Both SetLettering and SetFont measure through this, so that each new lettering carries the
// current counted_ along.
Lettering WindowView::MeasureNext(const Font& font, bool boldForeground) {
  Lettering lettering = Measure(font, boldForeground);
  lettering.counted = counted_;
  return lettering;
}

// Captions, headings and bars grow with the text, for users with weak eyesight.
void WindowView::FitCaptions() {
  // Starts from usualCaptions_ and not from the menu font in force, so repeated calls do not add
  // up: with a growth of 1.5, two calls still give 1.5 times the height, not 2.25.
  Font font = usualCaptions_;
  font.height *= growth();
  if (font != system_.desktop().menuFont) system_.ChooseFonts(font, {});
}

void WindowView::SetLettering(const Font& font, bool boldForeground) {
  // Taken before lettering_ changes, because the new room of the main window is scaled from these
  // old values.
  const Size before = cell(), room = main_.wished();
  lettering_ = MeasureNext(font, boldForeground);
  const Size now = cell();
  FitCaptions();
  main_.bar().SetCellWidth(now.width);
  for (Shown& shown : windows_) {
    // Windows with a font of their own keep it, but they are moved and fitted like the others.
    if (!shown.hasOwnFont) shown.pane->Resize(lettering_);
    const Rectangle& place = shown.pane->place();
    shown.pane->Move(CornerOf(shown, place), place);
    FitStage(shown);
  }
  // An empty extent_ differs from the screen's size, so the next Update sets the extent of the
  // port again, in the new cell size.
  extent_ = {};
  if (before == now) return;
  // Keeps the number of columns and lines: a room 800 wide with cells of 8 becomes 1000 wide with
  // cells of 10, which is 100 columns both times.
  main_.SetRoom({room.width / before.width * now.width, room.height / before.height * now.height});
  for (Shown& shown : windows_)
    if (shown.isTied) PlaceBesideMain(shown);
  if (onCellSize) onCellSize();
}

Font WindowView::MakeFont(std::string_view text, const Font& inForce) const {
  const std::optional<FontRequest> wish = ParseFontText(text);
  const ui::Desktop& desktop = system_.desktop();
  if (!wish) return inForce;
  // The qualifier is needed because the member of the same name would hide the free function.
  return vlt::MakeFont(*wish,
                       {.lineHeight = lettering_.letterHeight,
                        .usual = usualFont_,
                        .system = desktop.menuFont,
                        .menu = desktop.menuFont},
                       inForce);
}

Font WindowView::MakeCellFont(std::string_view text, const Font& inForce) const {
  Font font = MakeFont(text, inForce);
  // Cells need a height of at least 1, so a request for 0 gives 1. Fonts for drawings go through
  // MakeFont alone and have no such limits.
  font.height = std::clamp<double>(font.height, 1, kLargestLetters);
  return font;
}

void WindowView::SetFont(Screen& screen, FontUse use, std::string_view text) {
  Shown& shown = Find(screen.window());
  const bool isUsual = text.starts_with('*') && text.size() == 1;
  switch (use) {
    case FontUse::kText: {
      const Font font = isUsual ? usualFont_ : MakeCellFont(text, shown.pane->lettering().font);
      // Decided by comparison, so a window whose program asks for the usual lettering still
      // follows later calls of SetLettering.
      shown.hasOwnFont = font != lettering_.font;
      shown.pane->Resize(MeasureNext(font, lettering_.boldForeground));
      FitStage(shown);
      if (onCellSize) onCellSize();
      break;
    }
    case FontUse::kUsualText:
      // For the usual font itself, "*" goes one step further back, to the fixed font of the
      // desktop.
      usualFont_ = isUsual ? system_.desktop().fixedFont : MakeCellFont(text, usualFont_);
      SetLettering(usualFont_, lettering_.boldForeground);
      break;
    case FontUse::kDrawings:
      shown.pane->SetDrawingFont(isUsual ? drawingFont_ : MakeFont(text, drawingFont_));
      break;
    case FontUse::kUsualDrawings:
      // Changes only the default. Panes get a drawing font through kDrawings.
      drawingFont_ = isUsual ? system_.desktop().fixedFont : MakeFont(text, drawingFont_);
      break;
  }
}

std::string WindowView::FontOf(Screen& screen, FontUse use) {
  const WindowPane& pane = *Find(screen.window()).pane;
  const Font& font = use == FontUse::kText        ? pane.lettering().font
                     : use == FontUse::kUsualText ? usualFont_
                     : use == FontUse::kDrawings  ? pane.drawingFont()
                                                  : drawingFont_;
  return font == system_.desktop().fixedFont ? "*" : FontText(font, lettering_.letterHeight);
}

std::optional<Size> WindowView::TextSize(Screen& screen, std::string_view text,
                                         std::string_view font, int width) {
  constexpr int kUnits = 16;
  WindowPane& pane = *Find(screen.window()).pane;
  const Size letter = pane.lettering().cell;
  const int cell = letter.width;
  const std::optional<FontRequest> wish = ParseFontText(font);
  const Size size =
      MeasureText(pane.pane().canvas(), ShownText(text, wish ? wish->flags : pane.FlagsInForce()),
                  font.empty() ? pane.FontInForce() : MakeFont(font, pane.drawingFont()),
                  width * cell / kUnits);
  const auto units = [](double points, double unit) {
    // Sizes round up so that the text fits, but a tiny excess from the division must not cost a
    // whole unit: 80.2 gives 81, while 80.0000001 stays 80.
    constexpr double kRounding = 1e-6;
    return static_cast<int>(std::ceil(points / unit - kRounding));
  };
  const int wide = units(size.width, double(cell) / kUnits);
  // The height unit follows the proportions of counted_: with letters 16 high and counted_ at 8 by
  // 16, it is 16 * 8 / (16 * 16) = 0.5 points.
  return Size{
      width > 0 ? std::min(wide, width) : wide,
      units(size.height, 1.0 * letter.height * counted_.width / (kUnits * counted_.height))};
}

}  // namespace vlt
