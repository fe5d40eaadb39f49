#include "builtins/program/program_protection.h"

#include <utility>

namespace vlt {
namespace {

constexpr std::array<uint32_t, 7> kMultipliers = {2654435761u, 1640531527u, 3266489917u, 668265263u,
                                                  374761393u,  2246822519u, 1181783497u};
constexpr std::array<uint32_t, 11> kModuli = {251, 241, 239, 233, 229, 227,
                                              223, 211, 199, 197, 193};

// Initial value of each substitution table: the bytes 0 to 255 in a shuffled order.
constexpr std::array<uint8_t, 256> kBaseTable = [] {
  std::array<uint8_t, 256> table{};
  for (int i = 0; i < 256; ++i) table[i] = static_cast<uint8_t>(i);
  uint32_t state = 40961;
  for (int i = 255; i > 0; --i) {
    state = state * 1664525 + 1013904223;
    std::swap(table[i], table[(state >> 16) % (i + 1)]);
  }
  return table;
}();

uint8_t At(std::string_view bytes, size_t index) {
  return static_cast<uint8_t>(bytes[index]);
}

}  // namespace

std::string PasswordDigest(std::string_view password) {
  uint32_t sums[2] = {0, 0};
  uint8_t all = 0;
  for (size_t i = 0; i < password.size(); ++i) {
    bool isLastOdd = i + 1 == password.size() && i % 2 == 0;
    if (!isLastOdd) sums[i % 2] += At(password, i);
    all ^= At(password, i);
  }
  uint8_t last = password.size() % 2 ? At(password, password.size() - 1) : 0;
  size_t i = (sums[0] + sums[1] + last) % kMultipliers.size();
  size_t c = all % kModuli.size();
  std::string digest(kDigestSize, '\0');
  for (size_t round = 0; round < 40; ++round) {
    uint32_t product = kMultipliers[i] * At(password, round % password.size());
    digest[round % kDigestSize] ^= static_cast<char>(product % kModuli[c]);
    i = (i + 1) % kMultipliers.size();
    c = (c + 1) % kModuli.size();
  }
  return digest;
}

std::string MaskDigest(std::string_view d, std::string_view t, std::string_view r) {
  std::string m(kDigestSize, '\0');
  char a = d[0] ^ r[1];
  m[0] = a ^ t[2];
  m[1] = t[3] ^ r[0] ^ d[1];
  m[2] = a ^ d[2];
  m[3] = d[3] ^ m[1];
  m[4] = d[4] ^ t[1];
  m[5] = d[3] ^ m[1] ^ d[5] ^ r[0];
  m[6] = m[5] ^ d[6];
  m[7] = a ^ t[2] ^ d[7] ^ r[0];
  return m;
}

std::string UnmaskDigest(std::string_view m, std::string_view t, std::string_view r) {
  std::string d(kDigestSize, '\0');
  char a = m[0] ^ t[2];
  d[0] = a ^ r[1];
  d[1] = m[1] ^ t[3] ^ r[0];
  d[2] = a ^ m[2];
  d[3] = m[3] ^ m[1];
  d[4] = m[4] ^ t[1];
  d[5] = m[5] ^ d[3] ^ m[1] ^ r[0];
  d[6] = m[6] ^ m[5];
  d[7] = m[7] ^ a ^ t[2] ^ r[0];
  return d;
}

Scrambler::Scrambler(std::string_view header, std::string_view digest) : forward_(kBaseTable) {
  const uint8_t high = At(header, 90), low = At(header, 91);
  std::array<uint8_t, 8> key = {
      low, high, At(header, 70), At(header, 71), At(header, 72), At(header, 73), high, low};
  key[0] ^= At(digest, 0);
  key[1] += At(digest, 1);
  key[2] -= At(digest, 2);
  key[3] ^= At(digest, 7);
  key[4] += At(digest, 6);
  key[5] -= At(digest, 5);
  key[6] ^= At(digest, 4);
  key[7] += At(digest, 3);
  position_ = (key[1] + key[2] + key[3]) % 8;

  switch (At(header, 112)) {
    case 1:
      if (key[0] & 1) mix_ = key[1] ^ key[4];
      Prepare(key[3], 37);
      break;
    case 2:
      if (key[1] & 2) steps_ = key;
      for (uint8_t& byte : forward_) byte ^= 0x5A;
      Prepare(key[3], 101);
      break;
    case 3:
      if (key[0] & 4) mix_ = key[2] ^ key[5];
      if (key[1] & 8) steps_ = key;
      for (uint8_t& byte : forward_) byte ^= 0xA6;
      Prepare(key[3], 149);
      break;
    default:
      break;
  }
  for (int i = 0; i < 256; ++i) backward_[forward_[i]] = static_cast<uint8_t>(i);
}

void Scrambler::Prepare(uint8_t at, uint8_t step) {
  for (int i = 0; i < 256; ++i) {
    at = static_cast<uint8_t>(at + forward_[i] + step);
    std::swap(forward_[i], forward_[at]);
  }
}

void Scrambler::Scramble(std::string& bytes) {
  for (char& byte : bytes) {
    uint8_t s = forward_[static_cast<uint8_t>(byte)];
    row_[position_] ^= s;
    byte = static_cast<char>(row_[position_] ^ mix_);
    position_ = (s + steps_[s % 8]) % 8;
  }
}

void Scrambler::Unscramble(std::string& bytes) {
  for (char& byte : bytes) {
    uint8_t stored = static_cast<uint8_t>(byte) ^ mix_;
    uint8_t s = stored ^ row_[position_];
    row_[position_] = stored;
    byte = static_cast<char>(backward_[s]);
    position_ = (s + steps_[s % 8]) % 8;
  }
}

}  // namespace vlt
