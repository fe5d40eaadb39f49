#include "keyed/common/block_cache.h"

#include <algorithm>

namespace vlt {
namespace {

// How many places are examined to find one that was not used for long. The least recently used of a few is nearly as
// good a choice as that of all, and needs no list that is kept in order at every use.
constexpr size_t kCandidates = 12;
constexpr size_t kFarthest = 64;

}  // namespace

void BlockCache::Link(Block& block) {
  Block*& bucket = buckets_[Bucket(block.id)];
  block.next = bucket;
  bucket = &block;
}

void BlockCache::Unlink(Block& block) {
  Block** link = &buckets_[Bucket(block.id)];
  while (*link != &block) link = &(*link)->next;
  *link = block.next;
}

void BlockCache::Grow() {
  buckets_.assign(buckets_.size() * 2, nullptr);
  for (auto& place : places_)
    if (place->id) Link(*place);
}

Block* BlockCache::LeastUsed() {
  Block* oldest = nullptr;
  for (size_t i = 0, seen = 0; i < kFarthest && seen < kCandidates; ++i) {
    if (++hand_ >= places_.size()) hand_ = 0;
    Block* block = places_[hand_].get();
    if (!block->id || block->dirty || block->used > operation_) continue;
    ++seen;
    if (!oldest || block->used < oldest->used) oldest = block;
  }
  return oldest;
}

void BlockCache::Release(Block& block) {
  if (block.size > 0) memory_.deallocate(block.bytes, block.size);
  bytes_ -= block.size;
  block.size = 0;
}

Block& BlockCache::Add(uint64_t id, uint32_t size) {
  if (bytes_ + size > limit_ && !places_.empty()) {
    // As long as the cache exceeds its limit, two blocks leave for each one that comes.
    for (int i = 0; i < 2; ++i)
      if (Block* oldest = LeastUsed()) Drop(*oldest);
    if (free_.size() > 1) Release(*free_.front());
  }
  Block* place;
  if (!free_.empty()) {
    place = free_.back();
    free_.pop_back();
  } else {
    place = places_.emplace_back(std::make_unique<Block>()).get();
    if (places_.size() > buckets_.size()) Grow();
  }
  if (place->size != size) {
    Release(*place);
    place->bytes = static_cast<char*>(memory_.allocate(size));
    place->size = size;
    bytes_ += size;
  }
  place->id = id;
  place->generation = place->statement = 0;
  place->used = ++clock_;
  Link(*place);
  return *place;
}

void BlockCache::Drop(Block& block) {
  Unlink(block);
  block.id = 0;
  block.dirty = false;
  free_.push_back(&block);
}

void BlockCache::DropOwner(uint64_t owner) {
  for (auto& place : places_)
    if (place->id && place->id >> 32 == owner >> 32) Drop(*place);
}

}  // namespace vlt
