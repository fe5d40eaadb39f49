// Files with changed bytes or without their end raise errors, but never cause a crash.
#include <gtest/gtest.h>

#include <random>

#include "keyed/check/check.h"
#include "keyed/check/repair.h"
#include "keyed/keyed_file.h"
#include "keyed/layouts.h"
#include "platform/folder.h"
#include "platform/scratch.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

class DamageTest : public ScratchFolder, public testing::WithParamInterface<Layout> {};

// Twenty equal letters, then the number: KeyOf(1) and KeyOf(27) both start with twenty times 'b'
// and differ only from the 21st character on.
std::string KeyOf(unsigned number) {
  return std::string(20, static_cast<char>('a' + number % 26)) + std::to_string(number);
}

// If the header is readable, the repair produces a sound file.
void Repair() {
  // A ValueError skips the erasing, but the last check still applies, so a repair that gives up
  // must itself leave neither extra file behind.
  try {
    RepairKeyedFile("data");
    EXPECT_EQ(CheckKeyedFile("data").faults, std::vector<std::string>());
    EraseFile("data.damaged");
  } catch (const ValueError&) {
  }
  EXPECT_FALSE(FindFile("data.damaged") || FindFile("data.repaired"));
}

// All operations on the file. Each one may fail.
void Use(KeyedFiles& files, std::mt19937& random) {
  // Catches ValueError alone, so another exception still fails the test. With an attempt for each
  // step, one failure doesn't stop the later steps, but a failed Open skips them all.
  auto attempt = [](auto work) {
    try {
      work();
    } catch (const ValueError&) {
    }
  };
  attempt([&] {
    auto file = files.Open(File::Open("data"));
    // Taken from the opened file, because a damaged header may give another number of keys than
    // the test defined.
    int last = static_cast<int>(file->Definition().keys.size()) - 1;
    std::string_view data;
    std::string key;
    for (int i = 0; i < 30; ++i) {
      std::string wanted = KeyOf(random() % 400);
      attempt([&] { file->Read({.key = wanted}, data); });
      attempt([&] { file->Read({}, data); });
      attempt([&] { file->PreviousKey({.keyNumber = last}, key); });
      attempt([&] { file->Read({.index = random()}, data); });
      attempt([&] { file->Write({.key = wanted}, std::string(random() % 100, 'x')); });
      attempt([&] { file->Remove({.key = KeyOf(random() % 400)}); });
    }
    // Damaged links could lead a reader round forever. An intact file would have at most 350
    // records here, 320 from the test and 30 from the writes above, so a count that gets down to 0
    // means a circle.
    uint64_t most = 10000;
    attempt([&] {
      while (file->Read({.keyNumber = last}, data) == KeyedAnswer::kDone && --most > 0) continue;
    });
    EXPECT_GT(most, 0u) << "runs in a circle";
    attempt([&] { file->LastKey(0, key); });
    attempt([] { CheckKeyedFile("data"); });
  });
}

TEST_P(DamageTest, GivesErrors) {
  KeyedDefinition d = GetParam().Define(30, 100);
  d.keys.push_back({"", {{0, 0, 10, 0, 0}}});
  d.blockSizeKb = 1;
  KeyedFiles files;
  files.Create("data", d);
  {
    auto file = files.Open(File::Open("data"));
    // 7 and 400 have no common factor, so each number below 400 comes once, but out of order: 0, 7
    // and so on to 399, then 6. Removing every fifth leaves 320 records.
    for (unsigned i = 0; i < 400; ++i) file->Write({.key = KeyOf(i * 7 % 400)}, KeyOf(i));
    for (unsigned i = 0; i < 400; i += 5) file->Remove({.key = KeyOf(i)});
  }
  EXPECT_EQ(CheckKeyedFile("data").faults, std::vector<std::string>());
  std::string whole = ReadWholeFile("data");
  std::mt19937 random(11);
  for (int round = IsLongRun() ? 3000 : 150; round > 0; --round) {
    std::string damaged = whole;
    if (round % 10 == 0) {
      damaged.resize(random() % whole.size());
    } else {
      for (unsigned i = 1 + random() % 8; i > 0; --i) {
        // One change in four hits the first 2200 bytes, the others fall anywhere. The file must be
        // at least that long, or the index would leave the string.
        size_t at = random() % (random() % 4 ? damaged.size() : 2200);
        // A third of the new bytes are 0x00 or 0xFF: 1 - 1 gives 0, and 0 - 1 wraps round to all
        // ones.
        damaged[at] = static_cast<char>(random() % 3 ? random() : random() % 2 - 1);
      }
    }
    File file = File::Open("data");
    file.Resize(damaged.size());
    file.Write(0, damaged);
    file.Close();
    Use(files, random);
    if (round % 4 == 0) Repair();
  }
}

