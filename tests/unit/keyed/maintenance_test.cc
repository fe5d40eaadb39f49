// Operations on a whole keyed file, which must be as sound afterwards as before.
#include <gtest/gtest.h>

#include <filesystem>

#include "keyed/check/check.h"
#include "keyed/check/repair.h"
#include "keyed/keyed_file.h"
#include "keyed/layouts.h"
#include "platform/other_process.h"
#include "platform/scratch.h"
#include "platform/whole_file.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

namespace fs = std::filesystem;

// Runs purges, transactions, key changes, rebuilds, passwords and repairs on small keyed files,
// once for each layout. Most tests fill "data" with the same 300 records, apply one operation,
// close the file and let the checker judge what is on disk. Changes to the definition, and purges,
// first need the exclusive lock, and some tests show the refusal without it. Disk errors and kills
// are injected at one access after another, until an operation gets through.
constexpr int kRecords = 300;

// Zeros at the front make the order of the text that of the numbers: 7 gives "00007", which sorts
// before "00010".
std::string KeyOf(int number) {
  char key[8];
  snprintf(key, sizeof key, "%05d", number);
  return key;
}

class MaintenanceTest : public ScratchFolder, public testing::WithParamInterface<Layout> {
 protected:
  // Creates records. Each group of ten begins with the same two letters.
  void Fill() {
    // The record text holds two letters and five digits, well below the record size of 60.
    KeyedDefinition d = GetParam().Define(5, 60);
    d.keys.push_back({"letters", {{0, 0, 2, 0, 0}}});
    files_.Create("data", d);
    auto file = Open();
    for (int i = 0; i < kRecords; ++i) {
      // 7 and 300 have no common factor, so each number from 0 to 299 occurs once, but out of
      // order: 0, 7, 14 and so on.
      int number = i * 7 % kRecords;
      // The letters start again after 26 groups: numbers 0 to 9 and 260 to 269 all get "aa".
      std::string text(2, static_cast<char>('a' + number / 10 % 26));
      // The digits run against the key: record 0 is "aa00300" and record 299 is "dd00001".
      ASSERT_EQ(file->Write({.key = KeyOf(number)}, text + KeyOf(kRecords - number)), kDone);
    }
  }

  std::unique_ptr<KeyedFile> Open() { return files_.Open(File::Open("data")); }

  void ExpectSound(uint64_t records) {
    CheckReport report = CheckKeyedFile("data");
    EXPECT_EQ(report.faults, std::vector<std::string>());
    EXPECT_EQ(report.records, records);
  }

  // Repeating this read moves on to the next record, so the result is the first one only if the
  // file was just opened. An empty string means that no record was found.
  std::string First(KeyedFile& file, int key) {
    std::string_view data;
    return file.Read({.keyNumber = key}, data) == kDone ? std::string(data) : "";
  }

  static constexpr KeyedAnswer kDone = KeyedAnswer::kDone;
  KeyedFiles files_;
};

TEST_P(MaintenanceTest, PurgeKeepsTheFileItself) {
  Fill();
  auto file = Open();
  EXPECT_THROW(file->Purge(), ValueError) << "others might have it";
  ASSERT_TRUE(file->TryLockExclusive());
  // Looks for the first item number that isn't in use, instead of assuming how many items a layout
  // has.
  int free = 1;
  while (file->ReadItem(free)) ++free;
  EXPECT_TRUE(file->WriteItem(free, "kept"));
  uint64_t size = FindFile("data")->size;
  // The second round purges a file that is already empty, which must work as well.
  for (int i = 0; i < 2; ++i) {
    file->Purge();
    EXPECT_EQ(file->Records(), 0u);
    EXPECT_EQ(First(*file, 0), "");
    EXPECT_EQ(file->ReadItem(free), "kept");
  }
  EXPECT_LT(FindFile("data")->size, size / 2);
  EXPECT_LE(FindFile("data")->size, 8u * 4096);
  EXPECT_EQ(file->Write({.key = "again"}, "xx"), kDone);
  file->Close();
  ExpectSound(1);
  file = Open();
  EXPECT_EQ(file->Definition().keys[1].name, "letters");
  EXPECT_EQ(First(*file, 1), "xx");
}

