// Keeps text readable where a program has chosen the background but the text has the desktop's
// colour, light or dark.
#pragma once

#include <cstdlib>

#include "drawing/colour.h"

namespace vlt {

inline int Brightness(Rgb c) {
  return (299 * c.red + 587 * c.green + 114 * c.blue) / 1000;
}

// Returns `text`, or black or white if `text` could hardly be read on `ground`.
inline Rgb ReadableOn(Rgb ground, Rgb text) {
  constexpr int kLeast = 70;
  if (std::abs(Brightness(ground) - Brightness(text)) >= kLeast) return text;
  return Brightness(ground) < 128 ? kWhite : kBlack;
}

}  // namespace vlt
