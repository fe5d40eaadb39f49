// A block of a keyed file in memory. All blocks of both formats begin alike:
//
//   0     kind
//   1-4   the block's own number
//   5     count of entries or slots
//   6-    body, by kind
#pragma once

#include <cstddef>
#include <cstdint>

#include "base/bytes.h"

namespace vlt {

enum class BlockKind : uint8_t {
  kFree = 0x00,
  kData = 0x80,         // records
  kItems = 0xFB,        // named entries of the file: slots, laid out as in data blocks
  kMap = 0xFC,          // which blocks are in use
  kDefinitions = 0xFD,  // key definitions, as items
  kKeys = 0xFE,
};

constexpr uint32_t kBlockHead = 6;

struct Block {
  char* bytes = nullptr;
  uint32_t size = 0;
  uint64_t id = 0;  // owner and number (see BlockCache)
  // The owner's generation when the block was read. If the owner has another one now, the content is out of date.
  uint64_t generation = 0;
  uint64_t statement = 0;  // the last one that changed this block
  uint64_t used = 0;
  bool dirty = false;
  Block* next = nullptr;  // in its bucket

  BlockKind Kind() const { return static_cast<BlockKind>(bytes[0]); }
  uint32_t Number() const { return ReadBig<uint32_t>(bytes + 1); }
  uint32_t Count() const { return static_cast<uint8_t>(bytes[5]); }
  void SetCount(uint32_t count) { bytes[5] = static_cast<char>(count); }
  void SetHead(BlockKind kind, uint32_t number) {
    bytes[0] = static_cast<char>(kind);
    WriteBig<uint32_t>(bytes + 1, number);
  }
  char* Body() { return bytes + kBlockHead; }
  const char* Body() const { return bytes + kBlockHead; }
};

}  // namespace vlt