// The blocks that the transaction needed temporarily are never written.
TEST_P(MaintenanceTest, IsSoundAfterATransactionThatFillsAndEmptiesIt) {
  files_.Create("data", GetParam().Define(5, 60));
  auto file = Open();
  file->BeginTransaction();
  // Each record has the full 60 bytes, so that the transaction needs many blocks before the
  // removals empty them again.
  for (int i = 0; i < kRecords; ++i) file->Write({.key = KeyOf(i)}, std::string(60, 'x'));
  for (int i = 0; i < kRecords; ++i) file->Remove({.key = KeyOf(i)});
  file->EndTransaction(true);
  file->Close();
  ExpectSound(0);
}

// A single failed access isn't damage: the operation is completed or changes nothing.
TEST_P(MaintenanceTest, ADiskThatRefusesOnceCostsNothing) {
  Fill();
  int refusals = 0;
  // Refuses read 1, then 4, then 7 and so on. The loop ends when a rebuild finishes before the
  // chosen read is reached.
  for (int at = 1, isReached = true; isReached && !HasFailure(); at += 3) {
    // Each round starts with a fresh copy, so that no earlier rebuild influences it.
    fs::copy_file("data", "copy", fs::copy_options::overwrite_existing);
    KeyedFiles files;  // nothing is cached yet
    auto file = files.Open(File::Open("copy"));
    RefuseAccess(DiskAccess::kRead, at);
    try {
      EXPECT_EQ(file->RebuildKey(1).damaged, 0u);
    } catch (const OsError&) {
      ++refusals;
    }
    // Ends the refusal before the records are counted, and tells whether it took place.
    isReached = RefuseAccess(DiskAccess::kRead, 0);
    int found = 0;
    for (std::string_view data; file->Read({.keyNumber = 1}, data) == kDone;) ++found;
    EXPECT_EQ(found, kRecords) << "read " << at;
  }
  // Without a single refusal, the loop above would have proved nothing.
  EXPECT_GT(refusals, 0);

  bool wasDone = false;
  // This loop needs no copies: a purge that fails must leave all 300 records, which are the start
  // of the next round. The first purge that succeeds ends it.
  for (int at = 1, isReached = true; isReached && !wasDone; ++at) {
    auto file = Open();
    ASSERT_TRUE(file->TryLockExclusive());
    RefuseAccess(DiskAccess::kChange, at);
    try {
      file->Purge();
      wasDone = true;
    } catch (const OsError&) {
    }
    isReached = RefuseAccess(DiskAccess::kChange, 0);
    EXPECT_EQ(file->Records(), wasDone ? 0u : kRecords);
    // Lets go of the file and its lock, so that the check sees what is on disk.
    file.reset();
    ExpectSound(wasDone ? 0 : kRecords);
  }
  EXPECT_TRUE(wasDone);
}

TEST_P(MaintenanceTest, KeysComeAndGo) {
  Fill();
  auto file = Open();
  // Covers the five digits after the two letters. Record 299 has the lowest ones, so "dd00001"
  // comes first by this key.
  FileKey byEnd{"end", {{0, 2, 5, 0, 0}}};
  EXPECT_THROW(file->AddKey(byEnd), ValueError) << "others might have it";
  ASSERT_TRUE(file->TryLockExclusive());
  file->AddKey(byEnd);
  EXPECT_THROW(file->AddKey(byEnd), ValueError) << "the name is taken";
  EXPECT_THROW(file->DropKey(0), ValueError);
  EXPECT_EQ(First(*file, 2), "dd00001");
  // "00000" sorts before all other digits, so this record is the first by "end" from now on. That
  // shows below that writes maintain an added key.
  EXPECT_EQ(file->Write({.key = "99999"}, "zz00000"), kDone);
  // The keys after a dropped one move up: "end" was key 2 and is now key 1.
  file->DropKey(1);
  EXPECT_EQ(file->Definition().keys[1].name, "end");
  file->NameKey(1, "tail");
  file->Close();
  ExpectSound(kRecords + 1);
  file = Open();
  EXPECT_EQ(file->Definition().keys.size(), 2u);
  EXPECT_EQ(file->Definition().keys[1].name, "tail");
  EXPECT_EQ(First(*file, 1), "zz00000");
}

TEST_P(MaintenanceTest, RebuildsKeys) {
  Fill();
  auto file = Open();
  int percent = 0;
  for (int key : {0, 1}) {
    RebuiltKey rebuilt = file->RebuildKey(key, [&](int p) { percent = p; });
    EXPECT_EQ(rebuilt.entries, 300u);
    // Up to 20 records share their letters, which doesn't count as duplicates here.
    EXPECT_EQ(rebuilt.duplicates.size(), 0u);
    EXPECT_EQ(percent, 99);
  }
  EXPECT_EQ(First(*file, 0), "aa00300");
  file->Close();
  ExpectSound(kRecords);
}

