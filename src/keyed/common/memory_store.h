// A keyed file that exists only in memory, until its channel is closed.
#pragma once

#include <vector>

#include "keyed/common/keyed_store.h"

namespace vlt {

class MemoryStore : public KeyedStore {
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

  uint64_t Records() const override { return state_.records; }
  void SetRecords(uint64_t count) override { state_.records = count; }
  uint32_t LastNumber() const override { return state_.lastNumber; }
  void SetLastNumber(uint32_t number) override { state_.lastNumber = number; }
  uint32_t FirstItem(BlockKind) override { return state_.firstItem; }
  void SetFirstItem(BlockKind, uint32_t address) override { state_.firstItem = address; }
  uint32_t IndexOf(uint32_t address) const override { return address; }
  uint32_t AddressAt(uint32_t index) override;
  void SetKeys(const FileKeys& keys) override { state_.roots.resize(keys.size()); }
  void Empty(File& file) override;

  // Not for files in memory: what concerns a file on disk and other processes.
  void SetEnciphered(bool) override { Fail(Error::NotAllowed); }
  void SetBlockKey(std::string_view) override { Fail(Error::NotAllowed); }
  void SetJournaled(bool) override { Fail(Error::NotAllowed); }
  uint32_t Stamp() override { return 0; }
  void BeginExclusive(File&) override {}
  void EndExclusive() override {}
  bool Flush(File&) override { return true; }
  void BeginTransaction(File&) override {}
  void EndTransaction(bool) override {}
  void Close(File&, Remaining) override {}

  uint64_t MemoryTaken() const override { return uint64_t{BlocksInUse()} * BlockSize(); }
  uint32_t BlocksInUse() const { return state_.blocks - state_.free; }

 protected:
  void BeginRead(File&, bool, bool) override { ReleaseBlocks(); }
  bool EndRead() override { return true; }
  void BeginUpdate(File&) override;
  void EndUpdate() override {}
  void AbandonUpdate() noexcept override { UndoStatement(); }

  // Never called: a dirty block stays in the cache, and here all blocks are dirty.
  void Load(uint32_t, Block&) override { Fail(kBlockCutOff); }

 private:
  struct State {
    std::vector<uint32_t> roots;
    uint64_t records = 0;
    uint32_t lastNumber = 0;
    uint32_t firstItem = 0;
    uint32_t blocks = 0;
    uint32_t free = 0;
    uint32_t freeChain = 0;  // each free block holds the next one's number in its body
  };

  bool HasRoom(uint32_t number, uint32_t size);

  State state_, before_;
  uint32_t filling_ = 0;         // the data block that took the last record
  std::vector<uint32_t> roomy_;  // other blocks that had room when last seen
};

}  // namespace vlt
