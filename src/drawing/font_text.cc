/*
 * Translates between font texts, whose parts are face, size, letters and angle, and fonts ready
 * for drawing. A text first becomes a FontRequest, which leaves open a size that wasn't given;
 * MakeFont then settles the rest with the font in force and the measures of the place. Sizes in a
 * request are hundredths: positive ones of the line height, negative ones of a point. FontText
 * goes back from a Font to a text.
 */
#include "drawing/font_text.h"

#include <algorithm>
#include <cmath>

#include "base/characters.h"
#include "base/error.h"
#include "base/text.h"

namespace vlt {
namespace {

constexpr size_t kLongestText = 80, kLongestFace = 31;
constexpr int kLargestSize = 32000;

constexpr struct {
  char letter;
  bool FontRequest::*member;
} kFontLetters[] = {{'B', &FontRequest::bold},
                    {'I', &FontRequest::italic},
                    {'U', &FontRequest::underlined},
                    {'_', &FontRequest::underlined},
                    {'!', &FontRequest::symbols}};

constexpr struct {
  char letter;
  bool TextFlags::*member;
} kFlagLetters[] = {{'&', &TextFlags::hotLetters}, {'R', &TextFlags::right},
                    {'C', &TextFlags::centred},    {'F', &TextFlags::framed},
                    {'W', &TextFlags::wrapped},    {'S', &TextFlags::filled},
                    {'#', &TextFlags::aligned},    {'N', &TextFlags::aligned}};

// Accepted without effect: strings are always Windows-1252.
constexpr std::string_view kCharacterSets = "ADJO";

// Returns hundredths; further decimals are cut off.
int ReadSize(std::string_view text) {
  int64_t value = 0;
  int decimals = -1;  // none yet
  for (char c : text) {
    if (c == '.') decimals = std::max(decimals, 0);
    if (!IsDigit(c) || decimals == 2) continue;
    // "12" gives 12 here and 1200 after the loop below; "12.5" gives 125 and then 1250. The limit
    // of 21474836 leaves room in an int for two more multiplications by ten.
    value = std::min<int64_t>(value * 10 + (c - '0'), INT32_MAX / 100);
    if (decimals >= 0) ++decimals;
  }
  for (int i = std::max(decimals, 0); i < 2; ++i) value = std::min<int64_t>(value * 10, INT32_MAX);
  return static_cast<int>(text.find('-') == text.npos ? value : -value);
}

// The remainder is taken at every digit, so long numbers can't overflow: 450 goes through 4 and 45
// to 90.
int ReadAngle(std::string_view text) {
  int value = 0;
  for (char c : text)
    if (IsDigit(c)) value = (value * 10 + (c - '0')) % 360;
  return TurnedOnce(text.find('-') == text.npos ? value : -value);
}

}  // namespace

int TurnedOnce(int degrees) {
  // In C++ the remainder of a negative number isn't positive, hence the added turn: -90 gives 270,
  // and 360 gives 0.
  return (degrees % 360 + 360) % 360;
}

// Sets members and never clears any, so the letters of several calls add up. Case doesn't matter,
// and a % is skipped together with the digits after it.
void ReadFontLetters(std::string_view letters, UnknownLetters unknown, FontRequest& wish) {
  for (size_t i = 0; i < letters.size(); ++i) {
    const char letter = Capital(letters[i]);
    const auto isIt = [letter](const auto& row) { return row.letter == letter; };
    if (const auto font = std::ranges::find_if(kFontLetters, isIt);
        font != std::end(kFontLetters)) {
      wish.*font->member = true;
    } else if (const auto flag = std::ranges::find_if(kFlagLetters, isIt);
               flag != std::end(kFlagLetters)) {
      wish.flags.*flag->member = true;
    } else if (letter == '%') {
      while (i + 1 < letters.size() && IsDigit(letters[i + 1])) ++i;
    } else if (unknown == UnknownLetters::kRefused &&
               kCharacterSets.find(letter) == kCharacterSets.npos) {
      Fail(Error::Position);
    }
  }
}

FontRequest ReadFontText(std::string_view text, UnknownLetters unknown) {
  FontRequest wish;
  wish.face = TrimRight(TrimLeft(TakePart(text, ",")));
  const std::string_view size = TakePart(text, ",");
  // A part without digits leaves the size open, so that ReadFont can put in its own number.
  if (std::ranges::any_of(size, IsDigit)) wish.size = ReadSize(size);
  ReadFontLetters(TakePart(text, ","), unknown, wish);
  wish.angle = ReadAngle(TakePart(text, ","));
  return wish;
}

std::optional<FontRequest> ParseFontText(std::string_view text) {
  if (text.empty() || text.front() == '\'' || text.size() > kLongestText) return std::nullopt;
  if (text.front() == '*') return FontRequest{.face = std::string(text)};
  // A text without a comma is refused here too, because npos is greater than the limit. Names with
  // a star need no comma, as they were returned above.
  if (text.find(',') > kLongestFace) return std::nullopt;
  FontRequest wish = ReadFontText(text, UnknownLetters::kIgnored);
  // The limit is in hundredths, so a size of 320 passes and 321 throws.
  if (wish.size && std::abs(*wish.size) > kLargestSize) Fail(Error::Range);
  return wish;
}

Font MakeFont(const FontRequest& wish, const FontPlace& place, const Font& inForce) {
  if (EqualIgnoringCase(wish.face, "*SysFont")) return place.system;
  if (EqualIgnoringCase(wish.face, "*GuiFont")) return place.menu;
  Font font;
  font.face = wish.face.empty()          ? inForce.face
              : wish.face.front() == '*' ? place.usual.face
                                         : wish.face;
  // A size of 0 counts as none and gives one line height.
  const int size = wish.size.value_or(0) ? *wish.size : 100;
  font.ofLetters = size < 0;
  // With whole points the division is one of integers: -1250 gives 12 points, otherwise 12.5. A
  // size of 150 at a line height of 20 gives 30.
  font.height = size < 0 ? (place.wholePoints ? -size / 100 : -size / 100.0) * place.pointHeight
                         : size * place.lineHeight / 100.0;
  font.height = std::max(font.height, 1.0);
  font.bold = wish.bold;
  font.italic = wish.italic;
  font.underlined = wish.underlined;
  font.symbols = wish.symbols;
  font.angle = wish.angle;
  return font;
}

std::string FontText(const Font& font, int lineHeight) {
  const int hundredths = static_cast<int>(std::lround(font.height * 100 / lineHeight));
  std::string text = font.face + ',';
  if (font.ofLetters) {
    text += std::to_string(-std::lround(font.height));
  } else {
    text += std::to_string(hundredths / 100);
    if (hundredths % 100) text += '.' + ZeroPadded(hundredths % 100, 2);
  }
  std::string letters;
  if (font.italic) letters += 'I';
  if (font.bold) letters += 'B';
  if (font.underlined) letters += 'U';
  if (font.symbols) letters += '!';
  // An angle needs the empty part before it if there are no letters, as in Arial,1,,90.
  if (!letters.empty() || font.angle) text += ',' + letters;
  if (font.angle) text += ',' + std::to_string(font.angle);
  return text;
}

}  // namespace vlt