TEST_P(MaintenanceTest, PasswordsOpenFilesAndEncipherThem) {
  // False only for "slots", the layout that refuses to encipher its records.
  bool hasBlocks = GetParam().format != KeyedFormat::kKey1 || GetParam().anyLength;
  files_.Create("data", GetParam().Define(5, 60));
  files_.Create("other", GetParam().Define(5, 60));
  auto file = Open();
  EXPECT_THROW(file->SetPassword("twelve chars", false, false), ValueError) << "not alone";
  ASSERT_TRUE(file->TryLockExclusive());
  if (!hasBlocks) EXPECT_THROW(file->SetPassword("twelve chars", false, true), ValueError);
  // The password is set while the file is empty, so all records are written under it.
  file->SetPassword("twelve chars", false, hasBlocks);
  for (int i = 0; i < kRecords; ++i)
    ASSERT_EQ(file->Write({.key = KeyOf(i)}, "plainly readable"), kDone);
  auto other = files_.Open(File::Open("other"));
  ASSERT_TRUE(other->TryLockExclusive());
  // The second file never sees the password itself, but must open with the same one below.
  other->CopyPassword(*file);
  ASSERT_EQ(other->Write({.key = "00001"}, "plainly readable"), kDone);
  file->Close();
  other->Close();
  if (hasBlocks) EXPECT_EQ(ReadWholeFile("data").find("plainly"), std::string::npos);

  for (const char* name : {"data", "other"}) {
    EXPECT_EQ(CheckKeyedFile(name, "twelve chars").faults, std::vector<std::string>());
    KeyedFiles elsewhere;
    int asked = 0;
    // The first answer is wrong in its last letter, the second is right, and the third gives up.
    // So the first opening asks twice, the next one not at all, and the one after ForgetPasswords
    // fails.
    auto ask = [&]() -> std::optional<std::string> {
      if (++asked == 3) return std::nullopt;
      return asked == 1 ? "twelve chart" : "twelve chars";
    };
    EXPECT_EQ(First(*elsewhere.Open(File::Open(name), ask), 0), "plainly readable");
    EXPECT_EQ(First(*elsewhere.Open(File::Open(name), ask), 0), "plainly readable");
    EXPECT_EQ(asked, 2) << "it remembers";
    elsewhere.ForgetPasswords();
    EXPECT_THROW(elsewhere.Open(File::Open(name), ask), ValueError);
  }
}

// The contents of damaged files are compared elsewhere. Here, nothing may be missing.
TEST_P(MaintenanceTest, ARepairedFileHasAllThatItHad) {
  Fill();
  auto file = Open();
  ASSERT_TRUE(file->TryLockExclusive());
  int free = 1;
  while (file->ReadItem(free)) ++free;
  EXPECT_TRUE(file->WriteItem(free, "kept"));
  EXPECT_THROW(RepairKeyedFile("data"), OsError) << "another program has it open";
  file->Close();
  const RepairReport report = RepairKeyedFile("data");
  EXPECT_EQ(report.records, uint64_t{kRecords});
  EXPECT_EQ(report.expected, uint64_t{kRecords});
  // Both counts are unsigned, so a sum of 0 means that each is 0.
  EXPECT_EQ(report.unreadable + report.refused, 0u);
  EXPECT_THROW(RepairKeyedFile("data"), OsError) << "it would replace the damaged file";
  ExpectSound(kRecords);
  file = Open();
  EXPECT_EQ(file->Definition().keys[1].name, "letters");
  EXPECT_EQ(file->ReadItem(free), "kept");
  EXPECT_EQ(First(*file, 0), "aa00300");
  file->Close();

  files_.Create("locked", GetParam().Define(5, 60));
  file = files_.Open(File::Open("locked"));
  ASSERT_TRUE(file->TryLockExclusive());
  file->SetPassword("twelve chars", false,
                    GetParam().format != KeyedFormat::kKey1 || GetParam().anyLength);
  ASSERT_EQ(file->Write({.key = "00001"}, "plainly readable"), kDone);
  file->Close();
  EXPECT_THROW(RepairKeyedFile("locked"), ValueError) << "without its password";
  EXPECT_EQ(RepairKeyedFile("locked", "twelve chars").records, 1u);
  EXPECT_EQ(CheckKeyedFile("locked", "twelve chars").faults, std::vector<std::string>());

  // The repaired file also replaces the one to which a link leads.
  std::filesystem::create_directory("there");
  // The damaged file of the first repair stays behind in the old folder. It would otherwise block
  // the repair of "there/data".
  std::filesystem::rename("data", "there/data");
  std::filesystem::create_symlink("there/data", "data");
  EXPECT_EQ(RepairKeyedFile("data").records, uint64_t{kRecords});
  EXPECT_TRUE(std::filesystem::is_symlink("data"));
  // The damaged file is kept beside the real file, not beside the link.
  EXPECT_TRUE(std::filesystem::exists("there/data.damaged"));

  // Another user's link doesn't lead to a file that only this user may change.
  if (geteuid() != 0) return;
  constexpr uid_t kOther = 64001;
  // Removed so that the next refusal can only be due to the owner of the link.
  std::filesystem::remove("there/data.damaged");
  // lchown changes the owner of the link itself, not that of the file it leads to.
  ASSERT_EQ(lchown("data", kOther, kOther), 0);
  EXPECT_THROW(RepairKeyedFile("data"), OsError);
  EXPECT_FALSE(std::filesystem::exists("there/data.damaged"));
}

