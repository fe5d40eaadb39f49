// Texts on a canvas: broken into lines, with hot letters, standing in a box.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "drawing/canvas.h"
#include "drawing/font_text.h"

namespace vlt {

// Lines end at line ends, and at blanks where the next word would pass the width. A single word may be
// wider. 0: only at line ends.
std::vector<std::string_view> BreakText(Canvas& canvas, std::string_view text, const Font& font,
                                        int width, const TextFlags& flags = {});
// Of the text broken like that.
Size MeasureText(Canvas& canvas, std::string_view text, const Font& font, int width = 0);

// "&File" without its "&"; "&&" stands for one.
std::string WithoutHotMarks(std::string_view text);
// The characters that are drawn: measure these, not the text.
std::string ShownText(std::string_view text, const TextFlags& flags);

// One line; a hot letter is underlined when the flags say so.
void DrawLine(Canvas& canvas, Point at, std::string_view text, const TextLook& look,
              bool hotLetters);

// The smallest box around one that is turned against the clock about its upper left corner.
Box TurnedBounds(Box box, int angle);

}  // namespace vlt
