/*
 * Holds a colour as three bytes, black unless set, compared channel by channel.
 */
#pragma once

#include <cstdint>

namespace vlt {

struct Rgb {
  uint8_t red = 0, green = 0, blue = 0;
  friend constexpr bool operator==(Rgb, Rgb) = default;
};

inline constexpr Rgb kBlack = {0, 0, 0}, kWhite = {255, 255, 255};

}  // namespace vlt
