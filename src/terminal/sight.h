// The part of the picture that the user must see. The terminal's cursor is placed there. A terminal that is
// smaller than the picture scrolls to it.
#pragma once

#include "drawing/canvas.h"
#include "terminal/rectangle.h"

namespace vlt {

struct ScrollTarget {
  Point cursor;               // position in the picture
  Rectangle around;           // the control or message box around the cursor
  bool alwaysCursor = false;  // visible even if the program has hidden the cursor
};

}  // namespace vlt
