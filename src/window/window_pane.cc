/*
 * Keeps a pane on the desktop equal to its text window. shown_ holds the cells as last drawn: Show
 * compares them with the current rows and draws the differences, while an empty shown_ makes it
 * draw everything. Changes to drawings aren't painted at once, but gather in stale_, in points,
 * until Show. DrawPart notes when it paints over the outermost cells, so ShowFrame has to follow
 * Show to restore the frame there.
 */
#include "window/window_pane.h"

#include <algorithm>

#include "terminal/mnemonics.h"
#include "window/window_frame.h"

namespace vlt {

WindowPane::WindowPane(ui::System& system, ui::View& inside, Point corner, const TextWindow& window,
                       const Lettering& lettering)
    : number(window.number),
      serial(window.serial),
      system_(system),
      pane_(system.NewPane(inside, {0, 0, 1, 1})),
      corner_(corner),
      place_(window.place),
      lettering_(lettering),
      drawingFont_(lettering.font) {
  // The pane was created with a size of one point; this gives it its real place.
  Move(corner, window.place);
}

void WindowPane::Move(Point corner, const Rectangle& place) {
  // Compared before place_ is overwritten. A mere move keeps shown_, but another size makes its
  // rows useless, as they are found by line * width.
  const bool hasOtherSize = place.width != place_.width || place.height != place_.height;
  corner_ = corner;
  place_ = place;
  Box all = PlaceOf({0, 0, place.width, place.height});
  all.width = std::max(all.width, room_.width);
  all.height = std::max(all.height, room_.height);
  pane_->Place(all);
  if (hasOtherSize) shown_.clear();
}

void WindowPane::Extend(Size room) {
  if (room == std::exchange(room_, room)) return;
  Move(corner_, place_);
  // Move clears shown_ only if the number of columns or lines changes, which isn't the case here.
  shown_.clear();
}

void WindowPane::Resize(const Lettering& lettering) {
  // Must be compared with the old lettering. Drawings follow a new text font only if no other font
  // was set for them.
  const bool followsText = drawingFont_ == lettering_.font;
  lettering_ = lettering;
  if (followsText) drawingFont_ = lettering.font;
  shown_.clear();
  Move(corner_, place_);
  // palette_ is set whenever drawings_ exists, because Drawings sets it first.
  if (drawings_) drawings_->Move(PlaceOfDrawings(*palette_));
}

void WindowPane::SetDrawingFont(const Font& font) {
  drawingFont_ = font;
  // Resizing to the same lettering passes the font on to the drawings and forces a full redraw.
  Resize(lettering_);
}

Box WindowPane::PlaceOf(Rectangle cells) const {
  const Size cell = lettering_.cell;
  return {corner_.x + cells.column * cell.width, corner_.y + cells.line * cell.height,
          cells.width * cell.width, cells.height * cell.height};
}

Point WindowPane::CellAt(Point place) const {
  // Rounds down, where plain division would round towards zero and count points left of the pane
  // to its first cell. With a size of 8, point 7 gives 0, -1 and -8 give -1, and -9 gives -2.
  auto cells = [](int points, int size) { return (points - (points < 0 ? size - 1 : 0)) / size; };
  return {place_.column + cells(place.x, lettering_.cell.width),
          place_.line + cells(place.y, lettering_.cell.height)};
}

// --- Drawings ---

DrawingPlace WindowPane::PlaceOfDrawings(const Palette& palette) const {
  // `stretch` compares the proportions of the real cell with those of the counted one: a cell of
  // 10 x 20 counted as 8 x 8 gives 20 * 8 / (8 * 10) = 2.
  DrawingPlace place{.canvas = &pane_->canvas(),
                     .palette = &palette,
                     .cellWidth = static_cast<double>(lettering_.cell.width),
                     .stretch = 1.0 * lettering_.cell.height * lettering_.counted.width /
                                (lettering_.counted.height * lettering_.cell.width),
                     .own = OwnColours(system_.desktop())};
  place.cellHeight = lettering_.cell.height;
  place.fonts = {.lineHeight = lettering_.letterHeight,
                 .usual = drawingFont_,
                 .system = system_.desktop().menuFont,
                 .menu = system_.desktop().menuFont};
  place.roundFrames = hasRoundFrames_;
  return place;
}

DrawingList& WindowPane::Drawings(const Palette& palette) {
  // Only the address is kept, so the palette must live as long as drawings can be redrawn.
  palette_ = &palette;
  if (!drawings_) drawings_ = std::make_unique<DrawingList>(PlaceOfDrawings(palette));
  return *drawings_;
}

void WindowPane::Draw(const Drawing& drawing, const Palette& palette) {
  stale_ = stale_.Around(Drawings(palette).Add(drawing));
}

void WindowPane::ChangeGroup(std::string_view data, const Palette& palette) {
  stale_ = stale_.Around(Drawings(palette).ChangeGroup(data));
}

void WindowPane::RenewPictures(const std::function<Picture(std::string_view page)>& drawn) {
  if (drawings_) stale_ = stale_.Around(drawings_->RenewPictures(drawn));
}

void WindowPane::ClearDrawings() {
  if (drawings_) stale_ = stale_.Around(drawings_->Clear());
}

// --- Cells ---

// Returns the smallest block of cells that contains all changes.
Box WindowPane::Changes(const TextWindow& window, Mark& mark) const {
  const int width = place_.width;
  Box changes;
  for (int line = 0; line < place_.height; ++line) {
    const Cell* now = mark.RowOf(window, line);
    const Cell* before = &shown_[static_cast<size_t>(line * width)];
    // Narrows the line from both ends: if only columns 5 and 9 differ, first is 5 and last is 10.
    // Equal cells between them count as changed.
    const int first = static_cast<int>(std::mismatch(now, now + width, before).first - now);
    int last = width;
    while (last > first && now[last - 1] == before[last - 1]) --last;
    if (first < last) changes = changes.Around({first, line, last - first, 1});
  }
  return changes;
}

void WindowPane::DrawPart(const TextWindow& window, Mark& mark, Box cells, const Palette& palette) {
  // Cells on the border are painted over the frame, which ShowFrame must then draw again.
  hasStaleFrame_ = hasStaleFrame_ || cells.x == 0 || cells.y == 0 ||
                   cells.right() == place_.width || cells.bottom() == place_.height;
  const Size cell = lettering_.cell;
  const ShownColours colours(palette, OwnColours(system_.desktop()));
  for (int line = cells.y; line < cells.bottom(); ++line) {
    const Cell* now = mark.RowOf(window, line) + cells.x;
    // Records what is drawn, so that the next comparison finds only newer changes.
    std::copy_n(now, cells.width, &shown_[static_cast<size_t>(line * place_.width + cells.x)]);
    DrawCells(pane_->canvas(), lettering_, colours, {cells.x * cell.width, line * cell.height}, now,
              cells.width);
  }
}

void WindowPane::Show(const TextWindow& window, Mark& mark, const Palette& palette) {
  const bool isRound = (window.switches & kWindow4D) != 0;
  // The drawings learn of the new setting through Resize, which also empties shown_ and so leads
  // to the full redraw below.
  if (std::exchange(hasRoundFrames_, isRound) != isRound && drawings_) Resize(lettering_);
  const Box all{0, 0, place_.width, place_.height};
  if (shown_.empty()) {
    shown_.resize(static_cast<size_t>(all.width * all.height));
    DrawPart(window, mark, all, palette);
    if (drawings_) drawings_->Draw({});
    stale_ = {};
    return;
  }
  Box changes = Changes(window, mark);
  if (!drawings_) {
    // Unchanged lines within the block needn't be redrawn.
    for (int line = changes.y; line < changes.bottom(); ++line) {
      const Cell* shown = &shown_[static_cast<size_t>(line * all.width)];
      if (!std::equal(shown, shown + all.width, mark.RowOf(window, line)))
        DrawPart(window, mark, {changes.x, line, changes.width, 1}, palette);
    }
    return;
  }
  // Drawings cover the cells, so all cells of the block are redrawn first, then the drawings.
  const Size cell = lettering_.cell;
  const Box stale = std::exchange(stale_, {});
  if (!stale.IsEmpty()) {
    // Rounds points outwards to whole cells: with cells 8 wide, points 12 to 30 become columns 1
    // to 3.
    const int left = stale.x / cell.width, top = stale.y / cell.height;
    changes = changes.Around({left, top, (stale.right() - 1) / cell.width + 1 - left,
                              (stale.bottom() - 1) / cell.height + 1 - top});
  }
  // Drawings can reach beyond the cells, for which shown_ and the window have no entries.
  changes = changes.Common(all);
  if (changes.IsEmpty()) return;
  const Box points{changes.x * cell.width, changes.y * cell.height, changes.width * cell.width,
                   changes.height * cell.height};
  // What a flood fills depends on the picture around it, so a part isn't enough and the whole
  // window is redrawn.
  if (drawings_->HasFloodIn(points)) changes = all;
  DrawPart(window, mark, changes, palette);
  // Calculated again, since a flood may have enlarged the block after `points` was set.
  drawings_->Draw({changes.x * cell.width, changes.y * cell.height, changes.width * cell.width,
                   changes.height * cell.height});
}

// Draws the frame in the outermost cells. A window that stands alone has the desktop's frame instead, and
// leaves these cells empty.
void WindowPane::ShowFrame(const TextWindow& window, bool isCurrent, const Palette& palette) {
  const bool hasFrame = window.HasFrame();
  // Both flags are exchanged before the test, so neither keeps an old value when the method
  // returns early.
  const bool isStale = std::exchange(hasStaleFrame_, false);
  if (std::exchange(isCurrent_, isCurrent) == isCurrent && !isStale) return;
  pane_->SetShadow(hasFrame && !window.standsAlone);
  const Size cell = lettering_.cell;
  const Size cells{place_.width, place_.height};
  const ShownColours colours(palette, OwnColours(system_.desktop()));
  // The room beyond the cells is filled for windows without a frame too. The order matters from
  // here: the title bar and border are drawn over the frame's paper.
  DrawPaperAround(pane_->canvas(), window, {cells.width * cell.width, cells.height * cell.height},
                  room_, colours);
  if (!hasFrame) return;
  DrawFramePaper(pane_->canvas(), window, cells, cell, colours);
  if (!window.standsAlone)
    DrawWindowFrame(pane_->canvas(),
                    {.title = window.title,
                     .size = {cells.width * cell.width, cells.height * cell.height},
                     .barHeight = cell.height,
                     .isCurrent = isCurrent},
                    system_.desktop());
}

}  // namespace vlt
