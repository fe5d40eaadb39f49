// Text layout on a canvas: line breaks, hot letters, sizes.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "drawing/canvas.h"
#include "drawing/font_text.h"

namespace vlt {

// Breaks at line ends, and at blanks where the next word would exceed the width. A single word may
// be wider. Width 0: only at line ends.
std::vector<std::string_view> BreakText(Canvas& canvas, std::string_view text, const Font& font,
                                        int width, const TextFlags& flags = {});
// Returns the size of the text after BreakText.
Size MeasureText(Canvas& canvas, std::string_view text, const Font& font, int width = 0);

// Returns "&File" without its "&"; "&&" becomes "&".
std::string WithoutHotMarks(std::string_view text);
// Returns the characters that are drawn. Measure these, not the original string.
std::string ShownText(std::string_view text, const TextFlags& flags);

// Draws one line. Underlines its hot letter if `hotLetters`.
void DrawLine(Canvas& canvas, Point at, std::string_view text, const TextLook& look,
              bool hotLetters);

// Returns the bounding box of a box that is turned counterclockwise about its upper left corner.
Box TurnedBounds(Box box, int angle);

}  // namespace vlt
