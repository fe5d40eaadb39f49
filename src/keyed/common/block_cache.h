// Cache for the blocks of all keyed files that an interpreter has open.
//
// Callers work on a block in place; nothing is copied. A block that was used since the last BeginOperation keeps its
// place, as does a dirty one: the cache exceeds its limit rather than move them.
#pragma once

#include <memory>
#include <memory_resource>
#include <vector>

#include "keyed/common/block.h"
#include "platform/large_memory.h"

namespace vlt {

class BlockCache {
 public:
  static constexpr size_t kDefaultLimit = size_t{32} << 20;
  static constexpr size_t kLargestBlock = size_t{64} << 10;
  // Memory is requested in pieces; each further one is half as large again.
  static constexpr size_t kFirstPiece = size_t{128} << 10;

  explicit BlockCache(size_t limit = kDefaultLimit) : limit_(limit), buckets_(1024) {}
  BlockCache(const BlockCache&) = delete;
  BlockCache& operator=(const BlockCache&) = delete;

  void SetLimit(size_t bytes) { limit_ = bytes; }

  // Returns an id under which one file keeps its blocks.
  uint64_t NewOwner() { return ++lastOwner_ << 32; }
  void DropOwner(uint64_t owner);

  void BeginOperation() { operation_ = clock_; }

  // Returns null if the block isn't cached.
  Block* Find(uint64_t id) {
    for (Block* block = buckets_[Bucket(id)]; block; block = block->next) {
      if (block->id != id) continue;
      block->used = ++clock_;
      return block;
    }
    return nullptr;
  }

  // Prefetches: Find will be called soon.
  void Announce(uint64_t id) const { __builtin_prefetch(buckets_[Bucket(id)]); }

  // Adds a block that Find has not found. Its bytes are not initialised.
  Block& Add(uint64_t id, uint32_t size);
  void Drop(Block& block);

 private:
  size_t Bucket(uint64_t id) const {
    return (id * 0x9E3779B97F4A7C15u >> 32) & (buckets_.size() - 1);
  }
  void Link(Block& block);
  void Unlink(Block& block);
  void Grow();
  Block* LeastUsed();
  void Release(Block& block);

  LargeMemory large_;
  std::pmr::monotonic_buffer_resource pieces_{kFirstPiece, &large_};
  std::pmr::unsynchronized_pool_resource memory_{{0, kLargestBlock}, &pieces_};
  size_t limit_;
  size_t bytes_ = 0;
  uint64_t lastOwner_ = 0;
  uint64_t clock_ = 1;
  uint64_t operation_ = 0;
  size_t hand_ = 0;
  std::vector<std::unique_ptr<Block>> places_;
  std::vector<Block*> free_;
  std::vector<Block*> buckets_;  // a power of two of them
};

}  // namespace vlt
