// In which colours a window shows what programs have coloured. Its own ground is that of the desktop: what a program
// prints black on white gets the desktop's text and ground. Programs for terminals count on a black ground, so colours
// that could not be read on another one become darker or lighter. Where a program has chosen the ground too, all is as
// it says.
#pragma once

#include "drawing/attributes.h"
#include "drawing/colour.h"

namespace vlt {

class Palette;

struct ColourPair {
  Rgb text = kBlack, ground = kWhite;
  friend constexpr bool operator==(ColourPair, ColourPair) = default;
};

// From 1 to 21. So much people need to read a text with ease, one that is meant to stand back, and to see a line.
constexpr double kTextContrast = 4.5, kDimTextContrast = 3, kLineContrast = 3;
double Contrast(Rgb a, Rgb b);
// That colour, as much darker or lighter as it takes.
Rgb WithContrast(Rgb colour, Rgb ground, double least = kTextContrast);

// Of a control that nobody can use: they stand back, half way to the ground around it, and can still be read.
ColourPair Paled(ColourPair own, Rgb around);

class ShownColours {
 public:
  // A palette with another black or white than usual is shown as it is.
  ShownColours(const Palette& palette, ColourPair own);

  ColourPair Of(Attributes look) const;  // of a cell, and of a text that fills its box
  // What is drawn on the window's own ground.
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
