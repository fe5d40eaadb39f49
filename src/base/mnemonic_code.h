// A mnemonic is two letters, case and all. As a number the first one is the high byte.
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

// What MNEMONIC has set for a channel: the text that a mnemonic sends, and the columns and lines that
// the page has afterwards (0: as before).
struct MnemonicDefinition {
  std::string text;
  int columns = 0;
  int lines = 0;
};

}  // namespace vlt
