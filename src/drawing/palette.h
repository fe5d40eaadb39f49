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
  Rgb At(int index) const;  // red for a number that no entry has
  void Set(int index, Rgb colour);
  // False for one of the first 16 that still has its own colour.
  bool IsSet(int index) const { return set_[static_cast<size_t>(index)]; }
  // The number of an entry with this colour behind the first 16 (which cells may show in another
  // shade), made when there is none; the nearest when all are taken.
  int Add(Rgb colour);

  // Reads "RED", "DARK RED", "LIGHT GRAY", "RGB:12,255,0" or "COLOUR 3", in any case. Nothing for
  // "DEFAULT", an empty text or a colour that does not exist. A name alone means the light shade,
  // or the dark one when `darkByDefault`.
  std::optional<Rgb> Parse(std::string_view text, bool darkByDefault = false) const;

  // Programs read and set single entries by name, as the window setting "COLOURn": the entry's
  // colour text, "N/A" for one that is not set, "ERR" beyond the last.
  std::string Setting(int index) const;

 private:
  std::array<Rgb, kMost> colours_;
  std::bitset<kMost> set_;
  int size_ = kFixed;
};

// True for an empty text and "DEFAULT", which stand for whatever colour is usual at that place.
bool IsDefaultColour(std::string_view text);

// "DARK RED", "GRAY", "RGB:1,2,3"; "DEFAULT" for none.
std::string ColourText(std::optional<Rgb> colour);

}  // namespace vlt
