// Texts on a ground that a program chose while the colour of the text is the desktop's, light or dark.
#pragma once

#include <cstdlib>

#include "drawing/colour.h"

namespace vlt {

inline int Brightness(Rgb c) {
  return (299 * c.red + 587 * c.green + 114 * c.blue) / 1000;
}

// That colour, or black or white where hardly anybody could read it.
inline Rgb ReadableOn(Rgb ground, Rgb text) {
  constexpr int kLeast = 70;
  if (std::abs(Brightness(ground) - Brightness(text)) >= kLeast) return text;
  return Brightness(ground) < 128 ? kWhite : kBlack;
}

}  // namespace vlt
