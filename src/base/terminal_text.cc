#include "base/terminal_text.h"

#include <bit>
#include <cstdint>

#include "base/encoding.h"

namespace vlt {

size_t WholeUtf8(std::string_view text) {
  constexpr size_t kLongest = 4;
  size_t end = text.size();
  while (end > 0 && text.size() - end < kLongest && (text[end - 1] & 0xC0) == 0x80) --end;
  // The number of leading ones in the first byte is the length of the character.
  const size_t has = text.size() - end + 1;
  const size_t needs =
      end > 0 ? static_cast<size_t>(std::countl_one(static_cast<uint8_t>(text[end - 1]))) : 0;
  return needs > has && needs <= kLongest ? end - 1 : text.size();
}

std::string WithoutControls(std::string_view text, std::string_view instead) {
  std::string out;
  while (!text.empty()) {
    const std::string_view rest = text;
    const int32_t character = NextUtf8(text);
    const std::string_view bytes = rest.substr(0, rest.size() - text.size());
    // Some terminals interpret an invalid UTF-8 byte as the character with that number.
    const int32_t number = character < 0 ? static_cast<uint8_t>(bytes[0]) : character;
    const bool isControl = number < ' ' || (number >= 0x7F && number < 0xA0);
    const bool isOfLine =
        number == '\n' || number == '\t' || (number == '\r' && text.starts_with('\n'));
    out += isControl && !isOfLine ? instead : bytes;
  }
  return out;
}

}  // namespace vlt
