/*
 * Fills the area around a point up to a boundary colour. The search collects whole horizontal
 * stretches, starting from points on a stack, and painting waits until it has ended, because paint
 * would change the colours that the search still reads.
 */
#include "drawing/flood.h"

#include <algorithm>
#include <map>
#include <vector>

namespace vlt {
namespace {

struct Stretch {  // of one row, both ends included
  int left, right;
};

}  // namespace

void FloodArea(Canvas& canvas, Point from, Rgb boundary, const Brush& brush) {
  const auto isInside = [&](int x, int y) {
    const std::optional<Rgb> colour = canvas.At({x, y});
    return colour && *colour != boundary;
  };
  std::map<int, std::vector<Stretch>> found;  // by row
  const auto stretchAt = [&](int x, int y) -> const Stretch* {
    for (const Stretch& s : found[y])
      if (x >= s.left && x <= s.right) return &s;
    return nullptr;
  };

  std::vector<Point> next = {from};
  while (!next.empty()) {
    const auto [x, y] = next.back();
    next.pop_back();
    if (!isInside(x, y) || stretchAt(x, y)) continue;
    Stretch stretch = {x, x};
    while (isInside(stretch.left - 1, y)) --stretch.left;
    while (isInside(stretch.right + 1, y)) ++stretch.right;
    found[y].push_back(stretch);
    for (int row : {y - 1, y + 1}) {
      bool wasInside = false;
      for (int at = stretch.left; at <= stretch.right; ++at) {
        if (const Stretch* known = stretchAt(at, row)) {
          // Goes to the end of the known stretch; the loop then steps past it.
          at = known->right;
          wasInside = false;
          continue;
        }
        const bool inside = isInside(at, row);
        // One starting point for each run is enough, since its stretch is widened both ways later:
        // inside, inside, boundary, inside gives two points.
        if (inside && !wasInside) next.push_back({at, row});
        wasInside = inside;
      }
    }
  }

  for (const auto& [row, stretches] : found)
    for (const Stretch& s : stretches)
      canvas.Shape({.box = {s.left, row, s.right - s.left + 1, 1}}, {.style = Pen::kNone}, brush);
}

}  // namespace vlt
