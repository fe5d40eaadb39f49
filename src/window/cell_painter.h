// Draws the cells of text windows.
#pragma once

#include "drawing/attributes.h"
#include "drawing/canvas.h"
#include "drawing/shown_colours.h"

namespace vlt {

struct Lettering {  // a font, and the cell that it fills
  Font font;
  Size cell;             // lines have some room between them
  int letterHeight = 0;  // without that
  // How programs count pixels and what they draw: without that room, and with the nearest width.
  Size counted;
  bool boldForeground = false;  // what is printed in the strong shade is bold
};

Lettering MeasureLettering(Canvas& canvas, const Font& font, bool boldForeground);

void DrawCells(Canvas& canvas, const Lettering& lettering, const ShownColours& colours, Point at,
               const Cell* cells, int count);

}  // namespace vlt
