// The definition of a keyed file, without its records: passed to create a file, and known of an open one.
#pragma once

#include <cstdint>
#include <string>

#include "keyed/common/key_definition.h"
#include "keyed/common/record_packing.h"

namespace vlt {

enum class KeyedFormat {
  kKey1,      // "key]"
  kKey2,      // "ky2]"
  kKey2Wide,  // "ky2]" beyond 2 GB
  kMemory,
};

constexpr int kNoSeparator = -1;     // fields describe themselves
constexpr int kUsualSeparator = -2;  // older files may leave it to the program

struct KeyedDefinition {
  KeyedFormat format = KeyedFormat::kKey2;
  FileKeys keys;                   // in order; the first may be the whole external key
  uint32_t externalKeyLength = 0;  // of a key that programs pass beside the record; 0: none
  uint32_t recordSize = 256;       // 0: the file holds only keys
  int32_t records = 0;       // above 0: the most records; below 0: room for that many, and no limit
  uint32_t blockSizeKb = 0;  // 0: fits the records
  int separator = 138;       // ends a field
  bool paddedKeys = false;
  bool journaled = false;
  Packing packing = Packing::kNone;
  bool longRecords = false;
  bool enciphered = false;    // set later, with the password
  bool correctsKeys = false;  // adds missing keys without asking: a key is being rebuilt

  // Only for the older format.
  bool anyLength = false;  // records in blocks, each as long as it is, not in equal slots
  uint32_t fillPercent = 10;

  bool HasExternalKey() const { return externalKeyLength > 0; }
};

// Returns key 0 of a file whose key 0 is the whole external key.
FileKey WholeExternalKey(uint32_t length);

}  // namespace vlt
