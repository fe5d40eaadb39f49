// Cells that lie over those of a text window without changing them: a control, or a list that has
// dropped. What is printed below them stays, so nothing must be restored when they go.
#pragma once

#include <functional>
#include <vector>

#include "drawing/attributes.h"
#include "terminal/rectangle.h"

namespace vlt {

struct Layer {
  Rectangle place;  // from the window's corner
  std::vector<Cell> cells;
  bool shown = false;
  bool isStale = false;         // its cells are made when they are shown next
  std::function<void()> paint;  // makes them

  Cell* Row(int line) { return &cells[static_cast<size_t>(line * place.width)]; }
};

}  // namespace vlt
