/*
 * Keeps contents of any length packed at the end of a block and finds them through a slot table
 * that grows towards them. Where the packed part begins isn't stored: Start derives it from the
 * slot count and the free bytes, so each change must keep these two in step. Insert doesn't check
 * for room; callers ask HasRoomFor first.
 */
#include "keyed/common/slot_page.h"

#include <cstring>

namespace vlt {

SlotPage::SlotPage(Block& block) : block_(block) {
  if (Start() > block.size - kBlockHead) Fail(kWrongBlockKind);
}

void SlotPage::Format(Block& block) {
  block.SetCount(0);
  WriteBig<uint16_t>(block.bytes + 6, static_cast<uint16_t>(block.size - 8));
}

bool SlotPage::HasRoomFor(uint32_t size) const {
  // The 2 bytes are for a new table entry, and are required even if Insert can reuse an empty
  // slot.
  return Slots() < kMostSlots && FreeBytes() >= size + 2;
}

std::string_view SlotPage::From(uint32_t slot) const {
  if (slot == 0) Fail(kNoSuchSlot);
  uint32_t offset = slot > Slots() ? 0 : Offset(slot);
  if (offset == 0) return {};
  if (offset < Start() || offset > block_.size - kBlockHead) Fail(kSlotOutside);
  return {block_.Body() + offset, block_.size - kBlockHead - offset};
}

char* SlotPage::Insert(uint32_t size, uint32_t& slot) {
  uint32_t freeBytes = FreeBytes();
  for (slot = 1; slot <= Slots() && Offset(slot) != 0;) ++slot;
  if (slot > Slots()) {
    block_.SetCount(slot);
    freeBytes -= 2;
  }
  freeBytes -= size;
  SetFreeBytes(freeBytes);
  SetOffset(slot, Start());
  return block_.Body() + Start();
}

uint32_t SlotPage::CheckedOffset(uint32_t slot, uint32_t size) const {
  std::string_view content = From(slot);
  if (!content.data() || size > content.size()) Fail(kSlotOutside);
  return Offset(slot);
}

// Moves everything that is packed before the given offset, and updates the slot table.
void SlotPage::MoveLower(uint32_t before, int32_t distance) {
  uint32_t start = Start();
  char* body = block_.Body();
  std::memmove(body + start + distance, body + start, before - start);
  if (distance > 0) std::memset(body + start, 0, static_cast<size_t>(distance));
  for (uint32_t slot = 1; slot <= Slots(); ++slot) {
    uint32_t offset = Offset(slot);
    // The entry of the content at this offset itself is left to Resize and Remove.
    if (offset == 0 || offset >= before) continue;
    if (offset < start) Fail(kSlotOutside);
    SetOffset(slot, offset + static_cast<uint32_t>(distance));
  }
  SetFreeBytes(FreeBytes() + static_cast<uint32_t>(distance));
}

// The content keeps its end and moves its front: 100 bytes at 3990, cut to 60, begin at 4030. So
// the caller has to write the content anew.
char* SlotPage::Resize(uint32_t slot, uint32_t oldSize, uint32_t newSize) {
  uint32_t offset = CheckedOffset(slot, oldSize);
  uint32_t moved = offset + oldSize - newSize;
  if (newSize != oldSize) {
    MoveLower(offset, static_cast<int32_t>(oldSize) - static_cast<int32_t>(newSize));
    SetOffset(slot, moved);
  }
  return block_.Body() + moved;
}

void SlotPage::Remove(uint32_t slot, uint32_t size) {
  uint32_t offset = CheckedOffset(slot, size);
  MoveLower(offset, static_cast<int32_t>(size));
  SetOffset(slot, 0);
  uint32_t slots = Slots(), freeBytes = FreeBytes();
  // Only empty slots at the end of the table go, since the others must keep their numbers. Each
  // gives back 2 bytes, so Start stays the same.
  for (; slots > 0 && Offset(slots) == 0; --slots) freeBytes += 2;
  block_.SetCount(slots);
  SetFreeBytes(freeBytes);
}

}  // namespace vlt
