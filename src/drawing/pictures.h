// What is done with pictures, wherever they come from.
#pragma once

#include <optional>

#include "drawing/canvas.h"
#include "drawing/drawing.h"

namespace vlt {

// The program's own unit has so many pixels.
PictureRoom RoomOf(const PictureDrawing& picture, double pixelsForUnit);

void DrawPicture(Canvas& canvas, const Picture& picture, Box place, PictureDrawing::Mode mode);

// One below the other; beside the narrower one nothing can be seen.
Picture Joined(const Picture& upper, const Picture& lower);

// All points of one colour get another one, or nothing is left of them.
Picture ReplaceColour(const Picture& picture, Rgb from, std::optional<Rgb> to);
std::optional<Rgb> FirstColour(const Picture& picture);  // of the upper left corner, if it has one

// Eight bits of a pixel, as its colour shows on white.
inline uint8_t PartOnWhite(uint32_t pixel, int shift) {
  const uint32_t alpha = pixel >> 24;
  return static_cast<uint8_t>(((pixel >> shift & 0xFF) * alpha + 255 * (255 - alpha)) / 255);
}

// The same where a mask beside them says how much can be seen; only what cannot be seen at all is white.
inline uint8_t PartUnderMask(uint32_t pixel, int shift) {
  return pixel >> 24 ? static_cast<uint8_t>(pixel >> shift) : uint8_t{255};
}

// So many percent of the first, the rest of the second; of the first one's opposite when negative.
Rgb Blend(Rgb first, Rgb second, int percent);

}  // namespace vlt
