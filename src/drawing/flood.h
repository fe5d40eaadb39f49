// Flood fill: finds the area that a line of one colour encloses.
#pragma once

#include <map>
#include <vector>

#include "drawing/canvas.h"

namespace vlt {

// Returns the area around `from`, as boxes one row high. `at` returns the colour of a point, or
// nullopt outside the picture.
template <typename At>
std::vector<Box> FloodedRows(Point from, Rgb boundary, At at) {
  const auto isInside = [&](int x, int y) {
    const std::optional<Rgb> colour = at(Point{x, y});
    return colour && *colour != boundary;
  };
  std::map<int, std::vector<Box>> found;  // by row
  const auto boxAt = [&](int x, int y) -> const Box* {
    for (const Box& box : found[y])
      if (x >= box.x && x < box.right()) return &box;
    return nullptr;
  };

  std::vector<Point> next = {from};
  while (!next.empty()) {
    const auto [x, y] = next.back();
    next.pop_back();
    if (!isInside(x, y) || boxAt(x, y)) continue;
    int left = x, right = x + 1;
    while (isInside(left - 1, y)) --left;
    while (isInside(right, y)) ++right;
    found[y].push_back({left, y, right - left, 1});
    for (int row : {y - 1, y + 1}) {
      bool wasInside = false;
      for (int i = left; i < right; ++i) {
        if (const Box* known = boxAt(i, row)) {
          i = known->right() - 1;
          wasInside = false;
          continue;
        }
        const bool inside = isInside(i, row);
        if (inside && !wasInside) next.push_back({i, row});
        wasInside = inside;
      }
    }
  }

  std::vector<Box> rows;
  for (const auto& [row, boxes] : found) rows.insert(rows.end(), boxes.begin(), boxes.end());
  return rows;
}

}  // namespace vlt
