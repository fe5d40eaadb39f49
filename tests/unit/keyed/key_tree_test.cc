/*
 * Runs KeyTree on blocks in memory and holds it against a sorted map. TreeAndModel makes each
 * insert and removal in both and compares the answers at once, then the order, positions and
 * blocks on request. The tests use it with random changes, with keys that move to a lower place,
 * with a statement that is undone and with damaged blocks. A failed ASSERT leaves only the helper
 * it stands in, so the longer loops ask HasFatalFailure before they go on.
 */
#include "keyed/common/key_tree.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

#include "keyed/common/memory_store.h"

namespace vlt {
namespace {

// Puts the length into byte 0 and the text behind it. The rest is set to zero first, because
// entries have the full width and CheckBelow compares them with their filling. The text must not
// be longer than the tree's keys.
KeyValue MakeKey(std::string_view text) {
  KeyValue key;
  std::fill(std::begin(key.bytes), std::end(key.bytes), 0);
  key.SetLength(static_cast<uint32_t>(text.size()));
  std::copy(text.begin(), text.end(), key.bytes + 1);
  return key;
}

std::string TextAt(const KeyTree& tree, const KeyPath& path) {
  const char* key = tree.Key(path);
  // The length goes through uint8_t, since a key of 200 bytes would otherwise have a negative
  // length where char is signed.
  return {key + 1, static_cast<size_t>(static_cast<uint8_t>(key[0]))};
}

// Compares the tree with a sorted map, with inserts and removes in any order, and small and large
// blocks.
class TreeAndModel {
 public:
  TreeAndModel(uint32_t blockSize, uint32_t keyLength, bool keepsToLeaf)
      : store_(cache_, blockSize, 1),
        tree_(store_, 0, keyLength, keepsToLeaf),
        keepsToLeaf_(keepsToLeaf) {}

  // Find leaves the path where the key is or where it belongs, and Insert works at that place, so
  // the tree must not change between the two calls.
  void Insert(const std::string& key, uint32_t record) {
    KeyPath path;
    ASSERT_EQ(tree_.Find(MakeKey(key), path), model_.contains(key)) << key;
    if (model_.contains(key)) return;
    tree_.Insert(path, MakeKey(key), record);
    model_[key] = record;
    // A path without depth after the insert points to no entry, so there is nothing to compare.
    // Otherwise it must point to the new one.
    if (path.depth) {
      EXPECT_EQ(tree_.Record(path), record);
    }
  }

  void Remove(const std::string& key) {
    KeyPath path;
    bool found = tree_.Find(MakeKey(key), path);
    ASSERT_EQ(found, model_.erase(key) == 1) << key;
    if (found) tree_.Remove(path);
  }

  void CompareForward() {
    KeyPath path;
    bool more = tree_.First(path);
    uint64_t index = 0;
    for (auto& [key, record] : model_) {
      ASSERT_TRUE(more) << "ends before " << key;
      ASSERT_EQ(TextAt(tree_, path), key);
      ASSERT_EQ(tree_.Record(path), record);
      // At positions 0, 50, 100 and so on, Nth and IndexOf must be the reverse of each other.
      if (index % 50 == 0) {
        KeyPath nth;
        ASSERT_TRUE(tree_.Nth(index, nth));
        ASSERT_EQ(TextAt(tree_, nth), key);
        ASSERT_EQ(tree_.IndexOf(path), index);
      }
      ++index;
      more = tree_.Next(path);
    }
    EXPECT_FALSE(more);
    KeyPath nth;
    // The index now equals the number of entries, one more than the last position.
    EXPECT_FALSE(tree_.Nth(index, nth));
    if (!keepsToLeaf_ && store_.Root(0) != 0) CheckBelow(store_.Root(0));
  }

  // Checks that the entry above each block has the block's last key. Otherwise searches would begin
  // too early and skip blocks.
  std::string CheckBelow(uint32_t number) {
    // This is a copy, so the entries stay readable while the calls below fetch further blocks from
    // the store.
    const std::string entries(store_.Get(number, BlockKind::kKeys).Body(), store_.BodySize());
    // Four bytes for the number, one for the key's length, and the key: 14 bytes for keys of 9.
    const size_t size = tree_.KeyLength() + 5;
    const uint32_t count = store_.Get(number, BlockKind::kKeys).Count();
    for (size_t i = 0; i < count; ++i) {
      const auto below = ReadBig<int32_t>(&entries[i * size]);
      // A positive number leads to a lower block. Others are in the lowest blocks, so there is
      // nothing further below.
      if (below <= 0) break;
      const std::string last = CheckBelow(static_cast<uint32_t>(below));
      EXPECT_EQ(entries.substr(i * size + 4, size - 4), last) << "above block " << below;
    }
    // Returns the key of the last entry for the comparison one level up. The block must have at
    // least one entry, or the position would be before its start.
    return entries.substr((count - 1) * size + 4, size - 4);
  }

