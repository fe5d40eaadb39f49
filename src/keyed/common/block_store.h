// Numbered blocks of one size, on which the key trees, the records and the items of a keyed file are built. A statement
// changes several of them or none.
//
// The formats differ in how a block is found on disk, how free blocks are managed, and how changes become valid:
// subclasses do all that. This class keeps the blocks in memory, and their state before the running statement, for the
// rollback of a statement that fails in the middle.
#pragma once

#include <memory>
#include <vector>

#include "keyed/common/block_cache.h"
#include "keyed/common/damage.h"

namespace vlt {

class BlockStore {
 public:
  // The address of a slot is the number of its block, with the slot's number in the low byte. Block numbers that are
  // file offsets have that byte free; others are shifted.
  enum class Numbers { kOffsets, kCounted };

  BlockStore(BlockCache& cache, uint32_t blockSize, Numbers numbers)
      : cache_(cache),
        blockSize_(blockSize),
        shift_(numbers == Numbers::kCounted ? 8 : 0),
        owner_(cache.NewOwner()) {}
  virtual ~BlockStore() { cache_.DropOwner(owner_); }
  BlockStore(const BlockStore&) = delete;
  BlockStore& operator=(const BlockStore&) = delete;

  uint32_t BlockSize() const { return blockSize_; }
  uint32_t BodySize() const { return blockSize_ - kBlockHead; }

  uint32_t AddressOf(uint32_t block, uint32_t slot) const { return block << shift_ | slot; }
  uint32_t BlockOf(uint32_t address) const { return (address & ~0xFFu) >> shift_; }
  static uint32_t SlotOf(uint32_t address) { return address & 0xFF; }

  // The block keeps its place in memory until the operation ends.
  Block& Get(uint32_t number, BlockKind kind) {
    Block& block = GetAny(number);
    if (block.Kind() != kind) Fail(kWrongBlockKind);
    return block;
  }
  Block& GetAny(uint32_t number) {
    Block* block = cache_.Find(owner_ | number);
    if (!block || block->generation != generation_) return Fetch(number, block);
    return *block;
  }

  // Peek returns null if the block isn't in memory. It is faster if Announce was called some moments before.
  void Announce(uint32_t number) const { cache_.Announce(owner_ | number); }
  const char* Peek(uint32_t number) {
    Block* block = cache_.Find(owner_ | number);
    return block && block->generation == generation_ ? block->bytes : nullptr;
  }

  // Must be called before a statement's first change of a block; may be called before each change.
  void Change(Block& block) {
    if (block.statement != statement_) KeepImage(block);
  }

  // Allows the cache to reuse the blocks that a long operation has used so far.
  void ReleaseBlocks() { cache_.BeginOperation(); }

  // Allocate returns a block with an empty body; Free releases one.
  virtual Block& Allocate(BlockKind kind) = 0;
  virtual void Free(Block& block) = 0;

  // DataBlockFor returns a data block with room for a record of that size. RoomChanged reports that a block has more or
  // less room than before. NextDataBlock returns the first data block after a number, 0 if there is none.
  virtual Block& DataBlockFor(uint32_t size) = 0;
  virtual void RoomChanged(Block& block) = 0;
  virtual uint32_t NextDataBlock(uint32_t number) = 0;

  // Returns true if a record that no longer fits into its block may continue elsewhere, and so keeps its address.
  virtual bool KeepsPlaces() const { return false; }

  // Number of the root block of a key's tree; 0: the key has no entries.
  virtual uint32_t Root(int key) const = 0;
  virtual void SetRoot(int key, uint32_t number) = 0;

  // Positions that were found in key trees are valid as long as the version is the same.
  uint64_t TreeVersion() const { return treeVersion_; }
  void TreeChanged() { ++treeVersion_; }

  virtual void BeginStatement();
  virtual void UndoStatement();

 protected:
  // Reads the block of that number into `block`, which has BlockSize bytes.
  virtual void Load(uint32_t number, Block& block) = 0;

  // Returns a block that is nowhere on disk yet, zeroed except for its head.
  Block& AddNew(uint32_t number, BlockKind kind);

  // Discards what is in memory, because it is out of date. Uncommitted changes are lost.
  virtual void Discard();

  std::vector<Block*>& Dirty() { return dirty_; }

  void AllWritten();

  BlockCache& cache_;

 private:
  struct Image {
    Block* block;
    bool wasDirty;
    bool isNew;
    std::unique_ptr<char[]> bytes;
  };

  Block& Fetch(uint32_t number, Block* outdated);
  void KeepImage(Block& block);
  Image& NextImage(Block& block);

  const uint32_t blockSize_;
  const int shift_;
  const uint64_t owner_;
  uint64_t generation_ = 1;
  uint64_t statement_ = 1;
  uint64_t treeVersion_ = 1;
  std::vector<Block*> dirty_;
  std::vector<Image> images_;  // from imageCount_ on: kept to be used again
  size_t imageCount_ = 0;
};

}  // namespace vlt
