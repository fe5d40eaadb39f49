// The 14 fonts that every reader of PDF files has, and the form in which others are known.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

namespace vlt {

// Of the characters 32 to 255, in thousandths of the font's size.
using LetterWidths = std::array<uint16_t, 224>;

struct PdfFont {
  std::string_view name, family;
  bool bold, italic, isProportional;
  const LetterWidths& widths;

  // The two fonts of signs have an order of their own.
  bool HasOwnOrder() const { return family == "Symbol" || family == "ZapfDingbats"; }
};

std::span<const PdfFont> StandardFonts();
// By its family or by its own name; nullptr when it is none of them.
const PdfFont* FindStandardFont(std::string_view name, bool bold, bool italic);
// The family that comes closest to one that programs know, such as Arial; empty for any other.
std::string_view StandardFaceFor(std::string_view name);
// In thousandths of the size. Control characters are as wide as blanks.
int FineWidth(std::string_view text, const PdfFont& font);

}  // namespace vlt
