// The 14 standard fonts that every PDF reader has, and the form in which other fonts are described.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

namespace vlt {

// Widths of the characters 32 to 255, in thousandths of the font's size.
using LetterWidths = std::array<uint16_t, 224>;

struct PdfFont {
  std::string_view name, family;
  bool bold, italic, isProportional;
  const LetterWidths& widths;

  // The two fonts of symbols have encodings of their own.
  bool HasOwnOrder() const { return family == "Symbol" || family == "ZapfDingbats"; }
};

std::span<const PdfFont> StandardFonts();
// Finds a standard font by its family or its own name. Returns nullptr if there is none.
const PdfFont* FindStandardFont(std::string_view name, bool bold, bool italic);
// Returns the standard family that is closest to a common one, such as Arial; empty for any other.
std::string_view StandardFaceFor(std::string_view name);
// Returns the width in thousandths of the size. Control characters are as wide as blanks.
int FineWidth(std::string_view text, const PdfFont& font);

}  // namespace vlt
