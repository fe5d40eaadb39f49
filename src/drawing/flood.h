// Fills what a line of one colour encloses.
#pragma once

#include "drawing/canvas.h"

namespace vlt {

// Does nothing where the canvas cannot be read, as on paper.
void FloodArea(Canvas& canvas, Point from, Rgb boundary, const Brush& brush);

}  // namespace vlt
