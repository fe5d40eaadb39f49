// How much memory a program is charged for what it holds. Programs see the sums in FREE_MEMORY, and in the
// place where the limit ends them; what the values really take is another matter.
#pragma once

#include <cstdint>

namespace vlt {

// A block for so many bytes: always more than asked for, in steps of 64.
constexpr int64_t BlockSize(int64_t bytes) {
  return (bytes | 63) + 1;
}

// The room that a text is given, so that it can grow: four times as much from step to step, whole megabytes
// beyond the first.
constexpr int64_t TextCapacity(int64_t length) {
  constexpr int64_t kMegabyte = 1 << 20, kReserve = 8;
  if (length > kMegabyte) return (length / kMegabyte + 2) * kMegabyte;
  int64_t capacity = 16;
  while (capacity < length + kReserve) capacity *= 4;
  return capacity;
}

}  // namespace vlt
