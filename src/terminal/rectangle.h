// A part of the screen, in cells.
#pragma once

namespace vlt {

struct Rectangle {
  int column = 0, line = 0, width = 0, height = 0;

  int right() const { return column + width; }
  int bottom() const { return line + height; }
  bool Holds(int x, int y) const { return x >= column && x < right() && y >= line && y < bottom(); }
  friend constexpr bool operator==(const Rectangle&, const Rectangle&) = default;
};

}  // namespace vlt
