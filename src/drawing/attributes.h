// The look of a character cell. Programs read and set it as one 32-bit word: switches in the low
// byte, the foreground colour in the second, the colour behind in the third. Colours are numbers of
// the palette.
#pragma once

#include <cstdint>

namespace vlt {

enum AttributeSwitch : uint32_t {
  kDim = 1,  // in a cell it also protects the text from 'CF'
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

// The palette numbers that a cell is shown in: reverse exchanges the two colours, dim text takes
// the dark counterpart, and the colour behind is always one of the dark ones.
int ShownForeground(Attributes attributes);
int ShownBackground(Attributes attributes);

struct Cell {
  Attributes attributes;
  char character = ' ';
  bool continues = false;  // written together with the cell before it

  // Whether both look the same.
  friend constexpr bool operator==(const Cell& a, const Cell& b) {
    return a.attributes == b.attributes && a.character == b.character;
  }
};

}  // namespace vlt
