// Checksums and parity bits.
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <string>
#include <string_view>

namespace vlt {

inline constexpr std::array<uint16_t, 256> kCrc16Table = [] {
  std::array<uint16_t, 256> table{};
  for (unsigned i = 0; i < 256; ++i) {
    unsigned crc = i;
    for (int bit = 0; bit < 8; ++bit) crc = crc & 1 ? crc >> 1 ^ 0xA001 : crc >> 1;
    table[i] = static_cast<uint16_t>(crc);
  }
  return table;
}();

// CRC-16 with the reflected polynomial 0xA001 and no final XOR.
inline uint16_t Crc16Update(std::string_view bytes, uint16_t crc = 0) {
  for (char c : bytes)
    crc =
        static_cast<uint16_t>(kCrc16Table[(crc ^ static_cast<unsigned char>(c)) & 0xFF] ^ crc >> 8);
  return crc;
}

// A 16-bit hash. Before each byte, it rotates left by one bit, or by two if the first of them is 0.
inline uint16_t HashUpdate(std::string_view bytes, uint16_t hash = 0) {
  for (char c : bytes) {
    hash = std::rotl(hash, 1);
    if (!(hash & 1)) hash = std::rotl(hash, 1);
    hash ^= static_cast<unsigned char>(c);
  }
  return hash;
}

inline char XorOfBytes(std::string_view bytes) {
  char result = 0;
  for (char c : bytes) result ^= c;
  return result;
}

// Sets or clears the top bit of each byte to give it even or odd parity.
inline std::string WithParity(std::string_view bytes, bool odd) {
  std::string result(bytes);
  for (char& c : result) {
    unsigned low = static_cast<unsigned char>(c) & 0x7F;
    bool hasOddCount = std::popcount(low) & 1;
    c = static_cast<char>(low | (hasOddCount != odd ? 0x80 : 0));
  }
  return result;
}

}  // namespace vlt
