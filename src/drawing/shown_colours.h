// Maps the colours that programs choose to those that a window shows. Text that a program prints
// black on white gets the desktop's own text and background colours. Programs for terminals expect
// a black background, so colours that couldn't be read on another one become darker or lighter.
// Where a program has chosen the background too, its colours are shown unchanged.
#pragma once

#include "drawing/attributes.h"
#include "drawing/colour.h"

namespace vlt {

class Palette;

struct ColourPair {
  Rgb text = kBlack, ground = kWhite;
  friend constexpr bool operator==(ColourPair, ColourPair) = default;
};

// Contrast, from 1 to 21, that people need to read a text with ease, to read a dimmed text, and to
// see a line.
constexpr double kTextContrast = 4.5, kDimTextContrast = 3, kLineContrast = 3;
double Contrast(Rgb a, Rgb b);
// Returns the colour, made darker or lighter until it has that contrast.
Rgb WithContrast(Rgb colour, Rgb ground, double least = kTextContrast);

// Returns the colours of a disabled control: half faded into the background around it, but still
// readable.
ColourPair Paled(ColourPair own, Rgb around);

class ShownColours {
 public:
  // If a program has set black or white in the palette, all colours are shown as they are.
  ShownColours(const Palette& palette, ColourPair own);

  ColourPair Of(Attributes look) const;  // of a cell, or a text that fills its box
  // For drawings on the window's own background.
  Rgb Text(Attributes look) const;
  Rgb Line(Rgb colour) const;
  ColourPair own() const { return own_; }

 private:
  Rgb Readable(int number, bool isDim) const;

  const Palette& palette_;
  ColourPair own_;
  bool isExact_;
};

}  // namespace vlt
