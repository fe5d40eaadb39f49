// A key of a keyed file: a B-tree of key blocks, the same in all formats.
//
// Key block (kind 0xFE), from byte 6 on: entries of key length + 5 bytes, in order:
//
//   0-3  the number of a child block; or, in leaves, the negated address of a record, which is 0 in
//        files that hold only keys
//   4    length of the key
//   5-   key, zero-filled
//
// The entry of a child has a key that none below it exceeds. The last entry of every level is the high key, which comes
// after all others: its length is 255, and so are all its bytes. In a leaf it stands for no record.
//
// Keys are compared by all their bytes, then by length.
#pragma once

#include <algorithm>
#include <array>
#include <cstring>

#include "keyed/common/block_store.h"

namespace vlt {

constexpr uint32_t kLongestKey = 250;

// A key as the tree stores it: a length byte and the bytes. Code that fills one in pads it with zeros to the length of
// the key. KeyValue and KeyPath are made for every record that is read, so their constructors don't clear unused bytes.
struct KeyValue {
  char bytes[kLongestKey + 1];

  KeyValue() { bytes[0] = 0; }

  uint32_t Length() const { return static_cast<uint8_t>(bytes[0]); }
  void SetLength(uint32_t length) { bytes[0] = static_cast<char>(length); }
  bool Empty() const { return bytes[0] == 0; }
};

// The path from the root to an entry. Empty if the key has no entries.
struct KeyPath {
  static constexpr uint32_t kDeepest = 36;
  struct Step {
    uint32_t block;
    uint32_t index;
  };
  uint32_t depth = 0;
  Step steps[kDeepest];

  KeyPath() {}
  KeyPath(const KeyPath& other) { *this = other; }
  KeyPath& operator=(const KeyPath& other) {
    depth = other.depth;
    std::copy_n(other.steps, depth, steps);
    return *this;
  }

  Step& Leaf() { return steps[depth - 1]; }
  const Step& Leaf() const { return steps[depth - 1]; }
};

class KeyTree {
 public:
  // With keepsToLeaf, a key that falls between two leaves belongs to the end of the first, otherwise to the front of
  // the second. There are files of both kinds, and one can't be read as the other.
  KeyTree(BlockStore& store, int number, uint32_t keyLength, bool keepsToLeaf);

  uint32_t KeyLength() const { return keyLength_; }

  // Finds the first entry that isn't below the key, or the place between two leaves where the key belongs. Returns true
  // if that entry has exactly this key.
  bool Find(const KeyValue& key, KeyPath& path) const;

  // Move to an entry with a record, from any place. Settle: the one there or the next one; Next: the one after it;
  // Previous: the one before it. If there is none, they return false and the path is unchanged.
  bool Settle(KeyPath& path) const;
  bool Next(KeyPath& path) const;
  bool Previous(KeyPath& path) const;
  bool First(KeyPath& path) const;
  bool Last(KeyPath& path) const;

  // Require: the path leads to an entry with a record.
  const char* Key(const KeyPath& path) const;  // its length byte first
  uint32_t Record(const KeyPath& path) const;
  void SetRecord(const KeyPath& path, uint32_t address);

  // Returns the records of the entries that are so many places ahead; 0 for entries in another block.
  std::array<uint32_t, 3> RecordsAhead(const KeyPath& path, std::array<uint32_t, 3> entries) const;

  // Afterwards the path leads to the new entry; it is empty if blocks had to be split.
  // Requires: a path that Find returned for this key.
  void Insert(KeyPath& path, const KeyValue& key, uint32_t address);
  void Remove(KeyPath& path);  // the path is empty afterwards

  // Entries are numbered from 0.
  bool Nth(uint64_t n, KeyPath& path) const;
  uint64_t IndexOf(const KeyPath& path) const;

  // Frees all blocks of the tree; of a damaged tree, those that can still be reached.
  void Clear();

 private:
  static constexpr uint32_t kHighKey = 255;

  Block& Node(uint32_t number) const;
  char* Entry(Block& node, uint32_t index) const { return node.Body() + index * entrySize_; }
  uint32_t Child(Block& node, uint32_t index) const;
  bool IsInner(Block& node) const;
  bool IsBelow(const char* entry, const KeyValue& key) const;
  uint32_t LowerBound(Block& node, const KeyValue& key) const;
  void Push(KeyPath& path, uint32_t block, uint32_t index) const;
  bool ToNextBranch(KeyPath& path) const;
  void DescendFirst(KeyPath& path) const;
  void DescendLast(KeyPath& path) const;
  bool AtHighKey(const KeyPath& path) const;

  void AddRoot(KeyPath& path);
  void InsertAt(KeyPath& path, uint32_t level, const char* key, int32_t pointer);
  void RemoveAt(KeyPath& path, uint32_t level);
  void RaiseAbove(const KeyPath& path, const KeyValue& key);
  void LowerAbove(const KeyPath& path, uint32_t level);
  void DropEmptyRoots(Block& root);
  void Prepend(Block& from, Block& to);
  void FreeBelow(uint32_t number, uint32_t depth);

  BlockStore& store_;
  int number_;
  uint32_t keyLength_;
  uint32_t entrySize_;
  uint32_t capacity_;  // entries in a block
  bool keepsToLeaf_;
};

}  // namespace vlt
