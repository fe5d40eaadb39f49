// An area of the screen in cells.
#pragma once

#include <algorithm>

namespace vlt {

struct Rectangle {
  int column = 0, line = 0, width = 0, height = 0;

  int right() const { return column + width; }
  int bottom() const { return line + height; }
  // Returns the smallest rectangle that contains both.
  Rectangle With(const Rectangle& other) const {
    const int x = std::min(column, other.column), y = std::min(line, other.line);
    return {x, y, std::max(right(), other.right()) - x, std::max(bottom(), other.bottom()) - y};
  }
  bool Holds(int x, int y) const { return x >= column && x < right() && y >= line && y < bottom(); }
  friend constexpr bool operator==(const Rectangle&, const Rectangle&) = default;
};

}  // namespace vlt