// As with programs that write many records in parallel and delete them later.
TEST_P(DamageTest, IsNotSeenWhereWholeRangesComeAndGo) {
  KeyedFiles files;
  files.Create("data", GetParam().Define(100, 10));
  auto file = files.Open(File::Open("data"));
  ASSERT_TRUE(file->TryLockExclusive());
  std::mt19937 random(1);
  std::vector<int> sizes(12);
  const auto key = [](size_t range, int n) {
    return std::string(1, static_cast<char>('a' + range)) + std::to_string(10000 + n);
  };
  for (int i = 0; i < 300; ++i) {
    const size_t range = random() % sizes.size();
    // A range that has records is emptied in this round and filled again only when it is drawn
    // another time. A range of size 0 is filled at once.
    const int size = std::exchange(sizes[range], 0);
    for (int n = 0; n < size; ++n)
      ASSERT_EQ(file->Remove({.key = key(range, n)}), KeyedAnswer::kDone);
    if (size > 0) continue;
    sizes[range] = static_cast<int>(random() % 2 ? 1 + random() % 20 : random() % 3000);
    for (int n = 0; n < sizes[range]; ++n)
      ASSERT_EQ(file->Write({.key = key(range, n)}, "x", {.wanted = WriteOptions::kNew}),
                KeyedAnswer::kDone);
    // Reached only in rounds that didn't empty a range. The lock is released for the check, which
    // opens the file by its name, and is taken again before the next changes.
    if (i % 10 != 0) continue;
    file->UnlockExclusive();
    EXPECT_EQ(CheckKeyedFile("data").faults, std::vector<std::string>());
    ASSERT_TRUE(file->TryLockExclusive());
  }
}

// In a file that has only keys, there are no records that show which keys should exist.
TEST_P(DamageTest, IsSeenWhereKeysAreNotFound) {
  constexpr int kFirst = 1000, kEnd = 1400;
  KeyedDefinition d = GetParam().Define(20, 0);
  d.blockSizeKb = 1;
  KeyedFiles().Create("data", d);
  {
    KeyedFiles files;
    auto file = files.Open(File::Open("data"));
    for (int i = kFirst; i < kEnd; ++i) file->Write({.key = std::to_string(i)}, "");
  }
  const std::string whole = ReadWholeFile("data");
  int damages = 0;
  for (int i = kFirst; i < kEnd; ++i) {
    const std::string key = std::to_string(i);
    const size_t first = whole.find(key), second = whole.find(key, first + 1);
    if (second == whole.npos) continue;  // it leads to no leaf
    if (key[2] == '9') continue;         // the key would become another one that may exist
    for (const size_t at : {first, second}) {
      std::string damaged = whole;
      // Raises the tens digit, so 1234 turns into 1244, which was also written. Each damage starts
      // from the intact contents, so there is only one at a time.
      ++damaged[at + 2];
      WriteWholeFile("data", damaged);
      ++damages;
      // The check may miss a damage only if it does no harm: then all 400 keys must still be
      // found.
      if (!CheckKeyedFile("data").faults.empty()) continue;
      KeyedFiles files;
      auto file = files.Open(File::Open("data"));
      std::string_view data;
      for (int n = kFirst; n < kEnd; ++n)
        ASSERT_EQ(file->Read({.key = std::to_string(n)}, data), KeyedAnswer::kDone) << n;
    }
  }
  EXPECT_GT(damages, 10);
}

INSTANTIATE_TEST_SUITE_P(Layouts, DamageTest, kAllLayouts, NameOf);

}  // namespace
}  // namespace vlt
