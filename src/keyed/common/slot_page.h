// Slotted pages: blocks that hold records or items of any length (kinds 0x80, 0xFB and 0xFD):
//
//   5     count of slots, 1 to 255
//   6-7   free bytes
//   8-    slot table: for each slot 2 bytes, where its content begins, counted from byte 6; 0 if
//         the slot is empty
//   ...   free bytes
//   ...   the contents, packed to the end of the block
//
// The table has no lengths, since each content says how long it is. So callers pass the length of what they change.
// Offsets from the file are checked before they are used.
#pragma once

#include <string_view>

#include "keyed/common/block_store.h"

namespace vlt {

class SlotPage {
 public:
  static constexpr uint32_t kMostSlots = 255;

  explicit SlotPage(Block& block);
  static void Format(Block& block);  // a new block

  // Returns the entry of a slot in the table.
  static const char* Entry(const char* block, uint32_t slot) { return block + 6 + 2 * slot; }

  uint32_t Slots() const { return block_.Count(); }
  uint32_t FreeBytes() const { return ReadBig<uint16_t>(block_.bytes + 6); }
  bool HasRoomFor(uint32_t size) const;
  bool IsEmpty() const { return Slots() == 0; }

  // Returns all from where the content begins to the end of the block; null data if the slot is empty.
  std::string_view From(uint32_t slot) const;

  // Slots are numbered from 1. Insert and Resize return where the caller writes the content.
  // Require: BlockStore::Change.
  char* Insert(uint32_t size, uint32_t& slot);
  // Requires: the difference is free.
  char* Resize(uint32_t slot, uint32_t oldSize, uint32_t newSize);
  void Remove(uint32_t slot, uint32_t size);

 private:
  uint32_t Offset(uint32_t slot) const { return ReadBig<uint16_t>(block_.bytes + 6 + 2 * slot); }
  void SetOffset(uint32_t slot, uint32_t offset) {
    WriteBig<uint16_t>(block_.bytes + 6 + 2 * slot, static_cast<uint16_t>(offset));
  }
  void SetFreeBytes(uint32_t count) {
    WriteBig<uint16_t>(block_.bytes + 6, static_cast<uint16_t>(count));
  }
  uint32_t Start() const { return 2 + 2 * Slots() + FreeBytes(); }
  uint32_t CheckedOffset(uint32_t slot, uint32_t size) const;
  void MoveLower(uint32_t before, int32_t distance);

  Block& block_;
};

}  // namespace vlt
