// "key]" files in which every record takes a slot of the same size.
//
// The slots follow each other, beginning one block size after the header. Blocks of keys and items lie among them, at
// multiples of 512: a slot that such a block touches doesn't exist.
//
// A removed record begins with 0xFF and the negated address of the one removed before it (4). A free block has the
// number of the next free one (4) from byte 6 on.
//
// The cache holds slots in pages of the block size. A page may also cover parts of blocks, which are ignored there;
// only the bytes of slots are written back.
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

  // The result is valid until the next call.
  std::string_view ReadSlot(uint32_t address) { return ReadSlot(address, slotSize_); }
  void AnnounceSlot(uint32_t address, RecordStore::Step step);
  void WriteSlot(uint32_t address, std::string_view bytes);
  uint32_t TakeSlot();
  void GiveSlot(uint32_t address);

  // Returns all blocks in their order, including free ones.
  const std::vector<uint32_t>& FindBlocks();
  // Returns the next slot that no block touches, 0 after the last. Blocks are looked up only when the address is 0.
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

  // Pages are cached together with the blocks, under odd numbers.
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
  size_t writtenBefore_ = 0;      // how many of them are older than the running statement
  std::vector<uint32_t> blocks_;  // in order
  uint32_t end_ = 0;
};

}  // namespace vlt
