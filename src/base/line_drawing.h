// Line-drawing characters. While 'GS' is on, a program prints them by letter, or by digit:
//
//     E ─ 0   F │ 1      A ┌ 2   B ┐ 3   C └ 4   D ┘ 5
//     G ┼ :              H ├ 6   I ┤ 7   J ┬ 8   K ┴ 9
//
// A cell of the screen stores the letter or digit. Code that draws the cell converts it here.
#pragma once

#include <string_view>

namespace vlt {

enum class LineGlyph : char {
  kTopLeft = 'A',
  kTopRight,
  kBottomLeft,
  kBottomRight,
  kHorizontal,
  kVertical,
  kCross,
  kLeftTee,  // its arm points right
  kRightTee,
  kTopTee,
  kBottomTee,
};

// Returns the letter for a digit, and any other byte unchanged.
constexpr char LineDrawingLetter(char byte) {
  constexpr std::string_view kLetters = "EFABCDHIJKG";  // for '0' to '9' and ':'
  return byte >= '0' && byte <= ':' ? kLetters[static_cast<size_t>(byte - '0')] : byte;
}

// Returns the Unicode character for a byte that is printed as graphics, or '*' if the byte has none.
constexpr char32_t LineDrawing(char byte) {
  constexpr std::u32string_view kGlyphs = U"┌┐└┘─│┼├┤┬┴";
  if (byte == ' ') return U' ';
  size_t index = static_cast<size_t>(static_cast<unsigned char>(LineDrawingLetter(byte))) - 'A';
  return index < kGlyphs.size() ? kGlyphs[index] : U'*';
}

}  // namespace vlt
