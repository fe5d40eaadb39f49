// Reads and writes big-endian integers of fixed width, as files and messages contain them.
// Requires: the caller has checked that the bytes exist.
#pragma once

#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>

namespace vlt {

template <typename T>
inline T SwapToBig(T value) {
  static_assert(std::is_integral_v<T>);
  if constexpr (sizeof(T) == 8)
    return static_cast<T>(__builtin_bswap64(static_cast<uint64_t>(value)));
  if constexpr (sizeof(T) == 4)
    return static_cast<T>(__builtin_bswap32(static_cast<uint32_t>(value)));
  if constexpr (sizeof(T) == 2)
    return static_cast<T>(__builtin_bswap16(static_cast<uint16_t>(value)));
  return value;
}

// Callers always write the width, as in ReadBig<uint16_t>(at), so that no file format depends on
// the type that a variable happens to have.
template <typename T>
inline T ReadBig(const char* from) {
  T value;
  std::memcpy(&value, from, sizeof value);
  return SwapToBig(value);
}

template <typename T>
inline void WriteBig(char* to, std::type_identity_t<T> value) {
  value = SwapToBig(value);
  std::memcpy(to, &value, sizeof value);
}

template <typename T>
inline void AppendBig(std::string& out, std::type_identity_t<T> value) {
  char bytes[sizeof(T)];
  WriteBig<T>(bytes, value);
  out.append(bytes, sizeof bytes);
}

// Integers of any width from 1 to 8 bytes, for widths without a C++ type.
inline uint64_t ReadBigField(std::string_view bytes) {
  uint64_t value = 0;
  for (char c : bytes) value = value << 8 | static_cast<unsigned char>(c);
  return value;
}

inline int64_t ReadSignedBigField(std::string_view bytes) {
  int unused = 64 - 8 * static_cast<int>(bytes.size());
  return static_cast<int64_t>(ReadBigField(bytes) << unused) >> unused;
}

inline void WriteBigField(char* to, int width, uint64_t value) {
  for (; width > 0; value >>= 8) to[--width] = static_cast<char>(value);
}

}  // namespace vlt
