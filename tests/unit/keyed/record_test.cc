// Records, items and their blocks, in memory.
#include <gtest/gtest.h>

#include <map>
#include <random>

#include "keyed/common/block_records.h"
#include "keyed/common/item_chain.h"
#include "keyed/common/memory_store.h"

namespace vlt {
namespace {

// Puts stored records through random additions, replacements and removals beside a std::map that
// holds what should be there, then sends texts through both packings and back, and edits a linked
// list of items. The generators have fixed seeds, so a failing run repeats itself. The records are
// compared with the map only after all changes, by walking from address to address. The tests of
// the records and of the list both end by removing everything and expecting that no block is left
// in use, which finds space that wasn't given back.
std::string RandomText(std::mt19937& random, size_t longest) {
  std::string text(random() % (longest + 1), '\0');
  // On average three of four characters are a, b or c, so that short runs occur for the packing;
  // the others can be any byte, also zero.
  for (char& c : text) c = static_cast<char>(random() % 4 ? 'a' + random() % 3 : random());
  return text;
}

struct NamedShape {
  const char* name;
  RecordShape shape;
  bool keepsPlaces = false;
};

// With places kept, a replaced record has to stay at its address if its old data had at least 4
// bytes. The test demands this only for the shape that asks for it.
class Store : public MemoryStore {
 public:
  Store(BlockCache& cache, bool keepsPlaces)
      : MemoryStore(cache, 4096, 0), keepsPlaces_(keepsPlaces) {}
  bool KeepsPlaces() const override { return keepsPlaces_; }

