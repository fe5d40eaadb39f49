/*
 * Hands out numbered blocks held in the block cache, taking freed ones from a chain before it
 * raises the count, and steers new records to data blocks with room. Counts, roots and the start
 * of the chain sit in state_, which is copied when a statement begins and put back on undo.
 * filling_ and roomy_ are not in that copy, so they are mere hints, tested before use.
 */
#include "keyed/common/memory_store.h"

#include <algorithm>

#include "keyed/common/slot_page.h"

namespace vlt {

MemoryStore::MemoryStore(BlockCache& cache, uint32_t blockSize, size_t keys)
    : KeyedStore(cache, blockSize, Numbers::kCounted) {
  state_.roots.resize(keys);
}

Block& MemoryStore::Allocate(BlockKind kind) {
  if (state_.freeChain == 0) return AddNew(++state_.blocks, kind);
  Block& block = Get(state_.freeChain, BlockKind::kFree);
  // Read the link first: after AddNew the block belongs to its new kind.
  uint32_t next = ReadBig<uint32_t>(block.Body());
  Block& fresh = AddNew(state_.freeChain, kind);
  state_.freeChain = next;
  --state_.free;
  return fresh;
}

void MemoryStore::Free(Block& block) {
  AddNew(block.Number(), BlockKind::kFree);
  WriteBig<uint32_t>(block.Body(), state_.freeChain);
  state_.freeChain = block.Number();
  ++state_.free;
}

// A hint can name a block that was freed or reused since, or one past the count after an undo.
// Zero means that none is chosen yet.
bool MemoryStore::HasRoom(uint32_t number, uint32_t size) {
  if (number == 0 || number > state_.blocks) return false;
  Block& block = GetAny(number);
  return block.Kind() == BlockKind::kData && SlotPage(block).HasRoomFor(size);
}

Block& MemoryStore::DataBlockFor(uint32_t size) {
  while (!HasRoom(filling_, size)) {
    if (roomy_.empty()) {
      Block& block = Allocate(BlockKind::kData);
      SlotPage::Format(block);
      filling_ = block.Number();
      return block;
    }
    filling_ = roomy_.back();
    roomy_.pop_back();
  }
  return GetAny(filling_);
}

void MemoryStore::RoomChanged(Block& block) {
  if (block.Number() == filling_ || SlotPage(block).FreeBytes() < BlockSize() / 4) return;
  // Only the last entry is compared, so a number may stand twice further down.
  if (roomy_.empty() || roomy_.back() != block.Number()) roomy_.push_back(block.Number());
}

uint32_t MemoryStore::NextDataBlock(uint32_t number) {
  while (++number <= state_.blocks)
    if (GetAny(number).Kind() == BlockKind::kData) return number;
  return 0;
}

uint32_t MemoryStore::AddressAt(uint32_t index) {
  uint32_t block = BlockOf(index);
  bool isRecord = SlotOf(index) != 0 && block != 0 && block <= state_.blocks &&
                  GetAny(block).Kind() == BlockKind::kData;
  return isRecord ? index : 0;
}

void MemoryStore::Empty(File& file) {
  Update(file, [this] {
    for (uint32_t number = 1; number <= state_.blocks; ++number) {
      Block& block = GetAny(number);
      // Blocks already free are passed over: freeing one again would link it into the chain twice.
      if (block.Kind() == BlockKind::kData || block.Kind() == BlockKind::kKeys) Free(block);
    }
    std::fill(state_.roots.begin(), state_.roots.end(), 0);
    state_.records = 0;
    return true;
  });
}

void MemoryStore::BeginUpdate(File&) {
  ReleaseBlocks();
  // Takes the copy to which AbandonUpdate goes back.
  BeginStatement();
}

void MemoryStore::BeginStatement() {
  BlockStore::BeginStatement();
  before_ = state_;
}

void MemoryStore::UndoStatement() {
  BlockStore::UndoStatement();
  state_ = before_;
}

}  // namespace vlt
