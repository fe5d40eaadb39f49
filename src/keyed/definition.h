// What a keyed file is, beyond its records: given to make a new one, and known of an open one.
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
  FileKeys keys;                   // in order; the first may be the external key as a whole
  uint32_t externalKeyLength = 0;  // of a key that programs give beside the record
  uint32_t recordSize = 256;       // 0: nothing but keys
  int32_t records = 0;             // above 0 no more than that many; below 0 room for that many
  uint32_t blockSizeKb = 0;        // 0: as fits the records
  int separator = 138;             // ends a field
  bool paddedKeys = false;
  bool journaled = false;
  Packing packing = Packing::kNone;
  bool longRecords = false;
  bool enciphered = false;    // later, by a password
  bool correctsKeys = false;  // missing ones, without asking: somebody began to make a key anew

  // The older format only.
  bool anyLength = false;  // records in blocks, each as long as it is, instead of equal slots
  uint32_t fillPercent = 10;

  bool HasExternalKey() const { return externalKeyLength > 0; }
};

// An external key alone, as key 0.
FileKey WholeExternalKey(uint32_t length);

}  // namespace vlt
