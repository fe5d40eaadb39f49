// The records of a keyed file, each under an address.
#pragma once

#include <cstdint>

#include "base/error.h"
#include "keyed/common/key_builder.h"
#include "keyed/common/record_packing.h"

namespace vlt {

struct RecordShape {
  uint32_t recordSize = 0;         // 0: the file holds only keys
  uint32_t externalKeyLength = 0;  // of a key that is not part of the record
  Packing packing = Packing::kNone;
  bool isLong = false;      // a record may continue in pieces
  bool isNumbered = false;  // each has a number, which stays when the record moves
};

struct StoredRecord {
  RecordView view;
  uint32_t number = 0;  // the keys of the record end in it
};

// Counts the damaged places that are skipped while all records are read.
struct Damaged {
  // True: an error of the disk is thrown instead of skipped, since the next attempt may be able to read the place.
  bool isDiskTrusted = true;
  uint64_t count = 0;

  // Requires: called in a catch block, since it may rethrow.
  void PassOver(const ValueError& error) {
    if (isDiskTrusted && error.error >= Error::SystemBase) throw;
    ++count;
  }
};

// All returned views are valid until the next call.
class RecordStore {
 public:
  virtual ~RecordStore() = default;

  virtual uint32_t Add(const RecordView& record, uint32_t number) = 0;

  // Returns the record's new address: it moves when it no longer fits where it was. If records keep their places, only
  // very short ones do, in a block that hasn't even room for the address of a piece.
  virtual uint32_t Replace(uint32_t address, const RecordView& record) = 0;
  virtual void Remove(uint32_t address) = 0;

  // Returns false if no record has this address.
  virtual bool Read(uint32_t address, StoredRecord& record) = 0;

  // Prefetches a record that will be read soon into the processor's cache. Each step needs what the previous one has
  // fetched, so they are called some moments apart.
  enum class Step { kBlock, kPlace, kRecord };
  virtual void Announce(uint32_t address, Step step) = 0;

  // Returns the next record in the order of the file, 0 after the last. Beginning with address 0, it returns all
  // records.
  virtual uint32_t Next(uint32_t address, Damaged& damaged) = 0;
};

}  // namespace vlt
