// What is done with pictures, wherever they come from.
#pragma once

#include <optional>

#include "drawing/canvas.h"
#include "drawing/drawing.h"

namespace vlt {

void DrawPicture(Canvas& canvas, const Picture& picture, Box place, PictureDrawing::Mode mode);

// All points of one colour get another one, or nothing is left of them.
Picture ReplaceColour(const Picture& picture, Rgb from, std::optional<Rgb> to);
std::optional<Rgb> FirstColour(const Picture& picture);  // of the upper left corner, if it has one

// As if pressed into a face of those colours, for what cannot be used now.
Picture MakeDisabled(const Picture& picture, Rgb light, Rgb shadow);

// Towards white, or towards black when the percentage is negative.
Rgb Shade(Rgb colour, int percent);
// So many percent of the first, the rest of the second; of the first one's opposite when negative.
Rgb Blend(Rgb first, Rgb second, int percent);

}  // namespace vlt
