/*
 * Paints the outermost cells of a text window, either as plain paper or as a title bar with a
 * border line around the whole window.
 */
#include "host/window/window_frame.h"

namespace vlt {

static void Fill(Canvas& canvas, Box box, Rgb colour) {
  canvas.Shape({.box = box}, {.style = Pen::kNone}, {.pattern = Brush::kSolid, .colour = colour});
}

void DrawFramePaper(Canvas& canvas, const TextWindow& window, Size cell, const Palette& palette) {
  const int width = window.place.width * cell.width, lines = window.place.height;
  const int bottom = (lines - 1) * cell.height, inside = bottom - cell.height;
  // The bottom left cell gives the colour for the whole edge.
  const Rgb paper = palette.At(ShownBackground(window.At(0, lines - 1).attributes));
  Fill(canvas, {0, 0, width, cell.height}, paper);
  Fill(canvas, {0, bottom, width, cell.height}, paper);
  // The sides leave out the rows filled above: 25 lines of 16 points give bottom 384 and inside
  // 368.
  Fill(canvas, {0, cell.height, cell.width, inside}, paper);
  Fill(canvas, {width - cell.width, cell.height, cell.width, inside}, paper);
}

void DrawWindowFrame(Canvas& canvas, const TextWindow& window, Size cell, bool isCurrent,
                     const ui::Desktop& desktop) {
  const Box whole{0, 0, window.place.width * cell.width, window.place.height * cell.height};
  const Box bar{0, 0, whole.width, cell.height};
  const Rgb edge = isCurrent ? desktop.selection : desktop.border;
  Fill(canvas, bar, isCurrent ? edge : desktop.face);
  TextLook look{.font = desktop.menuFont,
                .colour = isCurrent ? desktop.selectionText : desktop.faceText};
  look.font.bold = isCurrent;
  const Size title = canvas.Measure(window.title, look.font);
  canvas.Clip(bar);
  // A title wider than the bar starts half a cell from the left and is clipped: (80 - 100) / 2 is
  // -10, so with cells of 8 it starts at 4.
  canvas.Text(
      {std::max((bar.width - title.width) / 2, cell.width / 2), (bar.height - title.height) / 2},
      window.title, look);
  canvas.Clip({});
  canvas.Shape({.box = whole}, {.colour = edge}, {});
}

}  // namespace vlt
