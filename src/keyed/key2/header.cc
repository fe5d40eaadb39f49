/*
 * Translates the fixed fields of block 0 and the key definitions between bytes and structures.
 * Pack and Unpack handle the whole front when a file is created or opened; the Key2Front methods
 * change single fields in the bytes of an open file and leave the others as they are. Key
 * definitions are packed as separate items, which the store keeps in a list that starts at
 * firstDefinition.
 */
#include "keyed/key2/header.h"

#include <algorithm>

#include "keyed/common/damage.h"
#include "keyed/common/key_builder.h"
#include "platform/native_mark.h"

namespace vlt {
namespace {

const std::string kMagic = NativeMark("ky2");
constexpr uint32_t kSmallestBlockCode = 3;

enum Flags49 : uint8_t {
  kPadded = 0x04,
  kSeparated = 0x08,
  kDescribed = 0x10,
  kRebuilding = 0x20,
  kJournaled = 0x80
};
enum Flags50 : uint8_t { kRuns = 0x01, kEnciphered = 0x04, kLong = 0x08, kZlib = 0x40 };
constexpr uint8_t kWideOffsets = 0x08;

constexpr uint32_t kNameSize = 24;
constexpr uint32_t kDefinitionHead = 28;
constexpr uint32_t kSegmentSize = 10;
constexpr uint16_t kKeyIsUnique = 0x01;

}  // namespace

std::string Key2Header::Pack() const {
  std::string bytes(kFixedSize, '\0');
  auto put16 = [&bytes](size_t at, uint32_t n) {
    WriteBig<uint16_t>(&bytes[at], static_cast<uint16_t>(n));
  };
  auto put32 = [&bytes](size_t at, uint32_t n) { WriteBig<uint32_t>(&bytes[at], n); };
  auto flag = [](bool on, uint8_t bit) { return on ? bit : 0; };
  kMagic.copy(bytes.data(), kMagic.size());
  put16(8, recordSize);
  put32(10, recordLimit);
  put32(14, sizeHint);
  put16(18, externalKeyLength);
  put32(20, firstDefinition);
  put32(28, firstItem);
  put32(36, stamp);
  // The size is stored in KB less 1, so 4096 becomes 3 and the largest, 63 KB, becomes 62. Unpack
  // reverses this and refuses codes outside that range.
  bytes[48] = static_cast<char>(blockSize / 1024 - 1);
  bytes[49] = static_cast<char>(flag(journaled, kJournaled) | flag(paddedKeys, kPadded) |
                                (separator >= 0 ? kSeparated : kDescribed));
  bytes[50] = static_cast<char>(flag(packedRuns, kRuns) | flag(enciphered, kEnciphered) |
                                flag(longRecords, kLong) | flag(packedZlib, kZlib));
  bytes[51] = static_cast<char>(flag(wideOffsets, kWideOffsets));
  // The separator -1 has no character. It is stored as 0, and the flag kDescribed in byte 49 tells
  // it from a real zero character.
  bytes[52] = static_cast<char>(std::max(separator, 0));
  bytes[53] = static_cast<char>(longestKey);
  bytes[54] = static_cast<char>(keys);
  put16(55, segments);
  bytes[57] = 1;
  return bytes;
}

Key2Header Key2Header::Unpack(std::string_view first) {
  // The length is checked first, because the functions below read at fixed offsets without a check
  // of their own.
  if (first.size() < kFixedSize || !first.starts_with(kMagic)) Fail(Error::FileType);
  auto byte = [first](size_t at) { return static_cast<uint8_t>(first[at]); };
  auto get16 = [first](size_t at) { return ReadBig<uint16_t>(first.data() + at); };
  auto get32 = [first](size_t at) { return ReadBig<uint32_t>(first.data() + at); };
  Key2Header h;
  h.recordSize = get16(8);
  h.recordLimit = get32(10);
  h.sizeHint = get32(14);
  h.externalKeyLength = get16(18);
  h.firstDefinition = get32(20);
  h.firstItem = get32(28);
  h.stamp = get32(36);
  h.blockSize = (byte(48) + 1u) * 1024;
  h.journaled = byte(49) & kJournaled;
  h.paddedKeys = byte(49) & kPadded;
  h.correctsKeys = byte(49) & kRebuilding;
  h.separator = byte(49) & kDescribed ? -1 : byte(52);
  h.packedRuns = byte(50) & kRuns;
  h.enciphered = byte(50) & kEnciphered;
  h.longRecords = byte(50) & kLong;
  h.packedZlib = byte(50) & kZlib;
  h.wideOffsets = byte(51) & kWideOffsets;
  h.longestKey = byte(53);
  h.keys = byte(54);
  h.segments = get16(55);
  // A file always has a key 0, so a count of 0 is refused like an impossible block size or key
  // length.
  if (byte(48) < kSmallestBlockCode || byte(48) > 62 || h.longestKey > kLongestKey || h.keys == 0 ||
      h.externalKeyLength > kWidestKey)
    Fail(Error::FileType);
  return h;
}

void Key2Front::SetJournaled(bool on) {
  // Only this bit changes. Packing the header anew would lose kRebuilding, which Pack does not
  // write.
  bytes[49] = static_cast<char>(on ? bytes[49] | kJournaled : bytes[49] & ~kJournaled);
}

void Key2Front::SetEnciphered(bool on) {
  bytes[50] = static_cast<char>(on ? bytes[50] | kEnciphered : bytes[50] & ~kEnciphered);
}

// Updates just the summary of the keys. Their roots are in Key2Area and their definitions in
// items, so Key2Store::SetKeys has to change all three together.
void Key2Front::SetKeys(const FileKeys& keys) {
  uint32_t longest = 0, segments = 0;
  for (const FileKey& key : keys) {
    longest = std::max(longest, key.Width() + kKeySuffix);
    segments += static_cast<uint32_t>(key.segments.size());
  }
  bytes[53] = static_cast<char>(longest);
  bytes[54] = static_cast<char>(keys.size());
  WriteBig<uint16_t>(bytes + 55, static_cast<uint16_t>(segments));
}

// An item takes 28 bytes and 10 more for each segment, so a key of two segments takes 48. A name
// of 24 characters fills its field and has no zero behind it.
std::string PackKey2Definition(const FileKey& key, uint32_t number) {
  std::string item(kDefinitionHead, '\0');
  item[0] = static_cast<char>(number);
  item[1] = static_cast<char>(key.segments.size());
  key.name.copy(&item[2], kNameSize);
  WriteBig<uint16_t>(&item[26], key.Has(kUnique) ? kKeyIsUnique : 0);
  for (const KeySegment& segment : key.segments) {
    item += static_cast<char>(segment.length);
    item += segment.pad;
    AppendBig<uint32_t>(item, segment.offset);
    AppendBig<uint16_t>(item, segment.field);
    AppendBig<uint16_t>(item, segment.options);
  }
  return item;
}

FileKey UnpackKey2Definition(std::string_view item) {
  // The fixed part must be there before the number of segments can be read from it, and that
  // number then gives the full length required.
  if (item.size() < kDefinitionHead) Fail(kSlotOutside);
  size_t count = static_cast<uint8_t>(item[1]);
  if (item.size() < kDefinitionHead + count * kSegmentSize) Fail(kSlotOutside);
  FileKey key;
  key.name = item.substr(2, kNameSize);
  // Cuts the name at its first zero. If there is none, find returns npos and the whole field is
  // the name.
  key.name.resize(std::min(key.name.find('\0'), key.name.size()));
  for (const char* at = item.data() + kDefinitionHead; count > 0; --count, at += kSegmentSize) {
    KeySegment segment;
    segment.options = ReadBig<uint16_t>(at + 8);
    // Other writers leave the mark for descending in the length, too.
    segment.length = static_cast<uint8_t>(at[0]);
    // For a descending segment, a stored length of 0x94 thus becomes 0x14, or 20.
    if (segment.options & kDescending) segment.length &= 0x7F;
    segment.pad = at[1];
    segment.offset = static_cast<uint16_t>(ReadBig<uint32_t>(at + 2));
    segment.field = ReadBig<uint16_t>(at + 6);
    key.segments.push_back(segment);
  }
  // The mark for unique belongs to the key as a whole in the file, but to the options of its first
  // segment in memory.
  if (ReadBig<uint16_t>(item.data() + 26) & kKeyIsUnique && !key.segments.empty())
    key.segments[0].options |= kUnique;
  if (key.segments.empty() || key.Width() > kWidestKey) Fail(kWrongBlockKind);
  return key;
}

}  // namespace vlt
