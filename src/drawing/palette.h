// The colours that cells refer to by number, and the names by which programs choose them.
#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "drawing/colour.h"

namespace vlt {

class Palette {
 public:
  static constexpr int kFixed = 16;
  static constexpr int kMost = 255;

  Palette();

  int size() const { return size_; }
  Rgb At(int index) const;  // red if there is no such entry
  void Set(int index, Rgb colour);
  // False for one of the first 16 colours while it has its default.
  bool IsSet(int index) const { return set_[static_cast<size_t>(index)]; }
  // Returns the number of an entry with this colour, adding one if necessary, or the nearest colour
  // if the palette is full. Never returns one of the first 16, which cells may show in another
  // shade.
  int Add(Rgb colour);

  // Parses "RED", "DARK RED", "LIGHT GRAY", "RGB:12,255,0" or "COLOUR 3", ignoring case. Returns
  // nullopt for "DEFAULT", an empty string or an unknown colour. A name alone means the light
  // shade, or the dark one if `darkByDefault`.
  std::optional<Rgb> Parse(std::string_view text, bool darkByDefault = false) const;

  // Returns the window setting "COLOURn", by which programs read single entries: the colour's name,
  // "N/A" if the entry isn't set, "ERR" beyond the last one.
  std::string Setting(int index) const;

 private:
  std::array<Rgb, kMost> colours_;
  std::bitset<kMost> set_;
  int size_ = kFixed;
};

// True for an empty string and "DEFAULT", which stand for the colour that is usual at that place.
bool IsDefaultColour(std::string_view text);

// Returns "DARK RED", "GRAY", "RGB:1,2,3", or "DEFAULT" for nullopt.
std::string ColourText(std::optional<Rgb> colour);

}  // namespace vlt
