// The 14 fonts that every reader of PDF files has.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <string_view>

namespace vlt {

struct StandardFont {
  std::string_view name, family;
  bool bold, italic, isProportional;
  const std::array<uint16_t, 224>& widths;
};

std::span<const StandardFont> StandardFonts();
// By its family, by one of the names that programs know (Arial, Times New Roman), or by its own; else Courier.
const StandardFont& FindStandardFont(std::string_view name, bool bold, bool italic);
// In thousandths of the size. Control characters are as wide as blanks.
int FineWidth(std::string_view text, const StandardFont& font);

}  // namespace vlt
