// Header of an indexed file. Numbers are big-endian.
//
//   0-7      "[Vltind]"
//   8-9      record size, 1 to 32767
//   10-13    records that the file was made for; 0: it grows
//   14-17    records in use: the highest index ever written, plus 1
//   18       flags: 0x08 a field separator stands in byte 19, 0x10 there is none, 0x80 the file takes
//            part in the journal
//   19       the field separator
//   20-511   zeros
//   512      the records one after the other, filled with zeros
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vlt {

struct IndexedHeader {
  static constexpr size_t kSize = 512;
  static constexpr size_t kUsed = 256;  // the part that is read and rewritten
  enum Flag : uint8_t { kHasSeparator = 0x08, kNoSeparator = 0x10, kJournal = 0x80 };

  uint16_t recordSize = 0;
  uint32_t capacity = 0;
  uint32_t inUse = 0;
  uint8_t flags = 0;
  char separator = 0;

  static IndexedHeader Unpack(std::string_view bytes);
  std::string Pack(std::string_view magic) const;  // kUsed bytes
};

}  // namespace vlt
