// Dashes of pens and fill patterns of brushes, for implementations of Canvas.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "drawing/canvas.h"

namespace vlt {

// Lengths of dashes and gaps in turn, beginning with a dash. Empty for a solid pen.
struct DashLengths {
  std::span<const int> dash, dot, dashDot, dashDotDot;
  constexpr std::span<const int> Of(Pen::Style style) const {
    switch (style) {
      case Pen::kDash:
        return dash;
      case Pen::kDot:
        return dot;
      case Pen::kDashDot:
        return dashDot;
      case Pen::kDashDotDot:
        return dashDotDot;
      default:
        return {};
    }
  }
};

inline std::span<const int> Dashes(Pen::Style style) {
  static constexpr int kDash[] = {18, 6}, kDot[] = {3, 3}, kDashDot[] = {9, 6, 3, 6},
                       kDashDotDot[] = {9, 3, 3, 3, 3, 3};
  return DashLengths{kDash, kDot, kDashDot, kDashDotDot}.Of(style);
}

// The same on paper, in points and for pens of any width. PDF files have the first two as well.
inline std::span<const int> PaperDashes(Pen::Style style) {
  static constexpr int kDash[] = {3, 3}, kDot[] = {1, 2}, kDashDot[] = {3, 2, 1, 2},
                       kDashDotDot[] = {3, 2, 1, 1, 1, 2};
  return DashLengths{kDash, kDot, kDashDot, kDashDotDot}.Of(style);
}

// The rows of a pattern's 8 by 8 points, the leftmost point in the highest bit. The pattern repeats
// from the canvas's upper left corner.
inline constexpr std::array<std::array<uint8_t, 8>, 8> kPatternRows = {{
    {},                                                // hollow
    {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF},  // solid
    {0, 0, 0, 0xFF, 0, 0, 0, 0},                       // level
    {0x10, 0x10, 0x10, 0x10, 0x10, 0x10, 0x10, 0x10},  // upright
    {0x10, 0x10, 0x10, 0xFF, 0x10, 0x10, 0x10, 0x10},  // cross
    {0x01, 0x02, 0x04, 0x08, 0x10, 0x20, 0x40, 0x80},  // rising
    {0x80, 0x40, 0x20, 0x10, 0x08, 0x04, 0x02, 0x01},  // falling
    {0x81, 0x42, 0x24, 0x18, 0x18, 0x24, 0x42, 0x81},  // diagonal cross
}};

}  // namespace vlt
