// Cells displayed above those of a text window, such as a control or a drop-down list. The cells below stay
// unchanged, so nothing must be restored when the layer is removed.
#pragma once

#include <functional>
#include <vector>

#include "drawing/attributes.h"
#include "terminal/rectangle.h"

namespace vlt {

struct Layer {
  Rectangle place;  // relative to the window's corner
  std::vector<Cell> cells;
  bool shown = false;
  bool isStale = false;         // must be painted before it is displayed
  std::function<void()> paint;  // fills the cells

  Cell* Row(int line) { return &cells[static_cast<size_t>(line * place.width)]; }
};

}  // namespace vlt
