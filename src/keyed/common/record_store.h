// Where the records of a keyed file are kept, each under an address.
#pragma once

#include <cstdint>

#include "base/error.h"
#include "keyed/common/key_builder.h"
#include "keyed/common/record_packing.h"

namespace vlt {

struct RecordShape {
  uint32_t recordSize = 0;         // 0: the file holds nothing but keys
  uint32_t externalKeyLength = 0;  // of a key that is no part of the record
  Packing packing = Packing::kNone;
  bool isLong = false;      // a record may continue in pieces
  bool isNumbered = false;  // each has a number of its own, which stays when it moves
};

struct StoredRecord {
  RecordView view;
  uint32_t number = 0;  // what the keys of the record end in
};

// Places that are passed over on the way through all records.
struct Damaged {
  // What a disk refuses to read now may be there the next time: that is an error.
  bool isDiskTrusted = true;
  uint64_t count = 0;

  // Called by whoever handles the error.
  void PassOver(const ValueError& error) {
    if (isDiskTrusted && error.error >= Error::SystemBase) throw;
    ++count;
  }
};

// All views hold until the next call.
class RecordStore {
 public:
  virtual ~RecordStore() = default;

  virtual uint32_t Add(const RecordView& record, uint32_t number) = 0;

  // Returns the record's new address: unless records keep their places, it moves when it no longer fits
  // where it was.
  virtual uint32_t Replace(uint32_t address, const RecordView& record) = 0;
  virtual void Remove(uint32_t address) = 0;

  // False when no record has this address.
  virtual bool Read(uint32_t address, StoredRecord& record) = 0;

  // A record will be read soon: what is in memory of it makes its way to the processor meanwhile. Each
  // step needs what the one before has brought, some moments earlier.
  enum class Step { kBlock, kPlace, kRecord };
  virtual void Announce(uint32_t address, Step step) = 0;

  // The next one as they lie in the file, 0 behind the last. From 0 on it gives them all.
  virtual uint32_t Next(uint32_t address, Damaged& damaged) = 0;
};

}  // namespace vlt
