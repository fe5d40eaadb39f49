#include "keyed/common/key_tree.h"

#include <algorithm>

namespace vlt {
namespace {

constexpr uint32_t kPointer = 4;
constexpr uint32_t kMostEntries = 255;

// A search that skips more blocks than this, one after the other, regards the tree as damaged. In files that earlier
// versions have written, many blocks can follow an entry that is too high (see LowerAbove).
constexpr int kMostSkipped = 1'000'000;

int32_t Pointer(const char* entry) {
  return ReadBig<int32_t>(entry);
}

}  // namespace

KeyTree::KeyTree(BlockStore& store, int number, uint32_t keyLength, bool keepsToLeaf)
    : store_(store),
      number_(number),
      keyLength_(keyLength),
      entrySize_(keyLength + 1 + kPointer),
      capacity_(std::min(kMostEntries, store.BodySize() / entrySize_)),
      keepsToLeaf_(keepsToLeaf) {}

Block& KeyTree::Node(uint32_t number) const {
  Block& node = store_.Get(number, BlockKind::kKeys);
  if (node.Count() > capacity_) Fail(kWrongBlockKind);
  return node;
}

bool KeyTree::IsInner(Block& node) const {
  return node.Count() > 0 && Pointer(node.Body()) > 0;
}

uint32_t KeyTree::Child(Block& node, uint32_t index) const {
  int32_t pointer = Pointer(Entry(node, index));
  if (pointer <= 0) Fail(kKeyTreeBroken);
  return static_cast<uint32_t>(pointer);
}

bool KeyTree::IsBelow(const char* entry, const KeyValue& key) const {
  entry += kPointer;
  int order = std::memcmp(entry + 1, key.bytes + 1, keyLength_);
  if (order == 0) order = static_cast<uint8_t>(entry[0]) - static_cast<uint8_t>(key.bytes[0]);
  return order < 0;
}

// Returns the first entry that is not below the key.
uint32_t KeyTree::LowerBound(Block& node, const KeyValue& key) const {
  uint32_t low = 0, high = node.Count();
  while (low < high) {
    uint32_t middle = (low + high) / 2;
    if (IsBelow(Entry(node, middle), key)) {
      low = middle + 1;
    } else {
      high = middle;
    }
  }
  return low;
}

void KeyTree::Push(KeyPath& path, uint32_t block, uint32_t index) const {
  if (path.depth == KeyPath::kDeepest) Fail(kWrongBlockKind);
  path.steps[path.depth++] = {block, index};
}

bool KeyTree::Find(const KeyValue& key, KeyPath& path) const {
  path.depth = 0;
  uint32_t number = store_.Root(number_);
  for (int skipped = 0; number != 0;) {
    Block& node = Node(number);
    uint32_t index = LowerBound(node, key);
    Push(path, number, index);
    if (index < node.Count()) {
      const char* entry = Entry(node, index);
      int32_t pointer = Pointer(entry);
      if (pointer <= 0) return std::memcmp(entry + kPointer, key.bytes, keyLength_ + 1) == 0;
      number = static_cast<uint32_t>(pointer);
      continue;
    }
    if (keepsToLeaf_) {
      if (!IsInner(node)) return false;
      path.Leaf().index = index - 1;
      number = Child(node, index - 1);
    } else {
      if (++skipped > kMostSkipped || !ToNextBranch(path)) Fail(kKeyTreeBroken);
      number = Child(Node(path.Leaf().block), path.Leaf().index);
    }
  }
  return false;
}

// Climbs to the nearest block with a further entry. Returns false at the end of the tree; the path is unchanged then.
bool KeyTree::ToNextBranch(KeyPath& path) const {
  for (uint32_t depth = path.depth - 1; depth > 0; --depth) {
    KeyPath::Step& step = path.steps[depth - 1];
    if (step.index + 1 >= Node(step.block).Count()) continue;
    ++step.index;
    path.depth = depth;
    return true;
  }
  return false;
}

void KeyTree::DescendFirst(KeyPath& path) const {
  for (;;) {
    Block& node = Node(path.Leaf().block);
    if (node.Count() == 0) Fail(kKeyTreeBroken);
    int32_t pointer = Pointer(Entry(node, path.Leaf().index));
    if (pointer <= 0) return;
    Push(path, static_cast<uint32_t>(pointer), 0);
  }
}

void KeyTree::DescendLast(KeyPath& path) const {
  for (;;) {
    Block& node = Node(path.Leaf().block);
    if (node.Count() == 0) Fail(kKeyTreeBroken);
    int32_t pointer = Pointer(Entry(node, path.Leaf().index));
    if (pointer <= 0) return;
    uint32_t below = static_cast<uint32_t>(pointer);
    Push(path, below, std::max(Node(below).Count(), 1u) - 1);
  }
}

bool KeyTree::AtHighKey(const KeyPath& path) const {
  return static_cast<uint8_t>(Key(path)[0]) == kHighKey;
}

bool KeyTree::Settle(KeyPath& path) const {
  if (path.depth == 0) return false;
  if (path.Leaf().index < Node(path.Leaf().block).Count()) return !AtHighKey(path);
  KeyPath next = path;
  if (!ToNextBranch(next)) return false;
  DescendFirst(next);
  if (AtHighKey(next)) return false;
  path = next;
  return true;
}

bool KeyTree::Next(KeyPath& path) const {
  if (path.depth == 0) return false;
  ++path.Leaf().index;
  if (Settle(path)) return true;
  --path.Leaf().index;
  return false;
}

bool KeyTree::Previous(KeyPath& path) const {
  for (uint32_t depth = path.depth; depth > 0; --depth) {
    if (path.steps[depth - 1].index == 0) continue;
    path.depth = depth;
    --path.Leaf().index;
    DescendLast(path);
    return true;
  }
  return false;
}

bool KeyTree::First(KeyPath& path) const {
  path.depth = 0;
  uint32_t root = store_.Root(number_);
  if (root == 0) return false;
  Push(path, root, 0);
  DescendFirst(path);
  return !AtHighKey(path);
}

bool KeyTree::Last(KeyPath& path) const {
  path.depth = 0;
  uint32_t root = store_.Root(number_);
  if (root == 0) return false;
  Push(path, root, std::max(Node(root).Count(), 1u) - 1);
  DescendLast(path);
  return !AtHighKey(path) || Previous(path);
}

const char* KeyTree::Key(const KeyPath& path) const {
  return Entry(Node(path.Leaf().block), path.Leaf().index) + kPointer;
}

uint32_t KeyTree::Record(const KeyPath& path) const {
  return -static_cast<uint32_t>(Pointer(Entry(Node(path.Leaf().block), path.Leaf().index)));
}

std::array<uint32_t, 3> KeyTree::RecordsAhead(const KeyPath& path,
                                              std::array<uint32_t, 3> entries) const {
  Block& node = Node(path.Leaf().block);
  for (uint32_t& entry : entries) {
    uint32_t index = path.Leaf().index + entry;
    entry = index < node.Count() ? -static_cast<uint32_t>(Pointer(Entry(node, index))) : 0;
  }
  return entries;
}

void KeyTree::SetRecord(const KeyPath& path, uint32_t address) {
  Block& node = Node(path.Leaf().block);
  store_.Change(node);
  WriteBig<uint32_t>(Entry(node, path.Leaf().index), -address);
}

// Adds a block above all others, with the high key for the former root.
void KeyTree::AddRoot(KeyPath& path) {
  if (path.depth == KeyPath::kDeepest) Fail(kWrongBlockKind);
  Block& root = store_.Allocate(BlockKind::kKeys);
  root.SetCount(1);
  WriteBig<uint32_t>(root.Body(), store_.Root(number_));
  std::memset(root.Body() + kPointer, kHighKey, keyLength_ + 1);
  store_.SetRoot(number_, root.Number());
  std::copy_backward(path.steps, path.steps + path.depth, path.steps + path.depth + 1);
  path.steps[0] = {root.Number(), 0};
  ++path.depth;
}

void KeyTree::Insert(KeyPath& path, const KeyValue& key, uint32_t address) {
  if (path.depth == 0) AddRoot(path);
  RaiseAbove(path, key);
  InsertAt(path, path.depth - 1, key.bytes, -static_cast<int32_t>(address));
  store_.TreeChanged();
}

// A new last key of a leaf may exceed the entries that lead there: files made elsewhere have blocks whose last entry is
// lower than the one above it.
void KeyTree::RaiseAbove(const KeyPath& path, const KeyValue& key) {
  if (path.Leaf().index < Node(path.Leaf().block).Count()) return;
  for (uint32_t level = path.depth - 1; level > 0; --level) {
    Block& parent = Node(path.steps[level - 1].block);
    char* entry = Entry(parent, path.steps[level - 1].index);
    if (!IsBelow(entry, key)) return;
    store_.Change(parent);
    std::memcpy(entry + kPointer, key.bytes, keyLength_ + 1);
  }
}

// Writes a block's last key into the entry above. If that entry stayed higher, the keys in between would go to the
// front of the next block, and each search for one of them would begin here and skip all blocks that have come between
// the two. In a tree with keepsToLeaf, these keys belong here.
void KeyTree::LowerAbove(const KeyPath& path, uint32_t level) {
  if (keepsToLeaf_) return;
  Block& node = Node(path.steps[level].block);
  const char* key = Entry(node, node.Count() - 1) + kPointer;
  for (; level > 0; --level) {
    const KeyPath::Step& above = path.steps[level - 1];
    Block& parent = Node(above.block);
    char* entry = Entry(parent, above.index) + kPointer;
    if (static_cast<uint8_t>(entry[0]) == kHighKey) return;
    store_.Change(parent);
    std::memcpy(entry, key, keyLength_ + 1);
    if (above.index + 1 < parent.Count()) return;
  }
}

void KeyTree::InsertAt(KeyPath& path, uint32_t level, const char* key, int32_t pointer) {
  uint32_t index = path.steps[level].index;
  Block* node = &Node(path.steps[level].block);
  store_.Change(*node);
  if (node->Count() == capacity_) {
    // The lower part moves to a new block: a quarter, or everything before the new entry. So keys that come in
    // ascending order leave full blocks.
    uint32_t moved = (capacity_ + 3) / 4;
    if (index >= moved) moved = std::min(capacity_ - moved, index);
    uint32_t kept = capacity_ - moved;
    Block& lower = store_.Allocate(BlockKind::kKeys);
    std::memcpy(lower.Body(), node->Body(), moved * entrySize_);
    std::memmove(node->Body(), Entry(*node, moved), kept * entrySize_);
    std::memset(Entry(*node, kept), 0, moved * entrySize_);
    lower.SetCount(moved);
    node->SetCount(kept);
    if (level == 0) {
      AddRoot(path);
      ++level;
    }
    InsertAt(path, level - 1, Entry(lower, moved - 1) + kPointer,
             static_cast<int32_t>(lower.Number()));
    path.depth = 0;
    if (index < moved) {
      node = &lower;
    } else {
      index -= moved;
    }
  }
  char* entry = Entry(*node, index);
  std::memmove(entry + entrySize_, entry, (node->Count() - index) * entrySize_);
  WriteBig<int32_t>(entry, pointer);
  std::memcpy(entry + kPointer, key, keyLength_ + 1);
  node->SetCount(node->Count() + 1);
}

void KeyTree::Remove(KeyPath& path) {
  RemoveAt(path, path.depth - 1);
  path.depth = 0;
  store_.TreeChanged();
}

void KeyTree::RemoveAt(KeyPath& path, uint32_t level) {
  uint32_t index = path.steps[level].index;
  Block& node = Node(path.steps[level].block);
  store_.Change(node);
  uint32_t count = node.Count() - 1;
  char* entry = Entry(node, index);
  std::memmove(entry, entry + entrySize_, (count - index) * entrySize_);
  std::memset(Entry(node, count), 0, entrySize_);
  node.SetCount(count);

  if (level == 0) {
    DropEmptyRoots(node);
    return;
  }
  if (index == count && count > 0) LowerAbove(path, level);
  if (count >= capacity_ / 4) return;

  // Two neighbours that fit into one block are merged. The result stands where the upper one stood, whose entry in the
  // parent covers both.
  KeyPath::Step& above = path.steps[level - 1];
  Block& parent = Node(above.block);
  if (above.index + 1 < parent.Count()) {
    Block& right = Node(Child(parent, above.index + 1));
    if (count + right.Count() <= capacity_) {
      Prepend(node, right);
      RemoveAt(path, level - 1);
      return;
    }
  }
  if (above.index > 0) {
    Block& left = Node(Child(parent, above.index - 1));
    if (count + left.Count() <= capacity_) {
      Prepend(left, node);
      if (count == 0) LowerAbove(path, level);
      --above.index;
      RemoveAt(path, level - 1);
      return;
    }
  }
  if (count == 0) {
    store_.Free(node);
    RemoveAt(path, level - 1);
  }
}

// Replaces a root that has only the high key by the block below it, or by none.
void KeyTree::DropEmptyRoots(Block& root) {
  for (Block* node = &root; node->Count() <= 1;) {
    if (node->Count() == 0 || static_cast<uint8_t>(node->Body()[kPointer]) != kHighKey)
      Fail(kKeyTreeBroken);
    uint32_t below = ReadBig<uint32_t>(node->Body());
    store_.SetRoot(number_, below);
    store_.Free(*node);
    if (below == 0) return;
    node = &Node(below);
  }
}

void KeyTree::Prepend(Block& from, Block& to) {
  store_.Change(to);
  uint32_t added = from.Count(), had = to.Count();
  std::memmove(Entry(to, added), to.Body(), had * entrySize_);
  std::memcpy(to.Body(), from.Body(), added * entrySize_);
  to.SetCount(added + had);
  store_.Free(from);
}

bool KeyTree::Nth(uint64_t n, KeyPath& path) const {
  if (!First(path)) return false;
  for (;;) {
    uint32_t count = Node(path.Leaf().block).Count();
    if (n < count) {
      path.Leaf().index = static_cast<uint32_t>(n);
      return !AtHighKey(path);
    }
    n -= count;
    if (!ToNextBranch(path)) return false;
    DescendFirst(path);
  }
}

uint64_t KeyTree::IndexOf(const KeyPath& path) const {
  uint64_t before = path.Leaf().index;
  KeyPath at;
  if (!First(at)) return before;
  while (at.Leaf().block != path.Leaf().block) {
    before += Node(at.Leaf().block).Count();
    if (!ToNextBranch(at)) Fail(kKeyTreeBroken);
    DescendFirst(at);
  }
  return before;
}

void KeyTree::Clear() {
  uint32_t root = store_.Root(number_);
  store_.SetRoot(number_, 0);
  if (root) FreeBelow(root, 0);
  store_.TreeChanged();
}

void KeyTree::FreeBelow(uint32_t number, uint32_t depth) {
  if (depth == KeyPath::kDeepest) return;
  try {
    Block& node = Node(number);
    for (uint32_t i = 0; i < node.Count(); ++i) {
      int32_t pointer = Pointer(Entry(node, i));
      if (pointer <= 0) break;
      FreeBelow(static_cast<uint32_t>(pointer), depth + 1);
    }
    store_.Free(node);
  } catch (const ValueError&) {
    // The block is damaged, or was freed already by another path: continue with the rest of the tree.
  }
}

}  // namespace vlt
