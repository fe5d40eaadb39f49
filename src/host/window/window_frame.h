// The frame of a text window on the desktop: a slim title bar to move it by and a thin border, in the outermost
// cells, where a character terminal has its lines.
#pragma once

#include "drawing/palette.h"
#include "host/terminal/text_window.h"
#include "ui/system.h"

namespace vlt {

// These cells in the colour of the window's paper.
void DrawFramePaper(Canvas& canvas, const TextWindow& window, Size cell, const Palette& palette);
void DrawWindowFrame(Canvas& canvas, const TextWindow& window, Size cell, bool isCurrent,
                     const ui::Desktop& desktop);

}  // namespace vlt
