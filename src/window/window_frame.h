// Draws the frame of a text window on the desktop: a narrow title bar for moving the window, and a thin
// border. They cover the outermost cells, where a text terminal draws lines.
#pragma once

#include "drawing/shown_colours.h"
#include "terminal/text_window.h"
#include "ui/system.h"

namespace vlt {

// Fills the part of `room` that the text doesn't cover with the background colour of the window.
void DrawPaperAround(Canvas& canvas, const TextWindow& window, Size text, Size room,
                     const ShownColours& colours);
// Fills the outermost cells with the background colour of the window. `cells`: the size of the window.
void DrawFramePaper(Canvas& canvas, const TextWindow& window, Size cells, Size cell,
                    const ShownColours& colours);

// Returns the colours that replace black on white.
ColourPair OwnColours(const ui::Desktop& desktop);

struct WindowFrame {
  std::string_view title;
  Size size;  // in points
  int barHeight;
  int buttons = 0;  // width in points at the right end that the title leaves free
  bool isCurrent = false;
};
Rgb TitleColour(const WindowFrame& frame, const ui::Desktop& desktop);
void DrawWindowFrame(Canvas& canvas, const WindowFrame& frame, const ui::Desktop& desktop);

}  // namespace vlt
