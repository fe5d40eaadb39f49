// The frame of a text window on the desktop: a slim title bar to move it by and a thin border, in the outermost
// cells, where a character terminal has its lines.
#pragma once

#include "drawing/shown_colours.h"
#include "terminal/text_window.h"
#include "ui/system.h"

namespace vlt {

// These cells of a window of that many in the colour of its paper.
void DrawFramePaper(Canvas& canvas, const TextWindow& window, Size cells, Size cell,
                    const ShownColours& colours);

// What black on white is shown in.
ColourPair OwnColours(const ui::Desktop& desktop);

struct WindowFrame {
  std::string_view title;
  Size size;  // in points
  int barHeight;
  int buttons = 0;  // points at the right end that the title leaves free
  bool isCurrent = false;
};
Rgb TitleColour(const WindowFrame& frame, const ui::Desktop& desktop);
void DrawWindowFrame(Canvas& canvas, const WindowFrame& frame, const ui::Desktop& desktop);

}  // namespace vlt
