// Blocks that stand in memory only: keyed memory files.
#pragma once

#include <vector>

#include "keyed/common/block_store.h"

namespace vlt {

class MemoryStore : public BlockStore {
 public:
  MemoryStore(BlockCache& cache, uint32_t blockSize, size_t keys);

  Block& Allocate(BlockKind kind) override;
  void Free(Block& block) override;
  Block& DataBlockFor(uint32_t size) override;
  void RoomChanged(Block& block) override;
  uint32_t NextDataBlock(uint32_t number) override;
  uint32_t Root(int key) const override { return state_.roots[static_cast<size_t>(key)]; }
  void SetRoot(int key, uint32_t number) override {
    state_.roots[static_cast<size_t>(key)] = number;
  }

  void BeginStatement() override;
  void UndoStatement() override;

  uint32_t BlocksInUse() const { return state_.blocks - state_.free; }

 protected:
  // Never needed: a block that is dirty stays in its place, and here all are.
  void Load(uint32_t, Block&) override { Fail(kBlockCutOff); }

 private:
  struct State {
    std::vector<uint32_t> roots;
    uint32_t blocks = 0;
    uint32_t free = 0;
    uint32_t freeChain = 0;  // each free block holds the next one's number in its body
  };

  bool HasRoom(uint32_t number, uint32_t size);

  State state_, before_;
  uint32_t filling_ = 0;         // the data block that took the last record
  std::vector<uint32_t> roomy_;  // others that had room when last seen
};

}  // namespace vlt
