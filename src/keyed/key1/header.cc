/*
 * Translates between a KeyedDefinition and the 512 bytes at the start of the older format.
 * SetDefinition fills the bytes, leaving the key table to SetKeys and the flag bytes to SetFlags;
 * Definition reads them back, and Check uses that result to refuse impossible values. The code
 * works only on the bytes in memory, which callers read and write themselves.
 */
#include "keyed/key1/header.h"

#include <algorithm>

#include "keyed/common/damage.h"
#include "keyed/common/key_tree.h"

namespace vlt {
namespace {

constexpr uint32_t kTable = 104;
constexpr uint32_t kTableSize = 128;  // in the first part
constexpr uint32_t kTableRest = 256;
constexpr uint32_t kCounter = 36;
constexpr uint32_t kGuard = 253;
constexpr size_t kMostEntries = 96;
constexpr uint32_t kLongestSegment = 127;
constexpr uint32_t kHighestOffset = 3839;
constexpr uint32_t kHighestField = 254;

}  // namespace

// The guard is compared with the old counter, so this must happen before the increment.
void Key1Header::CountUpdate() {
  auto guard = [this](int i) {
    return static_cast<char>(bytes[kCounter + i] ^ bytes[kCounter + 2 + i]);
  };
  // Some writers don't know the guard. Their counter must not be regarded as guarded.
  if (bytes[kGuard] != guard(0) || bytes[kGuard + 1] != guard(1)) SetFlag(kGuarded, false);
  // The lowest byte comes first and a carry moves upward: FF 00 00 00 becomes 00 01 00 00, whose
  // guard bytes are 00 and 01.
  for (char* byte = bytes + kCounter; ++*byte == 0 && byte < bytes + kCounter + 3;) ++byte;
  // Once kGuarded is off, both bytes stay zero and later updates don't set it again; Clear and
  // SetDefinition do.
  for (int i = 0; i < 2; ++i) bytes[kGuard + i] = Has(kGuarded) ? guard(i) : 0;
}

// Keys, options, record limit and stamp stay. A zero counter has zero guard bytes, so the next
// CountUpdate finds them matching.
void Key1Header::Clear() {
  for (Field field : {kRecords, kOldRoot, kRoom, kFree, kFirstItem, kLastNumber}) Set(field, 0);
  for (int key = 0; key < static_cast<int>(kMostKeys); ++key) SetRoot(key, 0);
  Set(kEnd, kFirstBlock);
  SetSegments(0);
  SetFlag(kGuarded, true);
  std::memset(bytes + kCounter, 0, 4);
  std::memset(bytes + kGuard, 0, 2);
}

void Key1Header::SetEnciphered(bool on) {
  bytes[kOptions] =
      static_cast<char>(on ? bytes[kOptions] | kEnciphered : bytes[kOptions] & ~kEnciphered);
}

// Every check comes before the first write, so a failure leaves the table in the header as it was.
void Key1Header::SetKeys(const FileKeys& keys) {
  size_t entries = 0;
  if (keys.size() > kMostKeys) Fail(Error::Key);
  for (const FileKey& key : keys) {
    if (key.segments.empty() || key.Width() > kWidestKey) Fail(Error::Key);
    for (const KeySegment& s : key.segments) {
      bool isExternal = s.field == KeySegment::kExternalKey;
      if (s.length == 0 || s.length > kLongestSegment || s.offset > kHighestOffset ||
          (s.field > kHighestField && !isExternal))
        Fail(Error::Key);
      ++entries;
    }
  }
  std::string table = PackKeyTable(keys);
  if (entries > kMostEntries || table.size() > kKeyTableSize) Fail(Error::Key);
  SetFlag(kLongTable, table.size() > kTableSize);
  // Padding with zeros wipes what a longer table left behind. A table of 130 bytes puts 128 at
  // offset 104 and 2 at 256.
  table.resize(kKeyTableSize);
  table.copy(bytes + kTable, kTableSize);
  table.copy(bytes + kTableRest, kKeyTableSize - kTableSize, kTableSize);
}

void Key1Header::SetDefinition(const KeyedDefinition& d, uint32_t blockSize) {
  kKey1Magic.copy(bytes, kKey1Magic.size());
  WriteBig<uint16_t>(bytes + 8, static_cast<uint16_t>(d.recordSize));
  WriteBig<uint16_t>(bytes + 18, static_cast<uint16_t>(d.externalKeyLength));
  Set(kRecordLimit, static_cast<uint32_t>(std::max(d.records, 0)));
  // With records at -500 the limit is 0 and the hint 500; with 500 both are 500. Definition
  // returns only the limit.
  Set(kSizeHint, static_cast<uint32_t>(std::abs(d.records)));
  SetKeys(d.keys);
  // 4096 is stored as 3, which BlockSize turns back into 4096.
  bytes[240] = static_cast<char>(blockSize / 1024 - 1);
  SetFlags(d);
  SetFlag(kGuarded, true);
  bytes[242] = static_cast<char>(d.fillPercent);
}

// Rewrites the whole options byte, which clears kLimited and kEnciphered, so KeepPlaces and
// SetEnciphered must come afterwards. In the other flag byte, kLongTable, kRebuilding and kGuarded
// are left as they are.
void Key1Header::SetFlags(const KeyedDefinition& d) {
  SetFlag(kMapped, d.anyLength);
  SetFlag(kPadded, d.paddedKeys);
  SetFlag(kSeparated, d.separator >= 0);
  SetFlag(kDescribed, d.separator == kNoSeparator);
  SetFlag(kJournaled, d.journaled);
  if (d.separator >= 0) bytes[247] = static_cast<char>(d.separator);
  bytes[kOptions] = static_cast<char>((d.packing == Packing::kRuns ? kRuns : 0) |
                                      (d.packing == Packing::kZlib ? kZlib : 0) |
                                      (d.longRecords ? kContinued : 0));
}

KeyedDefinition Key1Header::Definition() const {
  KeyedDefinition d;
  d.format = KeyedFormat::kKey1;
  d.recordSize = ReadBig<uint16_t>(bytes + 8);
  d.externalKeyLength = static_cast<uint8_t>(bytes[19]);
  d.records = static_cast<int32_t>(Get(kRecordLimit));
  std::string table(bytes + kTable, kTableSize);
  if (Has(kLongTable)) table.append(bytes + kTableRest, kKeyTableSize - kTableSize);
  d.keys = UnpackKeyTable(table);
  // A table without a first segment means that key 0 is the whole external key.
  if (d.keys.empty() || d.keys[0].segments[0].length == 0)
    d.keys = {WholeExternalKey(d.externalKeyLength)};
  d.blockSizeKb = BlockSize() / 1024;
  d.anyLength = Has(kMapped);
  d.paddedKeys = Has(kPadded);
  d.journaled = Has(kJournaled);
  d.correctsKeys = Has(kRebuilding);
  d.fillPercent = static_cast<uint8_t>(bytes[242]);
  d.separator = Has(kSeparated)   ? static_cast<uint8_t>(bytes[247])
                : Has(kDescribed) ? kNoSeparator
                                  : kUsualSeparator;
  if (bytes[kOptions] & kZlib) d.packing = Packing::kZlib;
  // Tested last, so runs win if both bits are set.
  if (bytes[kOptions] & kRuns) d.packing = Packing::kRuns;
  // KeepPlaces sets kLimited too: grown records may then continue in pieces, though longRecords
  // stays false.
  d.longRecords = KeepsPlaces() && !(bytes[kOptions] & kLimited);
  d.enciphered = bytes[kOptions] & kEnciphered;
  return d;
}

void Key1Header::Check() const {
  // The other bytes mean nothing without the magic, so it is tested before Definition interprets
  // them.
  if (!std::string_view(bytes, kSize).starts_with(kKey1Magic)) Fail(Error::FileType);
  KeyedDefinition d = Definition();
  if (d.keys.size() > kMostKeys || d.externalKeyLength > kWidestKey) Fail(Error::FileType);
  for (const FileKey& key : d.keys)
    if (key.Width() == 0 || key.Width() > kWidestKey + 4) Fail(Error::FileType);
}

}  // namespace vlt
