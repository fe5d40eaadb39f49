/*
 * Measures a font into a grid of cells and paints rows of cells on a canvas. MeasureLettering
 * fixes the cell size, and DrawCells takes its positions from that size, so that text, drawn lines
 * and underlines share one grid. DrawCells splits its cells into runs of equal attributes, paints
 * the text and ground of a run in one call, and then puts the lines on top.
 */
#include "window/cell_painter.h"

#include <string>

#include "base/line_drawing.h"

namespace vlt {
namespace {

// Draws the lines to the edges of the cell, because the characters of fonts leave gaps.
void DrawLineCharacter(Canvas& canvas, Size cell, Point at, char character, Rgb colour) {
  // The order must match kArms, because the index found here selects the arms there: └ has index
  // 2, and kArms[2] is up and right.
  constexpr std::u32string_view kCharacters = U"┌┐└┘─│┼├┤┬┴";
  enum : uint8_t { kUp = 1, kDown = 2, kLeft = 4, kRight = 8 };
  constexpr uint8_t kArms[] = {kDown | kRight,
                               kDown | kLeft,
                               kUp | kRight,
                               kUp | kLeft,
                               kLeft | kRight,
                               kUp | kDown,
                               kUp | kDown | kLeft | kRight,
                               kUp | kDown | kRight,
                               kUp | kDown | kLeft,
                               kDown | kLeft | kRight,
                               kUp | kLeft | kRight};
  const size_t index = kCharacters.find(LineDrawing(character));
  // Other characters stay blank, because DrawCells has painted a space in their place.
  if (index == kCharacters.npos) return;
  const uint8_t arms = kArms[index];
  const int x = at.x + cell.width / 2, y = at.y + cell.height / 2;
  auto line = [&](Point from, Point to) {
    const Point points[] = {from, to};
    canvas.Lines(points, {.colour = colour});
  };
  // A missing arm ends the line at the centre. In a cell of 8 by 16 at 0,0 the centre is 4,8, so ┌
  // becomes a line from 4,8 to 4,15 and one from 4,8 to 7,8.
  if (arms & (kUp | kDown)) {
    line({x, arms & kUp ? at.y : y}, {x, arms & kDown ? at.y + cell.height - 1 : y});
  }
  if (arms & (kLeft | kRight)) {
    line({arms & kLeft ? at.x : x, y}, {arms & kRight ? at.x + cell.width - 1 : x, y});
  }
}

}  // namespace

// Line spacing, as in text editors: a fifth of the font height.
static int RoomFor(int letters) {
  // Adding 2 rounds to the nearest: a height of 12 gives 2, and 13 gives 3.
  return (letters + 2) / 5;
}

// Measures the font on the canvas that draws it. The average over many characters is exact: at a width of 8.4
// points, characters in cells of 8 would touch.
Lettering MeasureLettering(Canvas& canvas, const Font& font, bool boldForeground) {
  constexpr std::string_view kLetters = "MMMMMMMMMMMMMMMMMMMM";
  Font inCells = font;
  inCells.inCells = true;
  const Size size = canvas.Measure(kLetters, inCells);
  const int letters = static_cast<int>(kLetters.size());
  // For 20 letters this adds 14, so an average is rounded up from a fraction of 0.3: a total of
  // 165 gives 8, but 166 gives 9.
  const int width = std::max((size.width + letters * 7 / 10) / letters, 1);
  const int height = std::max(size.height, 1);
  // Here a total of 168 gives 8, while the cell above is 9 wide.
  const int nearest = std::max((size.width + letters / 2) / letters, 1);
  return {.font = font,
          .cell = {width, height + RoomFor(height)},
          .letterHeight = height,
          .counted = {nearest, height},
          .boldForeground = boldForeground};
}

void DrawCells(Canvas& canvas, const Lettering& lettering, const ShownColours& colours, Point at,
               const Cell* cells, int count) {
  const Size cell = lettering.cell;
  std::string text;
  for (const Cell* end = cells + count; cells < end;) {
    const Attributes look = cells->attributes;
    const bool graphics = look.Has(kGraphics);
    text.clear();
    // The first cell always equals `look`, so each pass takes at least one cell and the outer loop
    // ends.
    for (; cells < end && cells->attributes == look; ++cells) text += cells->character;
    const ColourPair pair = colours.Of(look);
    TextLook shown{.font = lettering.font,
                   .colour = pair.text,
                   .filled = true,
                   .behind = pair.ground,
                   .cellWidth = cell.width,
                   .cellHeight = cell.height};
    shown.font.inCells = true;
    if (lettering.boldForeground && !look.Has(kDim)) shown.font.bold = true;
    const int width = cell.width * static_cast<int>(text.size());
    // Graphics runs are painted as spaces first, which fills the ground. The lines must come after
    // it, or the filled text would cover them.
    canvas.Text(at, graphics ? std::string(text.size(), ' ') : text, shown);
    for (size_t i = 0; graphics && i < text.size(); ++i) {
      DrawLineCharacter(canvas, cell, {at.x + static_cast<int>(i) * cell.width, at.y}, text[i],
                        shown.colour);
    }
    if (look.Has(kUnderline)) {
      const int y = at.y + cell.height - 2;
      const Point line[] = {{at.x, y}, {at.x + width - 1, y}};
      canvas.Lines(line, {.colour = shown.colour});
    }
    at.x += width;
  }
}

}  // namespace vlt
