/*
 * Turns records into slot images of fixed layout and back, while the slot store decides where
 * slots lie and which are free. Add is Replace on a slot just taken, and Next walks the slots
 * through Read.
 */
#include "keyed/key1/slot_records.h"

#include "keyed/common/damage.h"

namespace vlt {
namespace {

// Stands where a live record has the length of its external key.
constexpr uint8_t kRemoved = 0xFF;

}  // namespace

uint32_t SlotRecords::Add(const RecordView& record, uint32_t) {
  return Replace(store_.TakeSlot(), record);
}

uint32_t SlotRecords::Replace(uint32_t address, const RecordView& record) {
  // The file's options may allow longer records, but a slot can't continue elsewhere.
  if (record.data.size() > shape_.recordSize) Fail(Error::Refused);
  // With an external key length of 3, the key "ab" and the data "xyz" give 2, a, b, 0, then 0, 3,
  // then x, y, z and zeros up to the slot size.
  image_.assign(1, static_cast<char>(record.externalKey.size()));
  image_ += record.externalKey;
  image_.resize(shape_.externalKeyLength + 1);
  AppendBig<uint16_t>(image_, static_cast<uint16_t>(record.data.size()));
  image_ += record.data;
  image_.resize(store_.SlotSize());
  store_.WriteSlot(address, image_);
  return address;
}

bool SlotRecords::Read(uint32_t address, StoredRecord& record) {
  if (!store_.IsSlot(address)) Fail(kSlotOutside);
  // The views in the record point into this result, so they last only until the next slot is read.
  std::string_view slot = store_.ReadSlot(address);
  uint8_t keyLength = static_cast<uint8_t>(slot[0]);
  if (keyLength == kRemoved) return false;
  if (keyLength > shape_.externalKeyLength) Fail(kExternalKeyTooLong);
  record.view.externalKey = slot.substr(1, keyLength);
  slot.remove_prefix(shape_.externalKeyLength + 1);
  uint32_t length = ReadBig<uint16_t>(slot.data());
  if (length > shape_.recordSize) Fail(kRecordTooLong);
  record.view.data = slot.substr(2, length);
  record.number = address;
  return true;
}

uint32_t SlotRecords::Next(uint32_t address, Damaged& damaged) {
  while ((address = store_.NextSlot(address)) != 0) {
    try {
      StoredRecord record;
      if (Read(address, record)) return address;
    } catch (const ValueError& e) {
      // The search continues behind a damaged slot unless PassOver throws.
      damaged.PassOver(e);
    }
  }
  return 0;
}

}  // namespace vlt
