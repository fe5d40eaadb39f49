// The attributes of a character cell, which programs read and set as one 32-bit word: switches in
// the low byte, the foreground colour in the second byte, the background colour in the third.
// Colours are numbers of the palette.
#pragma once

#include <cstdint>

namespace vlt {

enum AttributeSwitch : uint32_t {
  kDim = 1,  // in a cell, also protects the character from 'CF'
  kReverse = 2,
  kBlink = 4,
  kUnderline = 8,
  kGraphics = 16,  // the byte names a line-drawing character
};

struct Attributes {
  static constexpr uint32_t kSwitches = 0xFF;
  static constexpr uint32_t kColours = 0xFFFF00;

  uint32_t word = 0x700;  // white on black

  constexpr bool Has(AttributeSwitch which) const { return (word & which) != 0; }
  constexpr int foreground() const { return static_cast<int>(word >> 8 & 0xFF); }
  constexpr int background() const { return static_cast<int>(word >> 16 & 0xFF); }

  constexpr Attributes With(AttributeSwitch which, bool on = true) const {
    return {on ? word | which : word & ~static_cast<uint32_t>(which)};
  }
  constexpr Attributes WithForeground(int colour) const {
    return {(word & ~0xFF00u) | static_cast<uint32_t>(colour & 0xFF) << 8};
  }
  constexpr Attributes WithBackground(int colour) const {
    return {(word & ~0xFF0000u) | static_cast<uint32_t>(colour & 0xFF) << 16};
  }
  constexpr Attributes ColoursOnly() const { return {word & kColours}; }
  friend constexpr bool operator==(Attributes, Attributes) = default;
};

// Return the palette numbers in which a cell is displayed. Reverse exchanges the two colours, dim
// text takes the dark counterpart of its colour, and a light background is shown dark.
int ShownForeground(Attributes attributes);
int ShownBackground(Attributes attributes);

struct Cell {
  Attributes attributes;
  char character = ' ';
  bool continues = false;  // written together with the cell before it

  // True if both look the same; `continues` doesn't count.
  friend constexpr bool operator==(const Cell& a, const Cell& b) {
    return a.attributes == b.attributes && a.character == b.character;
  }
};

}  // namespace vlt
