// Fonts as programs name them: "Arial,1.5,B", "Courier New,-12,IU,90".
//
//     face, size, letters, angle
//
// The size is in lines; a negative one is the height of the letters in points. Letters, in upper or
// lower case:
//
//     B bold   I italic   U _ underlined   ! symbols   A D J O %n other sets of characters
//     & marks hot letters   R to the right   C centred   F framed   W wrapped   S filled   # N aligned
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "drawing/canvas.h"

namespace vlt {

// Alignment and decoration of a text.
struct TextFlags {
  bool hotLetters = false;  // "&" is not shown but underlines the next letter
  bool right = false, centred = false;
  bool framed = false;
  bool wrapped = false;
  bool filled = false;   // with the background colour
  bool aligned = false;  // a number, by its decimal point
  friend constexpr bool operator==(const TextFlags&, const TextFlags&) = default;
};

struct FontRequest {
  std::string face;         // empty: the current one; "*": the usual one
  std::optional<int> size;  // in hundredths
  bool bold = false, italic = false, underlined = false, symbols = false;
  TextFlags flags;
  int angle = 0;  // 0 to 359
};

// Letters without a meaning are ignored, or refused with Error::Position.
enum class UnknownLetters { kIgnored, kRefused };
void ReadFontLetters(std::string_view letters, UnknownLetters unknown, FontRequest& wish);
FontRequest ReadFontText(std::string_view text, UnknownLetters unknown);

// Parses the string of FONT= and of the functions that measure text. Returns nullopt if it names no
// font: a comma must follow the face, unless it begins with "*". Throws Error::Range for a size
// above 320.
std::optional<FontRequest> ParseFontText(std::string_view text);

// Measures that turn a FontRequest into a Font, and the fonts that programs choose without a name.
struct FontPlace {
  int lineHeight = 16;
  double pointHeight = 1;   // height of one point of a negative size
  bool wholePoints = true;  // ignores hundredths of points
  Font usual, system, menu;
};

Font MakeFont(const FontRequest& wish, const FontPlace& place, const Font& inForce);

// Returns the string that names this font, for lines of that height.
std::string FontText(const Font& font, int lineHeight);

// Returns the same angle between 0 and 359.
int TurnedOnce(int degrees);

}  // namespace vlt
