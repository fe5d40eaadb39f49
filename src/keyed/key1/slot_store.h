// "key]" files in which every record takes an equal slot.
//
// The slots stand one behind the other from one block size after the header on. Blocks of keys and
// items lie among them, at multiples of 512: a slot that one of them touches is none.
//
// A removed record begins with 0xFF and the negated address of the one removed before it (4). A free
// block holds the number of the next one (4) from byte 6 on.
//
// Slots pass through memory in pages of the block size. A page may cover parts of blocks too, which
// are not looked at there; only the bytes of slots are written back.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "keyed/common/record_store.h"
#include "keyed/key1/store.h"

namespace vlt {

class Key1SlotStore : public Key1Store {
 public:
  static constexpr char kRemoved = '\xFF';

  Key1SlotStore(const KeyedHost& host, BlockCache& cache, const Key1Header& header,
                uint32_t slotSize);

  Block& Allocate(BlockKind kind) override;
  void Free(Block& block) override;
  Block& DataBlockFor(uint32_t) override { Fail(kWrongBlockKind); }
  void RoomChanged(Block&) override {}
  uint32_t NextDataBlock(uint32_t) override { return 0; }

  uint32_t IndexOf(uint32_t address) const override { return (address - first_) / slotSize_; }
  uint32_t AddressAt(uint32_t index) override;

  uint32_t SlotSize() const { return slotSize_; }
  bool IsSlot(uint32_t address) const;

  // Good until the next call.
  std::string_view ReadSlot(uint32_t address) { return ReadSlot(address, slotSize_); }
  void AnnounceSlot(uint32_t address, RecordStore::Step step);
  void WriteSlot(uint32_t address, std::string_view bytes);
  uint32_t TakeSlot();
  void GiveSlot(uint32_t address);

  // All blocks in their order, free ones included.
  const std::vector<uint32_t>& FindBlocks();
  // The next slot that no block touches, 0 behind the last. The blocks are those at the time of the
  // call for address 0.
  uint32_t NextSlot(uint32_t address);

  void BeginStatement() override;
  void UndoStatement() override;

 protected:
  bool LoadHeader() override;
  void ReadBlock(uint32_t number, Block& block) override;
  void WriteBlocks() override;
  void ChangesWritten() override;

 private:
  struct Written {
    uint32_t address;
    uint32_t size;
  };

  // Pages are cached beside the blocks, under odd numbers.
  static bool IsPage(uint32_t number) { return number & 1; }
  uint32_t PageOf(uint32_t address) const { return address / BlockSize() << 1 | 1; }
  Block& Page(uint32_t address) { return GetAny(PageOf(address)); }
  std::string_view ReadSlot(uint32_t address, uint32_t size);
  template <typename Visit>
  void ForEachPart(uint32_t address, uint32_t size, Visit visit);

  const uint32_t slotSize_;
  const uint32_t first_;
  std::string joined_;
  std::vector<Written> written_;  // since the last commit
  size_t writtenBefore_ = 0;      // the running statement
  std::vector<uint32_t> blocks_;  // in order
  uint32_t end_ = 0;
};

}  // namespace vlt
