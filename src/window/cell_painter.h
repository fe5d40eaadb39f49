// Draws the cells of text windows.
#pragma once

#include "drawing/attributes.h"
#include "drawing/canvas.h"

namespace vlt {

class Palette;

struct Lettering {  // a font, and the cell that it fills
  Font font;
  Size cell;
  bool boldForeground = false;  // what is printed in the strong shade is bold
};

Lettering MeasureLettering(Canvas& canvas, const Font& font, bool boldForeground);

void DrawCells(Canvas& canvas, const Lettering& lettering, const Palette& palette, Point at,
               const Cell* cells, int count);

}  // namespace vlt
