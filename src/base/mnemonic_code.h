// A mnemonic is two letters; upper and lower case differ. Its code has the first letter in the high byte.
#pragma once

#include <cstdint>
#include <string>

namespace vlt {

inline constexpr char kEscape = 27;  // stands before a mnemonic in text

constexpr uint16_t MnemonicCode(char first, char second) {
  return static_cast<uint16_t>(static_cast<uint8_t>(first) << 8 | static_cast<uint8_t>(second));
}

constexpr uint16_t MnemonicCode(const char (&letters)[3]) {
  return MnemonicCode(letters[0], letters[1]);
}

// A mnemonic as the MNEMONIC statement defines it for a channel: the string that it sends, and the
// columns and lines of the page from then on (0: unchanged).
struct MnemonicDefinition {
  std::string text;
  int columns = 0;
  int lines = 0;
};

}  // namespace vlt
