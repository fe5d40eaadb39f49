/*
 * Computes MD2 and the HMAC built on it. Md2() pads the text, appends a checksum block, then folds
 * block after block into a 48-byte state whose first 16 bytes end as the hash. KeyedMd2() runs
 * Md2() twice, and once more for a long key.
 */
#include "base/md2.h"

#include <array>
#include <cstdint>

namespace vlt {
namespace {

constexpr size_t kBlock = 16;
constexpr int kRounds = 18;

// A permutation of 0 to 255, derived from the digits of pi.
constexpr uint8_t kMixed[] = {
    41,  46,  67,  201, 162, 216, 124, 1,   61,  54,  84,  161, 236, 240, 6,   19,  98,  167, 5,
    243, 192, 199, 115, 140, 152, 147, 43,  217, 188, 76,  130, 202, 30,  155, 87,  60,  253, 212,
    224, 22,  103, 66,  111, 24,  138, 23,  229, 18,  190, 78,  196, 214, 218, 158, 222, 73,  160,
    251, 245, 142, 187, 47,  238, 122, 169, 104, 121, 145, 21,  178, 7,   63,  148, 194, 16,  137,
    11,  34,  95,  33,  128, 127, 93,  154, 90,  144, 50,  39,  53,  62,  204, 231, 191, 247, 151,
    3,   255, 25,  48,  179, 72,  165, 181, 209, 215, 94,  146, 42,  172, 86,  170, 198, 79,  184,
    56,  210, 150, 164, 125, 182, 118, 252, 107, 226, 156, 116, 4,   241, 69,  157, 112, 89,  100,
    113, 135, 32,  134, 91,  207, 101, 230, 45,  168, 2,   27,  96,  37,  173, 174, 176, 185, 246,
    28,  70,  97,  105, 52,  64,  126, 15,  85,  71,  163, 35,  221, 81,  175, 58,  195, 92,  249,
    206, 186, 197, 234, 38,  44,  83,  13,  110, 133, 40,  132, 9,   211, 223, 205, 244, 65,  129,
    77,  82,  106, 220, 55,  200, 108, 193, 171, 250, 36,  225, 123, 8,   12,  189, 177, 74,  120,
    136, 149, 139, 227, 99,  232, 109, 233, 203, 213, 254, 59,  0,   29,  57,  242, 239, 183, 14,
    102, 88,  208, 228, 166, 119, 114, 248, 235, 117, 75,  10,  49,  68,  80,  180, 143, 237, 31,
    26,  219, 153, 141, 51,  159, 17,  131, 20,
};

uint8_t ByteAt(std::string_view text, size_t at) {
  return static_cast<uint8_t>(text[at]);
}

}  // namespace

std::string Md2(std::string_view text) {
  std::string all(text);
  // Padding is never empty, and its value is its length: 5 bytes get 11 more of value 11, and 16
  // bytes get a further 16 of value 16.
  const size_t missing = kBlock - all.size() % kBlock;
  all.append(missing, static_cast<char>(missing));

  std::array<uint8_t, kBlock> sum{};
  uint8_t last = 0;
  // `last` runs on across blocks, so the checksum depends on their order. It is appended after the
  // loop, because it mustn't cover itself.
  for (size_t i = 0; i < all.size(); ++i) last = sum[i % kBlock] ^= kMixed[ByteAt(all, i) ^ last];
  all.append(sum.begin(), sum.end());

  std::array<uint8_t, 3 * kBlock> state{};
  for (size_t block = 0; block < all.size(); block += kBlock) {
    for (size_t i = 0; i < kBlock; ++i) {
      state[kBlock + i] = ByteAt(all, block + i);
      state[2 * kBlock + i] = state[kBlock + i] ^ state[i];
    }
    uint8_t mixed = 0;
    for (int round = 0; round < kRounds; ++round) {
      // Each byte is changed with the new value of the one before, so the order of this loop
      // matters. `mixed` carries over between rounds and wraps at 256.
      for (uint8_t& byte : state) mixed = byte ^= kMixed[mixed];
      mixed = static_cast<uint8_t>(mixed + round);
    }
  }
  return {state.begin(), state.begin() + kBlock};
}

std::string KeyedMd2(std::string_view key, std::string_view text) {
  // A key of more than 16 bytes is replaced by its hash, and resize() fills a shorter one with
  // zero bytes.
  std::string inner = key.size() > kBlock ? Md2(key) : std::string(key);
  inner.resize(kBlock);
  std::string outer = inner;
  for (char& c : inner) c = static_cast<char>(c ^ 0x36);
  for (char& c : outer) c = static_cast<char>(c ^ 0x5C);
  return Md2(outer + Md2(inner.append(text)));
}

}  // namespace vlt
