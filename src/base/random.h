// Random numbers of 15 bits. The same seed gives the same numbers on every machine.
#pragma once

#include <cstdint>

#include "base/number.h"

namespace vlt {

class Random {
 public:
  explicit Random(bool alternative = false) : alternative_(alternative) {}

  void Seed(uint32_t seed) { state_ = seed; }

  // Only the digits count, not the value: 1.5 and 15 give the same seed, 1.50 another one.
  void Seed(Number x) {
    auto m = static_cast<uint64_t>(x.mantissa);
    Seed(static_cast<uint32_t>((m ^ m >> 16 ^ m >> 32) & 0xFFFF));
  }

  // 0 to 32767.
  int Next() {
    state_ = alternative_ ? state_ * 22695477 + 1 : state_ * 214013 + 2531011;
    return static_cast<int>(state_ >> 16 & 0x7FFF);
  }

 private:
  bool alternative_;
  uint32_t state_ = 1;
};

}  // namespace vlt
