#include "host/window/window_frame.h"

namespace vlt {

void DrawWindowFrame(Canvas& canvas, const TextWindow& window, Size cell, bool isCurrent,
                     const ui::Desktop& desktop, const Palette& palette) {
  const int columns = window.place.width, lines = window.place.height;
  const Box whole{0, 0, columns * cell.width, lines * cell.height};
  const Box bar{0, 0, whole.width, cell.height};
  auto fill = [&](Box box, Rgb colour) {
    canvas.Shape({.box = box}, {.style = Pen::kNone}, {.pattern = Brush::kSolid, .colour = colour});
  };
  const Rgb paper = palette.At(ShownBackground(window.At(0, lines - 1).attributes));
  const int inside = whole.height - 2 * cell.height;
  fill({0, whole.height - cell.height, whole.width, cell.height}, paper);
  fill({0, cell.height, cell.width, inside}, paper);
  fill({whole.width - cell.width, cell.height, cell.width, inside}, paper);

  const Rgb edge = isCurrent ? desktop.selection : desktop.border;
  fill(bar, isCurrent ? edge : desktop.face);
  TextLook look{.font = desktop.menuFont,
                .colour = isCurrent ? desktop.selectionText : desktop.faceText};
  look.font.bold = isCurrent;
  const Size title = canvas.Measure(window.title, look.font);
  canvas.Clip(bar);
  canvas.Text(
      {std::max((bar.width - title.width) / 2, cell.width / 2), (bar.height - title.height) / 2},
      window.title, look);
  canvas.Clip({});
  canvas.Shape({.box = whole}, {.colour = edge}, {});
}

}  // namespace vlt
