// Draws the character cells of text windows.
#pragma once

#include "drawing/attributes.h"
#include "drawing/canvas.h"
#include "drawing/shown_colours.h"

namespace vlt {

struct Lettering {  // a font and the size of its cells
  Font font;
  Size cell;             // includes the line spacing
  int letterHeight = 0;  // without line spacing
  // Cell size for the coordinates of programs and for their drawings: without line spacing, and with the
  // width rounded to the nearest point.
  Size counted;
  bool boldForeground = false;  // characters in the bright foreground are bold
};

Lettering MeasureLettering(Canvas& canvas, const Font& font, bool boldForeground);

void DrawCells(Canvas& canvas, const Lettering& lettering, const ShownColours& colours, Point at,
               const Cell* cells, int count);

}  // namespace vlt
