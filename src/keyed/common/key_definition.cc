/*
 * Computes what a key's segments span, and translates definitions between memory and the packed
 * table. PackKeyTable and UnpackKeyTable mirror each other: kDescending travels in the length byte
 * and not with the other options, and a pad character is only written if there are such options.
 * Names are not in the table, so unpacked keys have none.
 */
#include "keyed/common/key_definition.h"

namespace vlt {
namespace {

constexpr unsigned char kEnd = 0xFF;
constexpr unsigned char kOptions = 0xFE;
constexpr unsigned char kWholeExternalKey = 0xFF;
constexpr unsigned char kDescendingBit = 0x80;

}  // namespace

uint32_t FileKey::Width() const {
  uint32_t width = 0;
  for (const KeySegment& segment : segments) width += segment.length;
  return width;
}

FileKey::Segments FileKey::SegmentsIn(uint32_t length) const {
  Segments in;
  for (const KeySegment& segment : segments) {
    // For segments of 5 and 10 bytes, length 5 gives width 5, length 6 gives 15, and 0 gives 0.
    if (in.width >= length) break;
    in = {in.width + segment.length, (segment.options & kReversed) != 0};
  }
  return in;
}

bool FileKey::Has(uint16_t options) const {
  for (const KeySegment& segment : segments)
    if (segment.options & options) return true;
  return false;
}

std::string PackKeyTable(const FileKeys& keys) {
  std::string table;
  auto add = [&table](unsigned a, unsigned b, unsigned c, unsigned d) {
    for (unsigned byte : {a, b, c, d}) table += static_cast<char>(byte);
  };
  for (size_t number = 0; number < keys.size(); ++number) {
    for (const KeySegment& s : keys[number].segments) {
      bool external = s.field == KeySegment::kExternalKey;
      unsigned descending = s.options & kDescending ? kDescendingBit : 0;
      unsigned options = s.options & ~kDescending;
      // Offset 0x123 in key 2 gives 0x12 in byte 0 and 0x23 in byte 2. A length has to fit into 7
      // bits, as bit 7 means descending.
      add((number & 0xF) | (s.offset >> 4 & 0xF0), external ? kWholeExternalKey : s.field,
          s.offset & 0xFF, descending | s.length);
      if (options) add(kOptions, options & 0xFF, options >> 8, static_cast<unsigned char>(s.pad));
    }
  }
  table += static_cast<char>(kEnd);
  return table;
}

FileKeys UnpackKeyTable(std::string_view table, bool keepsGaps) {
  FileKeys keys;
  unsigned last = 0;
  for (; table.size() >= 4; table.remove_prefix(4)) {
    auto byte = [&table](size_t i) { return static_cast<unsigned char>(table[i]); };
    if (byte(0) == kEnd) break;
    if (byte(0) == kOptions) {
      if (keys.empty()) continue;
      KeySegment& segment = keys.back().segments.back();
      // The |= keeps kDescending, which came from the length byte.
      segment.options |= static_cast<uint16_t>((byte(1) | byte(2) << 8) & ~kDescending);
      segment.pad = table[3];
      continue;
    }
    unsigned number = byte(0) & 0xF;
    if (keys.empty() || number != last) {
      const unsigned expected = keys.empty() ? 0 : last + 1;
      // With keepsGaps, number 5 after 2 adds two empty keys and then its own. The difference
      // wraps at 16: 1 after 14 also adds two, for keys 15 and 16.
      keys.resize(keys.size() + 1 + (keepsGaps ? (number - expected) & 0xF : 0));
    }
    last = number;
    KeySegment segment;
    segment.field = byte(1) == kWholeExternalKey ? KeySegment::kExternalKey : byte(1);
    segment.offset = static_cast<uint16_t>((byte(0) & 0xF0) << 4 | byte(2));
    segment.length = byte(3) & 0x7F;
    if (byte(3) & kDescendingBit) segment.options = kDescending;
    keys.back().segments.push_back(segment);
  }
  return keys;
}

}  // namespace vlt
