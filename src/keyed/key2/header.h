// Block 0 of a "ky2]" file. Integers are big-endian.
//
//   0      "[Vltky2]"
//   8-9    record size
//   10-13  most records the file may hold, 0 for any number
//   14-17  number of records it was sized for
//   18-19  length of the external key when that is key 0, else 0
//   20-23  first key definition (kDefinitions items, below)
//   28-31  first named entry (kItems items)
//   36-39  creation stamp: seconds, different for each file that a process makes
//   48     block size in KB, less 1
//   49     0x80 takes part in the journal; 0x04 keys are padded; 0x08 fields are separated by the
//          character in byte 52, 0x10 they describe themselves; 0x20 a key is being rebuilt
//   50     0x01 records packed in short runs; 0x04 blocks encrypted; 0x08 long records;
//          0x40 records packed by zlib
//   51     0x08 file offsets of 64 bits
//   53     longest key, with the 4 bytes that make it unique
//   54     number of keys
//   55-56  number of key segments
//   57     1
//
// The header area changes with every update and is written in one piece, from the last key's root to
// the last group:
//
//   2044 - 4k   root of key k
//   2048        update counter (8); number of records (8); unused (4); highest number given to a
//               record (4); highest block (4); number of map groups (2); zeros (6)
//   2084        a byte for each map group: 0x80 its second copy is valid, else the first; 0x40 it may
//               have free blocks; 0x0F most room among its data blocks
//
// Key definition, one item for each key: number of the key (1); of segments (1); name (24), filled
// with zeros; options (2): 0x01 unique; then for each segment its length (1), pad character (1),
// offset (4), field (2), 0xFFFF for the external key, and options (2) as in key_definition.h.
#pragma once

#include <string>

#include "base/bytes.h"
#include "keyed/common/key_definition.h"
#include "platform/file.h"

namespace vlt {

struct Key2Header {
  static constexpr uint32_t kAreaEnd = 2048;  // of the roots
  static constexpr uint32_t kFixedSize = 58;

  uint32_t recordSize = 0;
  uint32_t recordLimit = 0;
  uint32_t sizeHint = 0;
  uint32_t externalKeyLength = 0;
  uint32_t firstDefinition = 0;
  uint32_t firstItem = 0;
  uint32_t stamp = 0;
  uint32_t blockSize = 4096;
  bool journaled = false;
  bool paddedKeys = false;
  bool correctsKeys = false;
  int separator = -1;
  bool packedRuns = false;
  bool enciphered = false;
  bool longRecords = false;
  bool packedZlib = false;
  bool wideOffsets = false;
  uint32_t longestKey = 0;
  uint32_t keys = 1;
  uint32_t segments = 0;

  std::string Pack() const;                               // the first kFixedSize bytes
  static Key2Header Unpack(std::string_view firstBlock);  // Error::FileType if it is impossible
};

// The same bytes in an open file. Some of them change, though rarely.
class Key2Front {
 public:
  char bytes[Key2Header::kFixedSize] = {};

  uint32_t FirstDefinition() const { return ReadBig<uint32_t>(bytes + 20); }
  void SetFirstDefinition(uint32_t address) { WriteBig<uint32_t>(bytes + 20, address); }
  uint32_t FirstItem() const { return ReadBig<uint32_t>(bytes + 28); }
  void SetFirstItem(uint32_t address) { WriteBig<uint32_t>(bytes + 28, address); }
  uint32_t Stamp() const { return ReadBig<uint32_t>(bytes + 36); }
  void SetJournaled(bool on);
  void SetEnciphered(bool on);
  void SetKeys(const FileKeys& keys);
};

std::string PackKey2Definition(const FileKey& key, uint32_t number);
FileKey UnpackKey2Definition(std::string_view item);

// The header area, which changes with every update.
class Key2Area {
 public:
  explicit Key2Area(uint32_t keys) : keys_(keys), bytes_(4 * keys + kCounters, '\0') {}

  uint32_t Keys() const { return keys_; }
  // Roots of new keys are empty.
  void SetKeys(uint32_t keys) {
    if (keys < keys_) bytes_.erase(0, 4 * (keys_ - keys));
    if (keys > keys_) bytes_.insert(0, 4 * (keys - keys_), '\0');
    keys_ = keys;
  }

  uint32_t Offset() const { return Key2Header::kAreaEnd - 4 * keys_; }
  std::string& Bytes() { return bytes_; }
  const std::string& Bytes() const { return bytes_; }

  uint32_t Root(int key) const { return ReadBig<uint32_t>(RootAt(key)); }
  void SetRoot(int key, uint32_t number) {
    WriteBig<uint32_t>(const_cast<char*>(RootAt(key)), number);
  }

  uint64_t Updates() const { return ReadBig<uint64_t>(Counter(0)); }
  void SetUpdates(uint64_t n) { WriteBig<uint64_t>(Counter(0), n); }
  uint64_t Records() const { return ReadBig<uint64_t>(Counter(8)); }
  void SetRecords(uint64_t n) { WriteBig<uint64_t>(Counter(8), n); }
  uint32_t LastNumber() const { return ReadBig<uint32_t>(Counter(20)); }
  void SetLastNumber(uint32_t n) { WriteBig<uint32_t>(Counter(20), n); }
  uint32_t HighestBlock() const { return ReadBig<uint32_t>(Counter(24)); }
  void SetHighestBlock(uint32_t n) { WriteBig<uint32_t>(Counter(24), n); }
  uint32_t Groups() const { return static_cast<uint32_t>(bytes_.size()) - 4 * keys_ - kCounters; }
  uint8_t Group(uint32_t n) const {
    return static_cast<uint8_t>(bytes_[4 * keys_ + kCounters + n]);
  }
  void SetGroup(uint32_t n, uint8_t state) {
    bytes_[4 * keys_ + kCounters + n] = static_cast<char>(state);
  }
  void AddGroup(uint8_t state) {
    SetGroups(Groups() + 1);
    bytes_.back() = static_cast<char>(state);
  }
  void SetGroups(uint32_t count) {
    bytes_.resize(4 * keys_ + kCounters + count);
    WriteBig<uint16_t>(Counter(28), static_cast<uint16_t>(count));
  }

 private:
  static constexpr uint32_t kCounters = 36;

  const char* RootAt(int key) const {
    return bytes_.data() + 4 * (keys_ - 1 - static_cast<uint32_t>(key));
  }
  char* Counter(uint32_t offset) const {
    return const_cast<char*>(bytes_.data()) + 4 * keys_ + offset;
  }

  uint32_t keys_;
  std::string bytes_;
};

enum Key2Group : uint8_t { kSecondCopy = 0x80, kHasFree = 0x40, kMostRoom = 0x0F };

}  // namespace vlt
