/*
 * Maps the colour numbers of cells to RGB values and translates between colours and the names that
 * programs use. ShownForeground and ShownBackground turn a cell's attributes into the number to
 * look up with At. The first 16 entries exist from the start; Set and Add extend the palette by
 * raising `size_`, while `set_` remembers which entries were assigned. Parse reads names through
 * the palette's current entries, but ColourText compares with the fixed defaults.
 */
#include "drawing/palette.h"

#include <algorithm>
#include <charconv>

#include "base/characters.h"
#include "base/error.h"
#include "base/text.h"
#include "drawing/attributes.h"

namespace vlt {
namespace {

constexpr std::array<Rgb, Palette::kFixed> kFixedColours = {{
    {0, 0, 0},
    {255, 0, 0},
    {0, 255, 0},
    {255, 255, 0},
    {0, 0, 255},
    {255, 0, 255},
    {0, 255, 255},
    {255, 255, 255},  // black and the light colours
    {128, 128, 128},
    {128, 0, 0},
    {0, 128, 0},
    {128, 128, 0},
    {0, 0, 128},
    {128, 0, 128},
    {0, 128, 128},
    {192, 192, 192},  // grey and the dark ones
}};

constexpr std::string_view kNames[] = {"BLACK",   "RED",  "GREEN", "YELLOW", "BLUE",
                                       "MAGENTA", "CYAN", "WHITE", "GRAY"};
// Positions in kFixedColours. 8 is also the place of GRAY in kNames, so ColourText's loop over the
// names before it ends there.
constexpr int kGray = 8, kLightGray = 15;

// The counterpart of each of the first 16 colours: a dark one for a light one, and the reverse.
constexpr int kDark[] = {0, 9, 10, 11, 12, 13, 14, 7, 8, 1, 2, 3, 4, 5, 6, 15};

// Backgrounds take the counterpart: 1 shows entry 9, by default dark red, and 9 shows entry 1.
// Numbers from 16 on have no place in kDark and stay as they are.
int ShownBehind(int colour) {
  return colour < Palette::kFixed ? kDark[colour] : colour;
}

// Dim adds 8, which leads from a light colour to its dark one. Blinking adds 16, which keeps the
// colour. Only dim, blinking text in one of the colours 8 to 15 goes beyond 31 and takes the
// counterpart.
int ShownInFront(int colour, Attributes attributes) {
  if (colour >= Palette::kFixed) return colour;
  if (attributes.Has(kDim)) colour += 8;
  if (attributes.Has(kBlink)) colour += 16;
  // Dim alone turns 9 into 17, which wraps to 1. Dim and blinking together make it 33, and
  // kDark[1] leads back to 9. The largest sum, 15 + 24 = 39, reads kDark[7].
  return colour < 2 * Palette::kFixed ? colour % Palette::kFixed
                                      : kDark[colour - 2 * Palette::kFixed];
}

bool TakePrefix(std::string_view& text, std::string_view prefix) {
  if (!text.starts_with(prefix)) return false;
  text.remove_prefix(prefix.size());
  return true;
}

// Returns the next run of digits, at most `most`: users may have typed any number.
int TakeNumber(std::string_view& text, int most) {
  while (!text.empty() && !IsDigit(text.front())) text.remove_prefix(1);
  int value = 0;
  while (!text.empty() && IsDigit(text.front())) {
    // Capping after each digit keeps `value` from overflowing, however long the number is: with a
    // limit of 255, "999" goes through 9 and 99 to 255. Without digits the result is 0.
    value = std::min(most, value * 10 + (text.front() - '0'));
    text.remove_prefix(1);
  }
  return value;
}

}  // namespace

int ShownForeground(Attributes attributes) {
  return attributes.Has(kReverse) ? ShownBehind(attributes.background())
                                  : ShownInFront(attributes.foreground(), attributes);
}

int ShownBackground(Attributes attributes) {
  return attributes.Has(kReverse) ? ShownInFront(attributes.foreground(), attributes)
                                  : ShownBehind(attributes.background());
}

Palette::Palette() {
  // The defaults aren't marked in `set_`, so IsSet stays false for them until Set is called.
  std::copy(kFixedColours.begin(), kFixedColours.end(), colours_.begin());
}

Rgb Palette::At(int index) const {
  return colours_[static_cast<size_t>(index >= 0 && index < size_ ? index : 1)];
}

void Palette::Set(int index, Rgb colour) {
  if (index < 0 || index >= kMost) Fail(Error::Range);
  colours_[static_cast<size_t>(index)] = colour;
  set_.set(static_cast<size_t>(index));
  // An index beyond the end also brings the entries before it into range. They stay unmarked, so
  // Setting reports them as "N/A".
  size_ = std::max(size_, index + 1);
}

int Palette::Add(Rgb colour) {
  auto find = [&](int mask) {
    auto differs = [mask](uint8_t a, uint8_t b) { return ((a ^ b) & mask) != 0; };
    for (int i = kFixed; i < size_; ++i) {
      Rgb c = At(i);
      if (!differs(c.red, colour.red) && !differs(c.green, colour.green) &&
          !differs(c.blue, colour.blue))
        return i;
    }
    return -1;
  };
  int exact = find(0xFF);
  if (exact >= 0) return exact;
  if (size_ < kMost) {
    Set(size_, colour);
    return size_ - 1;
  }
  int near = -1;
  // Each round ignores one more low bit of the three parts: 200 and 203 differ in the lowest two
  // bits and match at 0xFC. Mask 0 matches any entry, which ends the loop, since a full palette
  // has entries from 16 on.
  for (int mask = 0xFE; near < 0; mask = mask << 1 & 0xFF) near = find(mask);
  return near;
}

std::optional<Rgb> Palette::Parse(std::string_view text, bool darkByDefault) const {
  if (text.size() > 8192) Fail(Error::Length);
  if (IsDefaultColour(text)) return std::nullopt;
  std::string upper = MapBytes(text, kUpperCase);
  std::string_view rest = TrimLeft(TrimRight(upper));
  if (TakePrefix(rest, "COLOUR") || TakePrefix(rest, "COLOR")) {
    // The cap is no valid index, because `size_` is at most kMost. Larger numbers therefore end as
    // nullopt too.
    int index = TakeNumber(rest, kMost);
    return index < size_ ? std::optional(At(index)) : std::nullopt;
  }
  bool light = TakePrefix(rest, "LIGHT ");
  bool dark = !light && TakePrefix(rest, "DARK ");
  rest = TrimLeft(rest);
  if (TakePrefix(rest, "RGB:")) {
    int red = TakeNumber(rest, 255), green = TakeNumber(rest, 255), blue = TakeNumber(rest, 255);
    return Rgb{static_cast<uint8_t>(red), static_cast<uint8_t>(green), static_cast<uint8_t>(blue)};
  }
  auto name = std::find(std::begin(kNames), std::end(kNames), rest);
  if (name == std::end(kNames)) return std::nullopt;
  int index = static_cast<int>(name - kNames);
  // kDark maps 8 to itself, so GRAY needs its own rule: entry 8 after DARK, otherwise 15, whatever
  // `darkByDefault` says.
  if (index == kGray) return At(dark ? kGray : kLightGray);
  return At(dark || (darkByDefault && !light) ? kDark[index] : index);
}

std::string Palette::Setting(int index) const {
  if (index < 0 || index >= kMost) return "ERR";
  if (index >= size_ || (index >= kFixed && !IsSet(index))) return "N/A";
  return ColourText(At(index));
}

bool IsDefaultColour(std::string_view text) {
  text = TrimLeft(TrimRight(text));
  return text.empty() || EqualIgnoringCase(text, "DEFAULT");
}

std::string ColourText(std::optional<Rgb> colour) {
  if (!colour) return "DEFAULT";
  for (int i = 0; i < kGray; ++i) {
    std::string name(kNames[i]);
    // The shade is written out, so Parse reads the same one with either value of `darkByDefault`.
    // Black and white have just one.
    if (*colour == kFixedColours[static_cast<size_t>(i)])
      return i == 0 || i == 7 ? name : "LIGHT " + name;
    if (*colour == kFixedColours[static_cast<size_t>(kDark[i])]) return "DARK " + name;
  }
  if (*colour == kFixedColours[kGray]) return "DARK GRAY";
  if (*colour == kFixedColours[kLightGray]) return "GRAY";
  return "RGB:" + std::to_string(colour->red) + "," + std::to_string(colour->green) + "," +
         std::to_string(colour->blue);
}

}  // namespace vlt
