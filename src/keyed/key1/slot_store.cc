/*
 * Manages a file in which record slots of one size and blocks of keys and items share the same
 * space. TakeSlot and Allocate first reuse what the header's two chains of removed slots and free
 * blocks offer, then move the common end forward. Slots are read and changed through cached pages,
 * and written_ notes which bytes changed. WriteBlocks saves just those bytes, besides the changed
 * blocks. To visit all slots, NextSlot must begin with address 0, which makes FindBlocks list the
 * blocks to avoid.
 */
#include "keyed/key1/slot_store.h"

#include <algorithm>

namespace vlt {
namespace {

constexpr uint32_t kBlockStep = 512;  // blocks begin at multiples of it
constexpr uint32_t kNextFree = 6;

// The mark 0xFF and four bytes of address.
constexpr uint32_t kRemovedMark = 5;

constexpr uint32_t kLastBlock = 0x7FFF01FF;
constexpr uint32_t kLastSlot = 0x7FFF0000;

constexpr uint32_t kScanned = 1 << 20;  // bytes at a time

}  // namespace

Key1SlotStore::Key1SlotStore(const KeyedHost& host, BlockCache& cache, const Key1Header& header,
                             uint32_t slotSize)
    : Key1Store(host, cache, header, 0),
      slotSize_(slotSize),
      first_(Key1Header::kFirstBlock + BlockSize()) {}

// --- Blocks

Block& Key1SlotStore::Allocate(BlockKind kind) {
  uint32_t number = header_.Get(Key1Header::kFree);
  if (number != 0) {
    // Other writers may mark free blocks differently, but none leaves entries in them.
    Block& free = GetAny(number);
    if (free.Count() != 0) Fail(kWrongBlockKind);
    // The link to the next free block has to be read before AddNew sets the block up anew.
    header_.Set(Key1Header::kFree, ReadBig<uint32_t>(free.bytes + kNextFree));
    return AddNew(number, kind);
  }
  // Slots that fit before the new block are kept for later records.
  uint32_t end = header_.Get(Key1Header::kEnd);
  number = (end + kBlockStep - 1) / kBlockStep * kBlockStep;
  if (number > kLastBlock) Fail(Error::CannotExtend);
  // If the end is 5000 and slots have 50 bytes, the block goes to 5120, and the slots at 5000 and
  // 5050 join the removed ones. A slot at 5100 would reach into the block.
  for (; end + slotSize_ <= number; end += slotSize_) GiveSlot(end);
  header_.Set(Key1Header::kEnd, number + BlockSize());
  return AddNew(number, kind);
}

void Key1SlotStore::Free(Block& block) {
  uint32_t number = block.Number();
  Block& empty = AddNew(number, BlockKind::kFree);
  // The block becomes the head of the chain, so the one freed last is reused first.
  WriteBig<uint32_t>(empty.bytes + kNextFree, header_.Get(Key1Header::kFree));
  header_.Set(Key1Header::kFree, number);
}

void Key1SlotStore::ReadBlock(uint32_t number, Block& block) {
  // Pages have no block head to check, and the last one may reach beyond the end of the file, so a
  // short read is no error for them. With 1024-byte blocks, address 5000 is on page number 9, read
  // from 4096.
  if (!IsPage(number)) return Key1Store::ReadBlock(number, block);
  Read((number >> 1) * BlockSize(), block.bytes, BlockSize());
}

// --- Slots

bool Key1SlotStore::IsSlot(uint32_t address) const {
  // Tests the grid and the limits only, not whether a block touches the slot. The sum is 64 bits
  // wide so that it can't overflow.
  return address >= first_ && (address - first_) % slotSize_ == 0 &&
         uint64_t{address} + slotSize_ <= header_.Get(Key1Header::kEnd);
}

uint32_t Key1SlotStore::AddressAt(uint32_t index) {
  uint64_t address = first_ + uint64_t{index} * slotSize_;
  return address < kLastSlot && IsSlot(static_cast<uint32_t>(address))
             ? static_cast<uint32_t>(address)
             : 0;
}

// Calls visit(page, begin in it, size) for every page that has some of these bytes.
template <typename Visit>
void Key1SlotStore::ForEachPart(uint32_t address, uint32_t size, Visit visit) {
  // With 1024-byte pages, 300 bytes from address 5000 are visited as 120 bytes at 904 of one page
  // and 180 bytes at 0 of the next.
  while (size > 0) {
    uint32_t within = address % BlockSize();
    uint32_t part = std::min(size, BlockSize() - within);
    visit(Page(address), within, part);
    address += part;
    size -= part;
  }
}

std::string_view Key1SlotStore::ReadSlot(uint32_t address, uint32_t size) {
  uint32_t within = address % BlockSize();
  // A slot within one page is returned in place, without a copy. One that crosses pages is put
  // together in joined_, which the next such call overwrites.
  if (within + size <= BlockSize()) return {Page(address).bytes + within, size};
  joined_.clear();
  ForEachPart(address, size, [this](Block& page, uint32_t begin, uint32_t part) {
    joined_.append(page.bytes + begin, part);
  });
  return joined_;
}

void Key1SlotStore::AnnounceSlot(uint32_t address, RecordStore::Step step) {
  if (step == RecordStore::Step::kBlock) return Announce(PageOf(address));
  // Peek gives a page only if it is at hand, so this step fetches nothing from the file. It merely
  // brings the first bytes of the slot closer to the processor.
  const char* page = step == RecordStore::Step::kPlace ? Peek(PageOf(address)) : nullptr;
  if (!page) return;
  const char* slot = page + address % BlockSize();
  __builtin_prefetch(slot);
  __builtin_prefetch(slot + 64);
}

void Key1SlotStore::WriteSlot(uint32_t address, std::string_view bytes) {
  // The range must be noted, because WriteBlocks doesn't save pages as a whole.
  written_.push_back({address, static_cast<uint32_t>(bytes.size())});
  ForEachPart(address, static_cast<uint32_t>(bytes.size()),
              [&](Block& page, uint32_t begin, uint32_t part) {
                Change(page);
                bytes.copy(page.bytes + begin, part);
                bytes.remove_prefix(part);
              });
}

uint32_t Key1SlotStore::TakeSlot() {
  uint32_t address = header_.Get(Key1Header::kRemovedRecord);
  if (address != 0) {
    if (!IsSlot(address)) Fail(kFreeRecordChain);
    std::string_view mark = ReadSlot(address, kRemovedMark);
    // Addresses are stored negated: if the slot removed earlier was at 6000, the mark holds -6000.
    // A 0 ends the chain, and a positive number can't belong to it.
    int32_t next = ReadBig<int32_t>(mark.data() + 1);
    if (mark[0] != kRemoved || next > 0) Fail(kFreeRecordChain);
    header_.Set(Key1Header::kRemovedRecord, -static_cast<uint32_t>(next));
    return address;
  }
  // The place of the first block is reserved for the keys.
  if (Records() == 0) Free(Allocate(BlockKind::kKeys));
  // Rounds the end up to the slot grid: 1030 used bytes and slots of 100 give first_ + 1100. This
  // matters after a block, which may end between two slot places. An end before first_ counts as
  // nothing used.
  uint32_t used = std::max(header_.Get(Key1Header::kEnd), first_) - first_;
  uint64_t next = first_ + (uint64_t{used} + slotSize_ - 1) / slotSize_ * slotSize_;
  if (next + slotSize_ > kLastSlot) Fail(Error::CannotExtend);
  header_.Set(Key1Header::kEnd, static_cast<uint32_t>(next) + slotSize_);
  return static_cast<uint32_t>(next);
}

void Key1SlotStore::GiveSlot(uint32_t address) {
  char mark[kRemovedMark] = {kRemoved};
  // Only the start of the slot changes: it takes the old head of the chain, and then the header
  // names this slot.
  WriteBig<uint32_t>(mark + 1, -header_.Get(Key1Header::kRemovedRecord));
  WriteSlot(address, {mark, sizeof mark});
  header_.Set(Key1Header::kRemovedRecord, address);
}

// --- All slots

// Blocks say at their beginning what and where they are. Blocks that aren't written yet are in memory.
const std::vector<uint32_t>& Key1SlotStore::FindBlocks() {
  end_ = header_.Get(Key1Header::kEnd);
  blocks_.clear();
  std::string bytes(kScanned, '\0');
  for (uint32_t start = Key1Header::kFirstBlock; start < end_; start += kScanned) {
    size_t got = Read(start, bytes.data(), std::min(kScanned, end_ - start));
    for (uint32_t at = 0; at + kBlockHead <= got; at += kBlockStep) {
      Block block{.bytes = &bytes[at]};
      bool isBlock = block.Kind() == BlockKind::kKeys || block.Kind() == BlockKind::kItems;
      // Bytes of a record may look like a block's head, so the number must also match the place.
      if (isBlock && block.Number() == start + at) blocks_.push_back(start + at);
    }
  }
  for (const Block* block : Dirty())
    if (!IsPage(static_cast<uint32_t>(block->id))) blocks_.push_back(block->Number());
  // A damaged chain may run in a circle. The walk stops once the list is longer than the file
  // could account for.
  size_t most = blocks_.size() + end_ / BlockSize();
  for (uint32_t free = header_.Get(Key1Header::kFree); free != 0 && blocks_.size() <= most;) {
    blocks_.push_back(free);
    free = ReadBig<uint32_t>(GetAny(free).bytes + kNextFree);
  }
  // A block can be found in more than one way, and NextSlot needs a sorted list.
  std::sort(blocks_.begin(), blocks_.end());
  blocks_.erase(std::unique(blocks_.begin(), blocks_.end()), blocks_.end());
  return blocks_;
}

uint32_t Key1SlotStore::NextSlot(uint32_t address) {
  if (address == 0) FindBlocks();
  address = address == 0 ? first_ : address + slotSize_;
  for (; uint64_t{address} + slotSize_ <= end_; address += slotSize_) {
    // Only the last block that begins before the slot's end can touch it. A slot from 5100 to 5150
    // is skipped if a block begins at 5120.
    auto behind = std::lower_bound(blocks_.begin(), blocks_.end(), address + slotSize_);
    if (behind == blocks_.begin() || *std::prev(behind) + BlockSize() <= address) return address;
  }
  return 0;
}

// --- Updates

// Adjacent slots are written in one piece.
void Key1SlotStore::WriteBlocks() {
  for (const Block* block : Dirty())
    if (!IsPage(static_cast<uint32_t>(block->id))) WriteBlock(*block);

  if (written_.size() > 1)
    std::sort(written_.begin(), written_.end(),
              [](const Written& a, const Written& b) { return a.address < b.address; });
  // Joins ranges that touch or overlap: 5000 and 5100, each 100 bytes long, become one piece up to
  // 5200. A slot written twice is saved once, with its latest bytes from the page.
  for (size_t i = 0; i < written_.size();) {
    uint32_t address = written_[i].address, end = address;
    for (; i < written_.size() && written_[i].address <= end; ++i)
      end = std::max(end, written_[i].address + written_[i].size);
    ForEachPart(address, end - address, [&](Block& page, uint32_t within, uint32_t part) {
      WriteBytes(address, page.bytes + within, part);
      address += part;
    });
  }
}

void Key1SlotStore::ChangesWritten() {
  Key1Store::ChangesWritten();
  written_.clear();
}

bool Key1SlotStore::LoadHeader() {
  written_.clear();
  return Key1Store::LoadHeader();
}

void Key1SlotStore::BeginStatement() {
  Key1Store::BeginStatement();
  writtenBefore_ = written_.size();
}

void Key1SlotStore::UndoStatement() {
  Key1Store::UndoStatement();
  // WriteSlot only appends, so cutting the list back drops the ranges of the undone statement.
  written_.resize(writtenBefore_);
}

}  // namespace vlt
