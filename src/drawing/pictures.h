// Operations on pictures, wherever they come from.
#pragma once

#include <optional>

#include "drawing/canvas.h"
#include "drawing/drawing.h"

namespace vlt {

// Returns the space that the picture is scaled to, or none if it keeps its size. `pixelsForUnit` is
// the width of one unit of drawings.
PictureRoom RoomOf(const PictureDrawing& picture, double pixelsForUnit);

void DrawPicture(Canvas& canvas, const Picture& picture, Box place, PictureDrawing::Mode mode);

// Returns both, one below the other. The space beside the narrower one is transparent.
Picture Joined(const Picture& upper, const Picture& lower);

// Replaces all pixels of one colour, or makes them transparent if `to` is nullopt.
Picture ReplaceColour(const Picture& picture, Rgb from, std::optional<Rgb> to);
// Returns the colour of the upper left corner, or nullopt if that isn't opaque.
std::optional<Rgb> FirstColour(const Picture& picture);

// Returns one colour component of a pixel, as it looks on white.
inline uint8_t PartOnWhite(uint32_t pixel, int shift) {
  const uint32_t alpha = pixel >> 24;
  return static_cast<uint8_t>(((pixel >> shift & 0xFF) * alpha + 255 * (255 - alpha)) / 255);
}

// Returns one colour component for formats with a separate mask; fully transparent pixels become
// white.
inline uint8_t PartUnderMask(uint32_t pixel, int shift) {
  return pixel >> 24 ? static_cast<uint8_t>(pixel >> shift) : uint8_t{255};
}

// Mixes `percent` of the first colour with the second one. If negative, the first colour's inverse
// is used.
Rgb Blend(Rgb first, Rgb second, int percent);

}  // namespace vlt