 private:
  const bool keepsPlaces_;
};

class BlockRecordsTest : public testing::TestWithParam<NamedShape> {};

TEST_P(BlockRecordsTest, KeepWhatWasStored) {
  RecordShape shape = GetParam().shape;
  BlockCache cache;
  Store store(cache, GetParam().keepsPlaces);
  BlockRecords records(store, shape);
  std::mt19937 random(7);
  struct Kept {
    std::string key, data;
    uint32_t number;
  };
  std::map<uint32_t, Kept> model;
  // Needs a model that isn't empty, because it takes a remainder by the size. The loop therefore
  // adds a record whenever none is left.
  auto pick = [&] { return std::next(model.begin(), random() % model.size()); };

  for (uint32_t i = 1; i < 3000; ++i) {
    std::string key = RandomText(random, shape.externalKeyLength);
    std::string data = RandomText(random, shape.isLong ? 9000 : shape.recordSize);
    unsigned choice = random() % 10;
    if (choice < 5 || model.empty()) {
      uint32_t address = records.Add({key, data}, i);
      // Fails if the new record got the address of one that still exists.
      ASSERT_TRUE(model.emplace(address, Kept{key, data, i}).second);
    } else if (choice < 8) {
      auto any = pick();
      uint32_t address = records.Replace(any->first, {key, data});
      // An address of 4 bytes must fit into the record's place.
      if (GetParam().keepsPlaces && any->second.data.size() >= 4) {
        ASSERT_EQ(address, any->first);
      }
      uint32_t number = any->second.number;
      // Replace may return the old address, so the old entry must go before emplace, which would
      // refuse a duplicate. The number was copied first because the iterator ends here.
      model.erase(any);
      ASSERT_TRUE(model.emplace(address, Kept{key, data, number}).second);
    } else {
      auto any = pick();
      records.Remove(any->first);
      model.erase(any);
    }
  }
  size_t count = 0;
  Damaged damaged;
  // Address 0 starts the walk and also ends it. A record too many fails inside the loop, a missing
  // one shows in the count.
  for (uint32_t address = 0; (address = records.Next(address, damaged)); ++count) {
    ASSERT_TRUE(model.contains(address));
    const Kept& kept = model[address];
    StoredRecord record;
    ASSERT_TRUE(records.Read(address, record));
    EXPECT_EQ(record.view.externalKey, kept.key);
    EXPECT_EQ(record.view.data, kept.data);
    EXPECT_EQ(record.number, shape.isNumbered ? kept.number : address);
  }
  EXPECT_EQ(count, model.size());
  EXPECT_EQ(damaged.count, 0u);
  while (!model.empty()) {
    records.Remove(model.begin()->first);
    model.erase(model.begin());
  }
  EXPECT_EQ(store.BlocksInUse(), 0u);
}

INSTANTIATE_TEST_SUITE_P(
    Shapes, BlockRecordsTest,
    testing::Values(NamedShape{"plain", {300, 5}},
                    NamedShape{"numbered", {1000, 0, Packing::kNone, false, true}},
                    NamedShape{"runs", {300, 5, Packing::kRuns}},
                    NamedShape{"zlib", {300, 5, Packing::kZlib}},
                    NamedShape{"long", {500, 3, Packing::kRuns, true, true}},
                    NamedShape{"inPlace", {300, 5, Packing::kNone, true}, true}),
    [](const auto& info) { return info.param.name; });

TEST(RecordPacking, GivesBackEveryByte) {
  std::string cases[] = {"",
                         "a",
                         std::string(2, 'a'),
                         std::string(1000, 'a'),
                         std::string(1000, '\0'),
                         std::string(367, '\0'),
                         "ab" + std::string(111, 'x') + std::string(3, '\0') + "c",
                         std::string(4000, 'a') + std::string(300, '\0')};
  std::mt19937 random(3);
  for (Packing packing : {Packing::kRuns, Packing::kZlib}) {
    std::string packed, unpacked;
    auto check = [&](const std::string& text) {
      std::string_view p = Pack(packing, text, packed);
      EXPECT_LE(p.size(), text.size() + kPackingOverhead);
      EXPECT_EQ(Unpack(packing, p, text.size(), unpacked), text);
    };
    for (const std::string& text : cases) check(text);
    for (int i = 0; i < 200; ++i) check(RandomText(random, 600));
  }
  std::string packed, unpacked;
  // A fixed result, since a round trip would also succeed if both directions changed together.
  // Here 205 characters become 6 bytes. The literal is in pieces because a and b are hexadecimal
  // digits and would extend the escape before them.
  EXPECT_EQ(Pack(Packing::kRuns, "aaaab" + std::string(200, '\0'), packed),
            std::string("\x84"
                        "a\x01"
                        "b\xF0\x59"));
  EXPECT_THROW(Unpack(Packing::kRuns, "\xF5", 10, unpacked), ValueError);
  EXPECT_THROW(Unpack(Packing::kRuns, "\x90", 10, unpacked), ValueError);
  EXPECT_THROW(Unpack(Packing::kRuns, "\x90y", 10, unpacked), ValueError);
}

TEST(LinkedItemList, KeepsItsOrder) {
  BlockCache cache;
  MemoryStore store(cache, 1024, 0);
  // The list changes this variable through a reference. It must be 0 again once the last item has
  // gone.
  uint32_t first = 0;
  LinkedItemList chain(store, BlockKind::kItems, first);
  EXPECT_FALSE(chain.Write(1, "a gap"));
  EXPECT_FALSE(chain.Read(0));
  for (int i = 0; i < 10; ++i) EXPECT_TRUE(chain.Write(i, std::string(200, 'a' + i)));
  EXPECT_TRUE(chain.Write(3, "shorter"));
  EXPECT_TRUE(chain.Write(3, "SHORTER"));
  EXPECT_EQ(chain.Read(3), "SHORTER");
  EXPECT_EQ(chain.Read(2)->front(), 'c');
  EXPECT_EQ(chain.Read(4)->front(), 'e');
  // The later items move down by one: f takes place 4, and with nine items left, 9 is no longer a
  // valid place.
  EXPECT_TRUE(chain.Remove(4));
  EXPECT_EQ(chain.Read(4)->front(), 'f');
  EXPECT_FALSE(chain.Remove(9));
  EXPECT_FALSE(chain.Remove(0)) << "others hang on it";
  EXPECT_TRUE(chain.Write(-1, "new first"));
  EXPECT_EQ(chain.Read(0), "new first");
  EXPECT_EQ(chain.Read(1)->front(), 'a');
  // Goes from the end, because item 0 can only be removed when nothing follows it.
  for (int i = 9; i >= 0; --i) EXPECT_TRUE(chain.Remove(i));
  EXPECT_EQ(first, 0u);
  EXPECT_EQ(store.BlocksInUse(), 0u);
}

}  // namespace
}  // namespace vlt
