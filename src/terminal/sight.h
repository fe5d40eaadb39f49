// Where the person at a terminal is looking. Its cursor stands there, and a terminal that is smaller than the picture
// shows the part around it.
#pragma once

#include "drawing/canvas.h"
#include "terminal/rectangle.h"

namespace vlt {

struct Sight {
  Point cursor;               // in the picture
  Rectangle around;           // what belongs to it: a control, a box
  bool alwaysCursor = false;  // also when the program has hidden its own
};

}  // namespace vlt
