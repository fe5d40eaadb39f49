// The first 512 bytes of a "key]" file. Integers are big-endian, but for the update counter.
//
//   0      "[Vltkey]"
//   8-9    record size
//   10-13  most records the file may hold, 0 for any number
//   14-17  number of records
//   18-19  length of the external key, 0 when key 0 is taken from the record
//   20-23  root of key 0 in files of the first writers, which moves to 40
//   24-27  with maps the group where room for records begins, else the first removed record
//   28-31  with maps the group where free blocks begin, else the first free block
//   32-35  end of the file: where the next block or record is added
//   36-39  update counter, little-endian
//   40-103 roots of keys 0 to 15, 0 for a key without entries
//   104-   key table (common/key_definition.h), its first 128 bytes
//   232-235 creation stamp: seconds, different for each file that a process makes
//   236-239 number of records it was sized for
//   240    block size in KB, less 1
//   241    0x01 records lie in blocks, with maps of them; 0x02 the key table continues at 256;
//          0x04 keys are padded; 0x08 fields are separated by the character in byte 247,
//          0x10 they describe themselves, else the process decides; 0x20 a key is being rebuilt;
//          0x40 bytes 253 and 254 guard the update counter; 0x80 takes part in the journal
//   242    percentage of a data block that stays free, so that its records can grow
//   243-246 first named entry (kItems items)
//   247    separator
//   248    number of further files in which this one continues (mapped_store.h)
//   249-252 highest number given to a record
//   253    update counter: byte 0 xor byte 2; 254 byte 1 xor byte 3
//   255    0x01 records packed in short runs; 0x04 blocks encrypted; 0x08 records may continue in
//          pieces (common/block_records.h), those that have grown and longer ones than the record
//          size; 0x20 beside it: longer ones are refused; 0x40 records packed by zlib
//   256-   the other 256 bytes of the key table
#pragma once

#include <cstring>
#include <string_view>

#include "base/bytes.h"
#include "keyed/definition.h"
#include "platform/native_mark.h"

namespace vlt {

inline const std::string kKey1Magic = NativeMark("key");

class Key1Header {
 public:
  static constexpr uint32_t kSize = 512;
  static constexpr uint32_t kMostKeys = 16;
  static constexpr uint32_t kFirstBlock = kSize;

  // Numbers of 4 bytes, by their offset.
  enum Field : uint32_t {
    kRecordLimit = 10,
    kRecords = 14,
    kOldRoot = 20,
    kRoom = 24,
    kRemovedRecord = 24,
    kFree = 28,
    kEnd = 32,
    kRoots = 40,
    kStamp = 232,
    kSizeHint = 236,
    kFirstItem = 243,
    kLastNumber = 249,
  };
  enum Flags : uint8_t {  // byte 241
    kMapped = 0x01,
    kLongTable = 0x02,
    kPadded = 0x04,
    kSeparated = 0x08,
    kDescribed = 0x10,
    kRebuilding = 0x20,
    kGuarded = 0x40,
    kJournaled = 0x80,
  };
  static constexpr uint32_t kOptions = 255;  // the byte of the next ones
  enum Options : uint8_t {
    kRuns = 0x01,
    kEnciphered = 0x04,
    kContinued = 0x08,
    kLimited = 0x20,
    kZlib = 0x40,
  };

  char bytes[kSize] = {};

  uint32_t Get(Field field) const { return ReadBig<uint32_t>(bytes + field); }
  void Set(Field field, uint32_t value) { WriteBig<uint32_t>(bytes + field, value); }
  uint32_t Root(int key) const { return ReadBig<uint32_t>(bytes + kRoots + 4 * key); }
  void SetRoot(int key, uint32_t number) { WriteBig<uint32_t>(bytes + kRoots + 4 * key, number); }

  bool Has(uint8_t flags) const { return bytes[241] & flags; }
  void SetFlag(uint8_t flag, bool on) {
    bytes[241] = static_cast<char>(on ? bytes[241] | flag : bytes[241] & ~flag);
  }
  uint32_t BlockSize() const { return (static_cast<uint8_t>(bytes[240]) + 1u) * 1024; }
  // A data block with less free space than this takes no new records.
  uint32_t KeptFree() const { return static_cast<uint8_t>(bytes[242]) * (BlockSize() - 6) / 100; }
  uint32_t Segments() const { return static_cast<uint8_t>(bytes[248]); }
  void SetSegments(uint32_t count) { bytes[248] = static_cast<char>(count); }

  void CountUpdate();
  void Clear();  // as in a file without records, blocks and updates
  void SetEnciphered(bool on);

  // Returns true if records that grow keep their addresses.
  bool KeepsPlaces() const { return bytes[kOptions] & kContinued; }
  void KeepPlaces() {
    if (!KeepsPlaces()) bytes[kOptions] |= static_cast<char>(kContinued | kLimited);
  }

  // Sets the header from a definition, and makes a definition from it. Counters and addresses are left alone.
  void SetDefinition(const KeyedDefinition& definition, uint32_t blockSize);
  KeyedDefinition Definition() const;
  void SetFlags(const KeyedDefinition& definition);  // and the separator

  void SetKeys(const FileKeys& keys);  // Error::Key if they don't fit

  // Throws Error::FileType if these bytes don't begin such a file, or contain impossible values.
  void Check() const;

  bool operator==(const Key1Header& other) const {
    return std::memcmp(bytes, other.bytes, kSize) == 0;
  }
};

}  // namespace vlt
