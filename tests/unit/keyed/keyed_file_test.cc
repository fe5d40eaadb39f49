// Compares keyed files with a sorted map that gets the same operations.
#include "keyed/keyed_file.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

#include "keyed/check/check.h"
#include "keyed/layouts.h"
#include "platform/scratch.h"

namespace vlt {
namespace {

class KeyedFileTest : public ScratchFolder, public testing::WithParamInterface<Layout> {};

TEST_P(KeyedFileTest, AgreesWithASortedMap) {
  KeyedFiles files;
  KeyedDefinition definition = GetParam().Define(9, 100);
  // The second key is the first four bytes of the data. Records may share it, and the data may be
  // shorter or empty.
  definition.keys.push_back({"", {{0, 0, 4, 0, 0}}});
  files.Create("data", definition);
  auto file = files.Open(File::Open("data"));
  std::map<std::string, std::string> model;
  std::mt19937 random(1);
  std::string_view data;
  std::string key;
  auto answer = [](bool isThere) { return isThere ? KeyedAnswer::kDone : KeyedAnswer::kMissing; };
  for (int i = 0; i < 20000; ++i) {
    // With only 5000 different keys for 20000 steps, writes often replace a record and removals
    // often find one. The keys have six digits each, so text and numbers sort alike.
    std::string wanted = std::to_string(100000 + random() % 5000);
    // Both are looked up before the operation. The next key is taken as the first larger one, so
    // it is right whether or not the wanted key exists.
    auto known = model.find(wanted), next = model.upper_bound(wanted);
    switch (random() % 5) {
      case 0:
      case 1: {
        std::string text(random() % 100, static_cast<char>('a' + random() % 26));
        ASSERT_EQ(file->Write({.key = wanted}, text), KeyedAnswer::kDone);
        model[wanted] = text;
        break;
      }
      case 2:
        ASSERT_EQ(file->Remove({.key = wanted}), answer(known != model.end()));
        if (known != model.end()) model.erase(known);
        break;
      case 3:
        ASSERT_EQ(file->Read({.key = wanted}, data), answer(known != model.end()));
        if (known != model.end()) ASSERT_EQ(data, known->second);
        if (next == model.end()) break;
        // NextKey goes on from where the read before it stopped, but doesn't move there: the Read
        // that follows returns the record of this same key.
        ASSERT_EQ(file->NextKey({}, key), KeyedAnswer::kDone)
            << "also behind a key that isn't there";
        ASSERT_EQ(key, next->first);
        ASSERT_EQ(file->Read({}, data), KeyedAnswer::kDone);
        ASSERT_EQ(data, next->second);
        break;
      default:
        // Only keys that exist and have one before them are asked for.
        if (known == model.end() || known == model.begin()) break;
        ASSERT_EQ(file->PreviousKey({.key = wanted}, key), KeyedAnswer::kDone);
        ASSERT_EQ(key, std::prev(known)->first);
    }
  }
  EXPECT_EQ(file->Records(), model.size());

  // A new channel begins before the first record, and reading without a key then follows the order
  // of the first key.
  for (file = files.Open(File::Open("data")); auto& [wanted, text] : model) {
    ASSERT_EQ(file->Read({}, data), KeyedAnswer::kDone);
    ASSERT_EQ(data, text);
  }
  EXPECT_EQ(file->Read({}, data), KeyedAnswer::kEnd);
  file = files.Open(File::Open("data"));
  size_t count = 0;
  std::string last;
  // The last value is copied into a string, because the view belongs to the record just read and
  // the next Read can change what it shows. Equal values are allowed, so the order is checked with
  // "not larger", and the count shows that none is left out.
  for (; file->Read({.keyNumber = 1}, data) == KeyedAnswer::kDone;
       last = data.substr(0, 4), ++count)
    ASSERT_LE(last, data.substr(0, 4));
  EXPECT_EQ(count, model.size());
  EXPECT_EQ(CheckKeyedFile("data").faults, std::vector<std::string>());
}

// Reads by a key that many records share, while another channel and another program make records
// longer and shorter.
TEST_P(KeyedFileTest, ALoopReadsEachRecordOnce) {
  constexpr int kRecords = 600, kLoops = 10, kMostChanges = 4;
  constexpr size_t kShortest = 12;  // even compressed, it has space for an address
  std::mt19937 random(2);
  for (const Packing packing : {Packing::kNone, Packing::kRuns, Packing::kZlib}) {
    // Channels of one KeyedFiles share its state. The second object stands for another program
    // that has the same file open.
    KeyedFiles files, elsewhere;
    KeyedDefinition definition = GetParam().Define(9, 200);
    definition.packing = packing;
    definition.keys.push_back({"", {{0, 0, 1, 0, 0}}});
    const std::string name = "data" + std::to_string(static_cast<int>(packing));
    files.Create(name, definition);
    auto reader = files.Open(File::Open(name)), writer = files.Open(File::Open(name)),
         other = elsewhere.Open(File::Open(name));

    std::map<std::string, std::string> model;
    std::map<std::string, uint32_t> index;
    auto write = [&](KeyedFile& file, int record) {
      std::string text(kShortest + random() % (200 - kShortest), 'A');
      for (char& c : text) c = static_cast<char>(c + random() % 26);
      // The second key is this one character, so 600 records share three values, 200 each. It
      // depends only on the record's number: rewriting changes the length and the other text but
      // never the place in this key. That is why each record must be met exactly once, whatever is
      // written meanwhile.
      text[0] = static_cast<char>('a' + record % 3);
      const std::string key = std::to_string(record);
      ASSERT_EQ(file.Write({.key = key}, text), KeyedAnswer::kDone);
      model[key] = text;
    };
    for (int i = 0; i < kRecords; ++i) write(*writer, i);
    // Remembers the index of each record before the rewriting begins, for the comparison at the
    // end.
    for (const auto& [key, text] : model)
      ASSERT_EQ(reader->Index({.key = key}, index[key]), KeyedAnswer::kDone);

    std::string_view data;
    std::string key;
    for (int loop = 0; loop < kLoops; ++loop) {
      std::map<std::string, int> seen;
      // No record has an empty value here, so the answer is kMissing. But the channel now stands
      // before the first entry of key 1, and the loop begins there again.
      ASSERT_EQ(reader->Read({.key = "", .keyNumber = 1}, data), KeyedAnswer::kMissing);
      while (reader->Read({.keyNumber = 1}, data) == KeyedAnswer::kDone) {
        ASSERT_EQ(reader->CurrentKey(0, key), KeyedAnswer::kDone);
        // The data is compared before the writes below, which can change both the record and the
        // model.
        ASSERT_EQ(data, model[key]);
        ASSERT_EQ(++seen[key], 1) << key;
        // Up to three records change between two reads, possibly the current one or the one that
        // comes next. About a third of the changes come from the other program.
        for (unsigned i = random() % kMostChanges; i > 0; --i)
          write(random() % 3 ? *writer : *other, static_cast<int>(random() % kRecords));
      }
      // Together with the check for 1 above, this shows that no record was skipped.
      ASSERT_EQ(seen.size(), model.size());
    }
    if (GetParam().format == KeyedFormat::kKey2)
      index.clear();  // there it depends on where a record is stored
    for (const auto& [wanted, at] : index) {
      ASSERT_EQ(reader->Read({.index = at}, data), KeyedAnswer::kDone);
      ASSERT_EQ(data, model[wanted]) << "IND= names the same record";
    }
    EXPECT_EQ(CheckKeyedFile(name).faults, std::vector<std::string>());
  }
}

INSTANTIATE_TEST_SUITE_P(Layouts, KeyedFileTest, kAllLayouts, NameOf);

}  // namespace
}  // namespace vlt
