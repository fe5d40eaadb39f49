// Fonts as programs name them: "Arial,1.5,B", "Courier New,-12,IU,90".
//
//     face, size, letters, angle
//
// A size counts lines; a negative one gives the height of the letters in points. Letters, in any case:
//
//     B bold   I italic   U _ underlined   ! symbols   A D J O %n other sets of characters
//     & marks hot letters   R to the right   C centred   F framed   W wrapped   S filled   # N aligned
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "drawing/canvas.h"

namespace vlt {

// How a text stands at its place.
struct TextFlags {
  bool hotLetters = false;  // "&" is not shown but underlines the letter behind it
  bool right = false, centred = false;
  bool framed = false;
  bool wrapped = false;
  bool filled = false;   // in the colour behind the text
  bool aligned = false;  // a number, by its decimal point
  friend constexpr bool operator==(const TextFlags&, const TextFlags&) = default;
};

struct FontWish {
  std::string face;         // empty: the one in force; "*": the usual one
  std::optional<int> size;  // in hundredths
  bool bold = false, italic = false, underlined = false, symbols = false;
  TextFlags flags;
  int angle = 0;  // 0 to 359
};

// Letters that mean nothing are passed over, or refused with Error::Position.
enum class UnknownLetters { kIgnored, kRefused };
void ReadFontLetters(std::string_view letters, UnknownLetters unknown, FontWish& wish);
FontWish ReadFontText(std::string_view text, UnknownLetters unknown);

// The text of FONT= and of the functions that measure: it has a size, at least an empty one. Nothing when
// it names no font; Error::Range for a size above 320.
std::optional<FontWish> ParseFontText(std::string_view text);

// What fonts are measured by, and those that have no name.
struct FontPlace {
  int lineHeight = 16;
  double pointHeight = 1;   // of one point of a negative size
  bool wholePoints = true;  // hundredths of them do not count
  Font usual, system, menu;
};

Font MakeFont(const FontWish& wish, const FontPlace& place, const Font& inForce);

// The text that names such a font. Lines have that height.
std::string FontText(const Font& font, int lineHeight);

// From 0 to 359.
int TurnedOnce(int degrees);

}  // namespace vlt
