// A transaction over several files, ended by a kill at each of its changes or by a power cut at any moment: it is in
// all of them or in none.
#include <gtest/gtest.h>

#include "keyed/check/check.h"
#include "keyed/disk.h"
#include "keyed/keyed_file.h"
#include "keyed/layouts.h"
#include "platform/folder.h"
#include "platform/other_process.h"
#include "platform/scratch.h"

namespace vlt {
namespace {

const std::vector<std::string> kNames = {"A", "B", "C"};

class TransactionTest : public ScratchFolder {
 protected:
  static void Create() {
    KeyedFiles files;
    for (const std::string& name : kNames) {
      if (FindFile(name)) EraseFile(name);
      files.Create(name, Layout{"", KeyedFormat::kKey2, false}.Define(8, 100));
    }
  }

  // Some records first, so that live pages are there; then the transaction. isDone: it was reported as saved.
  static void Work(const std::function<void()>& begins, const std::function<void()>& isDone) {
    KeyedFiles files;
    std::vector<std::unique_ptr<KeyedFile>> open;
    std::vector<KeyedFile*> all;
    for (const std::string& name : kNames) {
      open.push_back(files.Open(File::Open(name)));
      all.push_back(open.back().get());
      all.back()->Write({.key = "first"}, "x");
    }
    begins();
    for (KeyedFile* file : all) {
      file->BeginTransaction();
      for (const char* key : {"1", "2"}) file->Write({.key = key}, "booked");
    }
    KeyedFile::CommitTogether(all);
    for (KeyedFile* file : all) file->EndTransaction(true);
    isDone();
    for (KeyedFile* file : all) file->Write({.key = "later"}, "x");
  }

  // How many of the files have it. They are looked at in different orders.
  static size_t FilesWithIt(size_t first) {
    size_t count = 0;
    KeyedFiles files;
    std::string_view data;
    for (size_t i = 0; i < kNames.size(); ++i) {
      auto file = files.Open(File::Open(kNames[(first + i) % kNames.size()]));
      const bool has = file->Read({.key = "1"}, data) == KeyedAnswer::kDone;
      EXPECT_EQ(file->Read({.key = "2"}, data) == KeyedAnswer::kDone, has);
      count += has;
      EXPECT_EQ(file->Write({.key = "after"}, "x"), KeyedAnswer::kDone);
    }
    for (const std::string& name : kNames)
      EXPECT_EQ(CheckKeyedFile(name).faults, std::vector<std::string>());
    return count;
  }
};

TEST_F(TransactionTest, IsInAllFilesOrNoneAfterAKill) {
  std::map<size_t, int> seen;
  for (int at = 1, status = -1; status != 0; at += IsLongRun() ? 1 : 3) {
    Create();
    status = InOtherProcess([&] {
      Work([&] { KillAtWrite(at, at % 2); }, [] {});
      return 0;
    });
    ASSERT_TRUE(status == 0 || status == -SIGKILL) << status;
    const size_t files = FilesWithIt(static_cast<size_t>(at));
    ++seen[files];
    ASSERT_TRUE(files == 0 || files == kNames.size()) << files << " after a kill at change " << at;
  }
  EXPECT_EQ(seen.size(), 2u);
}

TEST_F(TransactionTest, IsInAllFilesOrNoneAfterAPowerCut) {
  Create();
  std::map<std::string, FileOnDisk> before;
  std::vector<DiskEvent> events;
  size_t done = 0;
  {
    DiskRecord record;
    MemoryOnDisk memory(record, kNames);
    for (const std::string& name : kNames) before.emplace(name, ReadWholeFile(name));
    Work([] {},
         [&] {
           MemoryChanged();
           done = record.events.size();
         });
    events = record.events;
  }
  std::mt19937 random(7);
  for (int cuts = IsLongRun() ? 2000 : 100; cuts > 0 && !HasFailure(); --cuts) {
    const size_t count = random() % (events.size() + 1);
    const unsigned written = std::array{0, 10, 50, 90, 100}[random() % 5];
    auto disk = before;
    for (size_t i = 0; i < count; ++i) disk.at(events[i].file).Apply(events[i], written, random);
    for (auto& [name, file] : disk) WriteWholeFile(name, file.OnDisk());
    const size_t files = FilesWithIt(random());
    EXPECT_TRUE(files == kNames.size() || (files == 0 && count < done))
        << files << " files after " << count << " of " << events.size() << " events, " << written
        << " % written";
  }
}

}  // namespace
}  // namespace vlt
