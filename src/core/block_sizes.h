// How much memory a program is charged for its data. FREE_MEMORY reports the sum, and the memory
// limit applies to it. The memory that is really allocated differs.
#pragma once

#include <cstdint>

namespace vlt {

// Returns the size of a block for `bytes`: always larger, in steps of 64.
constexpr int64_t BlockSize(int64_t bytes) {
  return (bytes | 63) + 1;
}

// Returns the memory charged for a string of this length, with room to grow: 16 bytes, and four
// times as much at each step; beyond 1 MB, whole megabytes.
constexpr int64_t TextCapacity(int64_t length) {
  constexpr int64_t kMegabyte = 1 << 20, kReserve = 8;
  if (length > kMegabyte) return (length / kMegabyte + 2) * kMegabyte;
  int64_t capacity = 16;
  while (capacity < length + kReserve) capacity *= 4;
  return capacity;
}

}  // namespace vlt
