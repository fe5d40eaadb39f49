/*
 * Fetches blocks through the cache and keeps what is needed to undo the running statement. The
 * first change of a block in a statement saves a copy and marks the block dirty; UndoStatement
 * puts the copies back, while AllWritten and Discard end the dirty state.
 */
#include "keyed/common/block_store.h"

#include <cstring>

namespace vlt {

Block& BlockStore::Fetch(uint32_t number, Block* outdated) {
  Block& block = outdated ? *outdated : cache_.Add(owner_ | number, blockSize_);
  try {
    Load(number, block);
  } catch (...) {
    // Otherwise a later Find would return a block with half-read content.
    cache_.Drop(block);
    throw;
  }
  block.generation = generation_;
  block.statement = 0;
  return block;
}

BlockStore::Image& BlockStore::NextImage(Block& block) {
  if (imageCount_ == images_.size()) images_.emplace_back();
  Image& image = images_[imageCount_++];
  image.block = &block;
  image.wasDirty = block.dirty;
  image.isNew = false;
  // Marks the block as saved, so further calls of Change in this statement do nothing.
  block.statement = statement_;
  if (!block.dirty) {
    block.dirty = true;
    dirty_.push_back(&block);
  }
  return image;
}

void BlockStore::KeepImage(Block& block) {
  Image& image = NextImage(block);
  if (!image.bytes) image.bytes.reset(new char[blockSize_]);
  std::memcpy(image.bytes.get(), block.bytes, blockSize_);
}

Block& BlockStore::AddNew(uint32_t number, BlockKind kind) {
  Block* block = cache_.Find(owner_ | number);
  if (block && block->generation == generation_) {
    Change(*block);
  } else {
    if (!block) block = &cache_.Add(owner_ | number, blockSize_);
    block->generation = generation_;
    // There is no earlier content to save; undoing drops the block instead.
    NextImage(*block).isNew = true;
  }
  std::memset(block->bytes, 0, blockSize_);
  block->SetHead(kind, number);
  return *block;
}

void BlockStore::BeginStatement() {
  ++statement_;
  imageCount_ = 0;
}

void BlockStore::UndoStatement() {
  if (imageCount_ == 0) return;
  for (size_t i = 0; i < imageCount_; ++i) {
    Image& image = images_[i];
    image.block->dirty = image.wasDirty;
    if (!image.isNew) std::memcpy(image.block->bytes, image.bytes.get(), blockSize_);
  }
  // Must precede the drops, or dirty_ would keep pointers to blocks that the cache gives to
  // others.
  std::erase_if(dirty_, [](Block* block) { return !block->dirty; });
  for (size_t i = 0; i < imageCount_; ++i)
    if (images_[i].isNew) cache_.Drop(*images_[i].block);
  TreeChanged();
  // Blocks still carry the old statement's number; without a new one, Change would save no copy of
  // them.
  ++statement_;
  imageCount_ = 0;
}

void BlockStore::Discard() {
  for (Block* block : dirty_) cache_.Drop(*block);
  dirty_.clear();
  imageCount_ = 0;
  // Makes the clean blocks out of date too, so GetAny loads them again.
  ++generation_;
  TreeChanged();
}

void BlockStore::AllWritten() {
  for (Block* block : dirty_) block->dirty = false;
  dirty_.clear();
}

}  // namespace vlt
