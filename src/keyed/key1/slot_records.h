// Records in slots of equal size. A slot:
//
//   length of the external key (1) and its bytes, padded to the file's external key length
//   length of the data (2), the data, zeros
#pragma once

#include <string>

#include "keyed/common/record_store.h"
#include "keyed/key1/slot_store.h"

namespace vlt {

class SlotRecords : public RecordStore {
 public:
  SlotRecords(Key1SlotStore& store, const RecordShape& shape) : store_(store), shape_(shape) {}

  uint32_t Add(const RecordView& record, uint32_t number) override;
  uint32_t Replace(uint32_t address, const RecordView& record) override;
  void Remove(uint32_t address) override { store_.GiveSlot(address); }
  bool Read(uint32_t address, StoredRecord& record) override;
  void Announce(uint32_t address, Step step) override { store_.AnnounceSlot(address, step); }
  uint32_t Next(uint32_t address, Damaged& damaged) override;

 private:
  Key1SlotStore& store_;
  const RecordShape shape_;
  std::string image_;
};

}  // namespace vlt
