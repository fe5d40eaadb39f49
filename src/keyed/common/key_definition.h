// Definitions of a file's keys, and the packed table in which headers and new files have them:
//
//   4 bytes for each segment, the keys in order:
//     0  bits 0-3 the key's number, modulo 16; bits 4-7 offset bits 8-11
//     1  field: 0 the whole record, 1-254 the field of that number, 255 the external key
//     2  offset bits 0-7
//     3  bit 7 descending; bits 0-6 length
//   after a segment with options 4 more:
//     0  0xFE
//     1  options bits 0-7; 2 options bits 8-15
//     3  the pad character
//   0xFF ends the table
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vlt {

enum KeyOption : uint16_t {
  kUnique = 0x0001,
  kUpper = 0x0002,
  kLower = 0x0004,
  kPlainLetters = 0x0008,  // accents are removed
  kReversed = 0x0010,      // bytes reversed: little-endian numbers sort by their value
  kSequence = 0x0020,      // key 0 ends in a number that makes it unique
  kNoneIfPad = 0x0040,     // if it has only pad characters, the record isn't in this key
  kDescending = 0x0080,
  kEmptyIfPad = 0x0100,  // the same, but only if the key has no other segment
  kAutoBinary = 0x0200,  // the file fills in the next number
  kStopAtZero = 0x0400,  // a zero byte ends the string
  kAutoZeros = 0x0800,   // the next number in digits, padded with "0"
  kAutoBlanks = 0x1000,  // or with blanks
  kSigned = 0x2000,      // negative numbers sort before positive ones
  kAutoNumber = kAutoBinary | kAutoZeros | kAutoBlanks,
};

struct KeySegment {
  static constexpr uint16_t kExternalKey = 0xFFFF;

  uint16_t field = 0;
  uint16_t offset = 0;
  uint8_t length = 0;
  char pad = 0;
  uint16_t options = 0;

  bool operator==(const KeySegment&) const = default;
};

struct FileKey {
  std::string name;
  std::vector<KeySegment> segments;

  uint32_t Width() const;  // of all segments

  // The segments of which a key of that length contains something: their total width, and whether the last one is
  // reversed.
  struct Segments {
    uint32_t width = 0;
    bool endsReversed = false;
  };
  Segments SegmentsIn(uint32_t length) const;

  bool Has(uint16_t options) const;
  bool operator==(const FileKey&) const = default;
};

using FileKeys = std::vector<FileKey>;

constexpr uint32_t kWidestKey = 240;
constexpr size_t kKeyTableSize = 384;  // in a file; a new file may be given more

std::string PackKeyTable(const FileKeys& keys);  // including its end mark

// Numbers in the table are modulo 16: one that is lower than the one before belongs to the next sixteen keys. Of a
// truncated table, returns the keys that are there. keepsGaps: each key stands at its number, with empty keys for
// missing numbers; otherwise keys are adjacent.
FileKeys UnpackKeyTable(std::string_view table, bool keepsGaps = false);

}  // namespace vlt