  // From a key that doesn't exist, the upward search begins with the next larger key, and the
  // downward search with the next smaller one.
  void CompareFrom(const std::string& key) {
    KeyPath path;
    tree_.Find(MakeKey(key), path);
    auto next = model_.lower_bound(key);
    // Each search gets its own copy because it moves the path. If the key exists, Settle stays on
    // it, and Previous goes to the one before it.
    KeyPath up = path, down = path;
    ASSERT_EQ(tree_.Settle(up), next != model_.end());
    if (next != model_.end()) {
      ASSERT_EQ(TextAt(tree_, up), next->first);
    }
    ASSERT_EQ(tree_.Previous(down), next != model_.begin());
    if (next != model_.begin()) {
      ASSERT_EQ(TextAt(tree_, down), std::prev(next)->first);
    }
  }

  // After the last removal no block may be left over, not even an empty root.
  void CheckEmpty() {
    EXPECT_EQ(store_.Root(0), 0u);
    EXPECT_EQ(store_.BlocksInUse(), 0u);
  }

  // The store uses the cache, and the tree uses the store. Members are created in the order of
  // their declaration, so these three must stay in this order.
  BlockCache cache_;
  MemoryStore store_;
  KeyTree tree_;
  bool keepsToLeaf_;
  std::map<std::string, uint32_t> model_;
};

struct Shape {
  uint32_t blockSize, keyLength;
  bool keepsToLeaf;
};

class KeyTreeTest : public testing::TestWithParam<Shape> {};

TEST_P(KeyTreeTest, AgreesWithASortedMap) {
  auto [blockSize, keyLength, keepsToLeaf] = GetParam();
  // The seed depends on the shape, so a failure can be repeated.
  std::mt19937 random(blockSize + keyLength);
  auto key = [&](unsigned n) {
    // 7919 has no common divisor with 100000, so different n below 100000 give different keys, but
    // scattered: 1 gives 07919 and 13 gives 02947. With zeros in front they have five characters,
    // which fits the shortest key length.
    std::string text = std::to_string(n * 7919 % 100000);
    return std::string(5 - text.size(), '0') + text;
  };
  TreeAndModel t(blockSize, keyLength, keepsToLeaf);
  for (int round = 0; round < 4; ++round) {
    for (int i = 0; i < 4000; ++i) {
      unsigned n = random() % 6000;
      // Rounds 0 and 2 insert in 6 of 8 cases and let the tree grow. Rounds 1 and 3 insert in 2 of
      // 8 and let it shrink, so blocks are both split and given up.
      if (random() % 8 < (round % 2 ? 2u : 6u)) {
        t.Insert(key(n), n + 1);
      } else {
        t.Remove(key(n));
      }
      if (HasFatalFailure()) return;
    }
    t.CompareForward();
    // Only numbers below 6000 were inserted, so many of these searches begin from a key that isn't
    // there.
    for (int i = 0; i < 500; ++i) t.CompareFrom(key(random() % 9000));
    if (HasFatalFailure()) return;
  }
  while (!t.model_.empty()) {
    auto any = t.model_.lower_bound(key(random() % 6000));
    t.Remove(any == t.model_.end() ? t.model_.begin()->first : any->first);
    if (HasFatalFailure()) return;
  }
  t.CheckEmpty();
}

// As when orders change their state: however many are moved together, searches don't become longer.
TEST_P(KeyTreeTest, KeysMoveToALowerPlace) {
  auto [blockSize, keyLength, keepsToLeaf] = GetParam();
  constexpr unsigned kKeys = 5000;
  // 1000 + n always has four digits, so the order as text is the order of the numbers. "O" sorts
  // before "S": each batch leaves the lower end of one group and joins the upper end of the other.
  auto key = [](char state, unsigned n) { return state + std::to_string(1000 + n); };
  for (const unsigned batch : {1, 7, 60, 300}) {
    TreeAndModel t(blockSize, keyLength, keepsToLeaf);
    for (unsigned n = 0; n < kKeys; ++n) t.Insert(key('S', n), n + 1);
    for (unsigned first = 0; first < kKeys; first += batch) {
      // The last batch can be shorter: with 7 at a time, 2 of the 5000 keys remain.
      const unsigned end = std::min(first + batch, kKeys);
      for (unsigned n = first; n < end; ++n) t.Remove(key('S', n));
      for (unsigned n = first; n < end; ++n) t.Insert(key('O', n), n + 1);
      if (HasFatalFailure()) return;
    }
    t.CompareForward();
  }
}

INSTANTIATE_TEST_SUITE_P(Shapes, KeyTreeTest,
                         testing::Values(Shape{1024, 240, false}, Shape{1024, 240, true},
                                         Shape{1024, 5, false}, Shape{1024, 20, true},
                                         Shape{4096, 9, false}, Shape{4096, 9, true}),
                         [](const auto& info) {
                           return std::to_string(info.param.blockSize) + "_" +
                                  std::to_string(info.param.keyLength) +
                                  (info.param.keepsToLeaf ? "_leaf" : "_next");
                         });

TEST(KeyTree, OrdersByBytesThenByLength) {
  TreeAndModel t(1024, 4, true);
  std::string zero("A\0", 2);
  // Both keys have the same bytes once they are filled with zeros, so only the length can put "A"
  // first.
  t.Insert("A", 1);
  t.Insert(zero, 2);
  t.Insert(std::string(4, '\xFF'), 3);
  KeyPath path;
  ASSERT_TRUE(t.tree_.First(path));
  EXPECT_EQ(TextAt(t.tree_, path), "A");
  ASSERT_TRUE(t.tree_.Next(path));
  EXPECT_EQ(TextAt(t.tree_, path), zero);
  ASSERT_TRUE(t.tree_.Next(path));
  EXPECT_EQ(t.tree_.Record(path), 3u) << "the largest key stays below the high key";
  EXPECT_FALSE(t.tree_.Next(path));
}

TEST(KeyTree, IsAsBeforeWhenAStatementIsUndone) {
  TreeAndModel t(1024, 9, false);
  for (unsigned i = 0; i < 500; ++i) t.Insert(std::to_string(100000 + i), i + 1);
  uint32_t blocks = t.store_.BlocksInUse();
  auto model = t.model_;
  t.store_.BeginStatement();
  for (unsigned i = 0; i < 300; ++i) t.Insert(std::to_string(200000 + i), i + 1);
  for (unsigned i = 0; i < 500; ++i) t.Remove(std::to_string(100000 + i));
  t.store_.UndoStatement();
  // The helper also changed the map, which knows nothing of statements, so it gets its earlier
  // content back before the comparison.
  t.model_ = model;
  t.CompareForward();
  EXPECT_EQ(t.store_.BlocksInUse(), blocks);
}

TEST(KeyTree, ReportsDamageInsteadOfFollowingIt) {
  // Fills a tree, damages its root and reads from the start. It returns the number of the error,
  // or 0 if reading came to an end. Clear is then called on the same damaged tree and must not
  // throw either.
  auto damaged = [](auto damage) {
    TreeAndModel t(1024, 9, false);
    for (unsigned i = 0; i < 3000; ++i) t.Insert(std::to_string(100000 + i), i + 1);
    damage(t.store_.Get(t.store_.Root(0), BlockKind::kKeys));
    KeyPath path;
    try {
      for (bool more = t.tree_.First(path); more;) more = t.tree_.Next(path);
    } catch (const ValueError& e) {
      t.tree_.Clear();
      return static_cast<int>(e.error);
    }
    return 0;
  };
  // An entry takes 14 bytes, so 255 of them would need 3570 in a block of 1024. The other two
  // cases change the first entry, which reading from the start follows at once: to the root itself
  // and to a block that doesn't exist.
  EXPECT_EQ(damaged([](Block& root) { root.SetCount(255); }), 106);
  EXPECT_EQ(damaged([](Block& root) { WriteBig<uint32_t>(root.Body(), root.Number()); }), 106)
      << "a circle";
  EXPECT_EQ(damaged([](Block& root) { WriteBig<uint32_t>(root.Body(), 70000); }), 105);
}

}  // namespace
}  // namespace vlt