// The number of a deleted invoice still exists on paper, so it must not be reused.
TEST_P(MaintenanceTest, ARepairedFileGivesNoNumberAgain) {
  KeyedDefinition d = GetParam().Define(5, 60);
  // Four zeros in a record ask for the next number, so the three records below get 0001 to 0003.
  d.keys.push_back({"number", {{0, 0, 4, '0', kAutoZeros}}});
  files_.Create("data", d);
  auto file = Open();
  for (const char* key : {"1", "2", "3"}) ASSERT_EQ(file->Write({.key = key}, "0000"), kDone);
  // The highest number left in the file is 0002. A repair that only counted on from there would
  // give 0003 again.
  ASSERT_EQ(file->Remove({.key = "3"}), kDone);
  file->Close();
  EXPECT_EQ(RepairKeyedFile("data").records, 2u);
  file = Open();
  ASSERT_EQ(file->Write({.key = "4"}, "0000"), kDone);
  std::string_view data;
  ASSERT_EQ(file->Read({.key = "4"}, data), kDone);
  EXPECT_EQ(data, "0004");
}

// Each operation is atomic: after a kill, it is complete, or the file is unchanged.
TEST_P(MaintenanceTest, SurvivesKills) {
  Fill();
  auto before = Open();
  before->Close();
  // Runs in a process of its own, with its own KeyedFiles. A result of 1 means that the lock
  // wasn't free, which fails the test.
  auto work = [this](int kind) {
    KeyedFiles files;
    auto file = files.Open(File::Open("data"));
    if (!file->TryLockExclusive()) return 1;
    if (kind == 0) file->RebuildKey(1);
    if (kind == 1) file->AddKey({"end", {{0, 2, 5, 0, 0}}});
    if (kind == 2) file->DropKey(1);
    if (kind == 3) file->Purge();
    file->Close();
    return 0;
  };
  for (int kind = 0; kind < 4; ++kind) {
    int step = IsLongRun() ? 1 : 9;
    // Moves the kill to a later write each time, until the operation ends before it and returns 0.
    // Both steps are odd, so write % 2 alternates.
    for (int write = 1, status = -1; status != 0; write += step) {
      status = InOtherProcess([&] {
        KillAtWrite(write, write % 2);
        return work(kind);
      });
      ASSERT_TRUE(status == 0 || status == -SIGKILL);
      CheckReport report = CheckKeyedFile("data");
      EXPECT_EQ(report.faults, std::vector<std::string>()) << kind << " write " << write;
      EXPECT_TRUE(report.records == kRecords || (kind == 3 && report.records == 0));
      // Purge comes last because nothing brings the records back. Once it has emptied the file,
      // the test is over.
      if (HasFailure() || report.records == 0) return;
      // The operation may have taken effect before the kill. It is then undone, so that each round
      // begins with the same two keys. A rebuild leaves nothing to undo.
      if (kind == 2 && report.keys == 1) {
        auto file = Open();
        file->TryLockExclusive();
        file->AddKey({"letters", {{0, 0, 2, 0, 0}}});
      } else if (kind == 1 && report.keys == 3) {
        auto file = Open();
        file->TryLockExclusive();
        file->DropKey(2);
      }
    }
  }
}

// The layout's name ends the name of each test, as in Layouts/MaintenanceTest.RebuildsKeys/ky2.
INSTANTIATE_TEST_SUITE_P(Layouts, MaintenanceTest, kAllLayouts, NameOf);

}  // namespace
}  // namespace vlt
