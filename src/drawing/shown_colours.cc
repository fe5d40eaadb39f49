/*
 * Turns palette numbers and drawing colours into the RGB values that a window shows. Of() looks up
 * both colours of a cell; where the ground is the white entry, it takes the window's own ground
 * and lets Readable() choose the text. Readable() and Line() fall back on WithContrast() where a
 * colour may be too close to that ground. The constructor settles once whether colours stay exact.
 */
#include "drawing/shown_colours.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "drawing/palette.h"
#include "drawing/pictures.h"

namespace vlt {
namespace {

constexpr int kBlackEntry = 0, kWhiteEntry = 7;

// Returns how bright the eye sees the colour: 0 to 1.
double Luminance(Rgb colour) {
  // Undoes the sRGB curve for the 256 values of a component. The table is built at the first call,
  // so WithContrast() can try many colours without std::pow.
  static const std::array<double, 256> kLight = [] {
    std::array<double, 256> light{};
    for (size_t i = 0; i < light.size(); ++i) {
      const double part = static_cast<double>(i) / 255;
      light[i] = part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
    }
    return light;
  }();
  return 0.2126 * kLight[colour.red] + 0.7152 * kLight[colour.green] + 0.0722 * kLight[colour.blue];
}

}  // namespace

double Contrast(Rgb a, Rgb b) {
  const auto [dark, light] = std::minmax({Luminance(a), Luminance(b)});
  // The 0.05 keeps the divisor above zero: white on black gives 1.05 / 0.05 = 21.
  return (light + 0.05) / (dark + 0.05);
}

Rgb WithContrast(Rgb colour, Rgb ground, double least) {
  if (Contrast(colour, ground) >= least) return colour;
  // The ground alone decides the direction. On a grey of 128, black reaches about 5.3 and white
  // 3.9, so the colour gets darker.
  const bool getsLighter = Contrast(kWhite, ground) > Contrast(kBlack, ground);
  const auto changed = [&](int percent) {
    const auto part = [&](uint8_t from) {
      const int to = getsLighter ? 255 : 0;
      return static_cast<uint8_t>(from + (to - from) * percent / 100);
    };
    return Rgb{part(colour.red), part(colour.green), part(colour.blue)};
  };
  // Finds the smallest change that suffices. At 100 percent the colour is plain black or white,
  // which ends the search even if `least` is out of reach.
  int percent = 0;
  while (percent < 100 && Contrast(changed(percent), ground) < least) ++percent;
  return changed(percent);
}

ColourPair Paled(ColourPair own, Rgb around) {
  constexpr int kHalf = 50;
  const Rgb ground = Blend(own.ground, around, kHalf);
  return {WithContrast(Blend(own.text, ground, kHalf), ground, kDimTextContrast), ground};
}

ShownColours::ShownColours(const Palette& palette, ColourPair own)
    : palette_(palette),
      own_(own),
      isExact_(palette.IsSet(kBlackEntry) || palette.IsSet(kWhiteEntry)) {
  if (isExact_) own_ = {palette.At(kBlackEntry), palette.At(kWhiteEntry)};
}

Rgb ShownColours::Readable(int number, bool isDim) const {
  if (isExact_) return palette_.At(number);
  // Programs chose black and white for a white or a black background. Either way they mean the
  // usual text.
  if (number == kBlackEntry || number == kWhiteEntry) return own_.text;
  // A program that gives a number another colour has checked that colour on white.
  const bool isProgrammed = number < Palette::kFixed && palette_.IsSet(number);
  if (isProgrammed && own_.ground == kWhite) return palette_.At(number);
  return WithContrast(palette_.At(number), own_.ground, isDim ? kDimTextContrast : kTextContrast);
}

// Reverse text exchanges the colours that it would have without it.
ColourPair ShownColours::Of(Attributes look) const {
  // The test for a white ground must see the colours before the exchange. Reversed black on white
  // thus becomes the window's ground on its text colour.
  const Attributes upright = look.With(kReverse, false);
  const int text = ShownForeground(upright), ground = ShownBackground(upright);
  ColourPair pair{palette_.At(text), palette_.At(ground)};
  if (ground == kWhiteEntry) pair = {Readable(text, look.Has(kDim)), own_.ground};
  if (look.Has(kReverse)) std::swap(pair.text, pair.ground);
  return pair;
}

Rgb ShownColours::Text(Attributes look) const {
  return Readable(ShownForeground(look), look.Has(kDim));
}

Rgb ShownColours::Line(Rgb colour) const {
  if (isExact_) return colour;
  if (colour == kBlack) return own_.text;
  return own_.ground == kWhite ? colour : WithContrast(colour, own_.ground, kLineContrast);
}

}  // namespace vlt
