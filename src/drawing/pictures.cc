/*
 * Draws, combines and recolours pictures held as rows of 32-bit pixels with alpha in the highest
 * byte. RoomOf tells how much space a drawing mode scales a picture to, and DrawPicture places the
 * picture by the same modes, converting between its pixels and the canvas's points with `scale`.
 * The functions that change pixels work on a new vector and attach it through WithPixels, so other
 * pictures sharing the old one aren't affected.
 */
#include "drawing/pictures.h"

#include <algorithm>
#include <cmath>

namespace vlt {
namespace {

constexpr uint32_t kOpaque = 0xFF000000;

constexpr uint32_t PixelOf(Rgb colour) {
  return kOpaque | uint32_t{colour.red} << 16 | uint32_t{colour.green} << 8 | colour.blue;
}

// Applies `change` to red, green and blue in turn. It calculates with ints; the result must lie
// between 0 and 255, or the cast drops its high bits.
template <typename Change>
Rgb ForEachPart(Rgb a, Rgb b, Change change) {
  const auto part = [&](int x, int y) { return static_cast<uint8_t>(change(x, y)); };
  return {part(a.red, b.red), part(a.green, b.green), part(a.blue, b.blue)};
}

// Size and scale come from `like`, so the vector must hold exactly width times height pixels.
Picture WithPixels(const Picture& like, std::vector<uint32_t> pixels) {
  Picture picture = like;
  picture.pixels = std::make_shared<const std::vector<uint32_t>>(std::move(pixels));
  return picture;
}

}  // namespace

PictureRoom RoomOf(const PictureDrawing& picture, double pixelsForUnit) {
  const double width = (picture.to.x - picture.from.x) * pixelsForUnit;
  const double height = (picture.to.y - picture.from.y) * pixelsForUnit;
  switch (picture.mode) {
    case PictureDrawing::kStretch:
    case PictureDrawing::kStretchSmooth:
      // Stretching may scale the sides differently, so `true` asks for enough pixels for the more
      // demanding one. Fitting needs only the smaller ratio.
      return {width, height, true};
    case PictureDrawing::kFit:
    case PictureDrawing::kFitCentre:
      return {width, height};
    default:
      return {};
  }
}

void DrawPicture(Canvas& canvas, const Picture& picture, Box place, PictureDrawing::Mode mode) {
  if (picture.IsEmpty() || place.IsEmpty()) return;
  const Box whole = {0, 0, picture.width, picture.height};
  const auto points = [&](int pixels) {
    // At least 1, as the loops for kTile advance by this size and would never end with 0.
    return std::max(static_cast<int>(std::lround(pixels / picture.scale)), 1);
  };
  // Has no such minimum, because it also converts offsets, where 0 must remain 0.
  const auto pixels = [&](int points) {
    return static_cast<int>(std::lround(points * picture.scale));
  };
  const int width = points(picture.width), height = points(picture.height);
  // Draws the picture at its own size, with its upper left corner at x,y, clipped to the place.
  const auto draw = [&](int x, int y) {
    // With scale 2, a picture 150 points wide centred in a place of 100 starts 25 points left of
    // it. The part shown then begins at pixel 50 and is 200 pixels wide.
    const Box shown = Box{x, y, width, height}.Common(place);
    canvas.Image(
        picture,
        {pixels(shown.x - x), pixels(shown.y - y), pixels(shown.width), pixels(shown.height)},
        shown);
  };
  switch (mode) {
    case PictureDrawing::kCorner:
      return draw(place.x, place.y);
    case PictureDrawing::kCentre:
      return draw(place.x + (place.width - width) / 2, place.y + (place.height - height) / 2);
    case PictureDrawing::kStretch:
    case PictureDrawing::kStretchSmooth:
      return canvas.Image(picture, whole, place);
    case PictureDrawing::kTile:
      for (int y = place.y; y < place.bottom(); y += height)
        for (int x = place.x; x < place.right(); x += width) draw(x, y);
      return;
    case PictureDrawing::kFit:
    case PictureDrawing::kFitCentre: {
      // The smaller ratio makes both sides fit: 50 by 50 in 200 by 100 gives 4 and 2, so it
      // becomes 100 by 100, and kFitCentre moves it right by 50.
      const double scale = std::min(static_cast<double>(place.width) / width,
                                    static_cast<double>(place.height) / height);
      Box fitted = {place.x, place.y, static_cast<int>(std::lround(width * scale)),
                    static_cast<int>(std::lround(height * scale))};
      if (mode == PictureDrawing::kFitCentre) {
        fitted.x += (place.width - fitted.width) / 2;
        fitted.y += (place.height - fitted.height) / 2;
      }
      return canvas.Image(picture, whole, fitted);
    }
  }
}

Picture Joined(const Picture& upper, const Picture& lower) {
  if (upper.IsEmpty() || lower.IsEmpty()) return upper.IsEmpty() ? lower : upper;
  // The result keeps the scale of the upper picture.
  Picture both = upper;
  both.width = std::max(upper.width, lower.width);
  both.height = upper.height + lower.height;
  std::vector<uint32_t> pixels;
  pixels.reserve(static_cast<size_t>(both.width) * static_cast<size_t>(both.height));
  for (const Picture* picture : {&upper, &lower}) {
    for (auto row = picture->pixels->begin(); row != picture->pixels->end();
         row += picture->width) {
      pixels.insert(pixels.end(), row, row + picture->width);
      // The added pixels are 0, thus transparent. Beside a picture 5 wide, each row of one 3 wide
      // gets two.
      pixels.resize(pixels.size() + static_cast<size_t>(both.width - picture->width));
    }
  }
  return WithPixels(both, std::move(pixels));
}

Picture ReplaceColour(const Picture& picture, Rgb from, std::optional<Rgb> to) {
  if (picture.IsEmpty()) return picture;
  std::vector<uint32_t> pixels = *picture.pixels;
  // Alpha is compared too, so a translucent pixel of the same colour stays unchanged.
  std::ranges::replace(pixels, PixelOf(from), to ? PixelOf(*to) : 0);
  return WithPixels(picture, std::move(pixels));
}

std::optional<Rgb> FirstColour(const Picture& picture) {
  if (picture.IsEmpty()) return std::nullopt;
  const uint32_t pixel = picture.pixels->front();
  if ((pixel & kOpaque) != kOpaque) return std::nullopt;
  return Rgb{static_cast<uint8_t>(pixel >> 16), static_cast<uint8_t>(pixel >> 8),
             static_cast<uint8_t>(pixel)};
}

Rgb Blend(Rgb first, Rgb second, int percent) {
  return ForEachPart(first, second, [percent](int a, int b) {
    // The percentage must lie between -100 and 100, or the second weight turns negative. Mixing
    // 200 with 100 at 25 gives (5000 + 7500) / 100 = 125; at -25, 200 becomes 55 and the result is
    // 88, rounded down.
    return (std::abs(percent) * (percent < 0 ? 255 - a : a) + (100 - std::abs(percent)) * b) / 100;
  });
}

}  // namespace vlt
