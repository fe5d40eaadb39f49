// On a full disk, a statement reports the error at once, and data whose space was already allocated
// can be written.
#include "keyed/full_disk.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <fstream>
#include <random>
#include <sstream>

#include "keyed/check/check.h"
#include "keyed/keyed_file.h"
#include "keyed/layouts.h"
#include "platform/clock.h"
#include "platform/disk_room.h"
#include "platform/scratch.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

class FullDiskTest : public ScratchFolder, public testing::WithParamInterface<Layout> {
 protected:
  static constexpr size_t kSize = 900;

  static void Create() { KeyedFiles().Create("F", GetParam().Define(8, 1000)); }

  static int Write(KeyedFile& file, int key, char content = 'x') {
    try {
      EXPECT_EQ(file.Write({.key = std::to_string(key)}, std::string(kSize, content)),
                KeyedAnswer::kDone);
      return 0;
    } catch (const OsError& e) {
      return e.number;
    }
  }

  static void ExpectRecords(const std::string& contents) {
    EXPECT_EQ(CheckKeyedFile("F").faults, std::vector<std::string>());
    KeyedFiles files;
    auto file = files.Open(File::Open("F"));
    EXPECT_EQ(file->Records(), contents.size());
    std::string_view data;
    for (size_t i = 0; i < contents.size(); ++i) {
      ASSERT_EQ(file->Read({.key = std::to_string(i)}, data), KeyedAnswer::kDone) << i;
      ASSERT_EQ(data, std::string(kSize, contents[i])) << i;
    }
  }

  void TearDown() override { RefuseRoom(false); }
};

// Some disks report an error even for data whose space is allocated.
TEST_P(FullDiskTest, TakesWhatHasItsPlaceAlready) {
  Create();
  KeyedFiles files;
  auto file = files.Open(File::Open("F"));
  ASSERT_TRUE(file->TryLockExclusive());
  std::string contents;
  for (; contents.size() < 300; contents += 'x')
    ASSERT_EQ(Write(*file, static_cast<int>(contents.size())), 0);
  bool tellsGaps = true;
  ForEachGap(file->SystemFile().Descriptor(), 0, 4096,
             [&](uint64_t, uint64_t) { tellsGaps = false; });
  if (!tellsGaps) GTEST_SKIP() << "this file system doesn't tell what has its place";
  RefuseRoom(true);
  int answer = 0;
  for (int key = 300; answer == 0 && key < 3000; ++key)
    if ((answer = Write(*file, key)) == 0) contents += 'x';
  EXPECT_EQ(answer, kOsDiskFull);
  EXPECT_EQ(Write(*file, 7, 'y'), 0);
  contents[7] = 'y';
  file->Close();
  ExpectRecords(contents);
}

// Sends this process the signal by which the system reports that the disk refuses a change of a
// memory-mapped page of the file. Returns false if the file has fewer pages.
bool RefusePage(int number) {
  std::ifstream maps("/proc/self/maps");
  for (std::string line; std::getline(maps, line);) {
    uintptr_t begin = 0, end = 0;
    char dash;
    if (!line.ends_with("/F") || !(std::istringstream(line) >> std::hex >> begin >> dash >> end))
      continue;
    siginfo_t info = {};
    info.si_code = BUS_ADRERR;
    info.si_addr = reinterpret_cast<void*>(begin + static_cast<uintptr_t>(number) * 4096);
    if (reinterpret_cast<uintptr_t>(info.si_addr) >= end) return false;
    EXPECT_EQ(syscall(SYS_rt_tgsigqueueinfo, getpid(), gettid(), SIGBUS, &info), 0);
    return true;
  }
  return false;
}

TEST_P(FullDiskTest, EmptiesNoFileThatItSaysItCannot) {
  Create();
  KeyedFiles files;
  auto file = files.Open(File::Open("F"));
  for (int i = 0; i < 20; ++i) ASSERT_EQ(Write(*file, i), 0);
  file->Close();
  file = files.Open(File::Open("F"));
  ASSERT_TRUE(file->TryLockExclusive());
  RefuseRoom(true);
  EXPECT_EQ(OsNumberOf([&] { file->Purge(); }), kOsDiskFull);
  RefuseRoom(false);
  ASSERT_EQ(Write(*file, 0), 0);
  {
    DiskRecord record;
    record.lookAtMemory = [] { RefusePage(0); };  // the space was allocated, and is revoked
    EXPECT_EQ(OsNumberOf([&] { file->Purge(); }), kOsDiskFull);
  }
  file->Close();
  ExpectRecords(std::string(20, 'x'));
}

// If a copy shares its disk blocks with the file, each changed page needs a new block, whatever was
// allocated. The disk can refuse this once, or permanently.
TEST_P(FullDiskTest, KeepsWhatCountsWhenAPageIsRefused) {
  Create();
  KeyedFiles files;
  auto file = files.Open(File::Open("F"));
  std::string contents(12, 'x');
  for (int i = 0; i < 12; ++i) ASSERT_EQ(Write(*file, i), 0);
  DiskRecord record;
  int refused = 0;
  for (const bool staysFull : {false, true}) {
    bool isThere = true;
    for (int page = 0; isThere; ++page) {
      for (int change = 1, seen = change; isThere && seen >= change; ++change) {
        seen = 0;
        record.lookAtMemory = [&] {
          if (++seen == change || (staysFull && seen > change)) isThere = RefusePage(page);
        };
        const size_t key = static_cast<size_t>(page + change) % contents.size();
        const char content = static_cast<char>('A' + change % 26);
        const int answer = Write(*file, static_cast<int>(key), content);
        record.lookAtMemory = nullptr;
        if (answer == 0) contents[key] = content;
        refused += answer != 0;
        KeyedFiles others;
        auto other = others.Open(File::Open("F"));
        std::string_view data;
        for (size_t i = 0; i < contents.size(); ++i) {
          ASSERT_EQ(other->Read({.key = std::to_string(i)}, data), KeyedAnswer::kDone);
          ASSERT_EQ(data, std::string(kSize, contents[i])) << page << ' ' << change << ' ' << i;
        }
      }
    }
  }
  EXPECT_GT(refused, 0);
  file->Close();
  ExpectRecords(contents);
}

// Changes that find no space among the pending ones are written again when these are saved,
// wherever that happens.
TEST_P(FullDiskTest, WritesTransactionsOnceMore) {
  Create();
  KeyedFiles files;
  auto file = files.Open(File::Open("F"));
  std::string contents(200, 'x');
  for (int i = 0; i < 300; ++i) ASSERT_EQ(Write(*file, i), 0);
  for (int i = 200; i < 300; ++i)
    file->Remove({.key = std::to_string(i)});  // changes need other pages
  file->Close();
  file = files.Open(File::Open("F"));
  ASSERT_EQ(Write(*file, 0), 0);  // there is space for only a few changes now
  RefuseRoom(true);
  int refused = 0;
  constexpr int kRounds = 300;
  std::mt19937 random(1);
  for (int round = 0; round < kRounds; ++round) {
    uint32_t key = random();
    const auto write = [&, content = static_cast<char>('A' + round % 26)] {
      key = random() % 200;
      ASSERT_EQ(Write(*file, static_cast<int>(key), content), 0);
      contents[key] = content;
    };
    for (uint32_t waiting = random() % 3; waiting > 0; --waiting) write();
    const std::string before = contents;
    file->BeginTransaction();
    for (uint32_t changes = 1 + random() % 14; changes > 0; --changes) write();
    bool counts = true;
    try {
      KeyedFile::CommitTogether({file.get()});
    } catch (const OsError& e) {
      EXPECT_EQ(e.number, kOsDiskFull);
      counts = false;
      contents = before;
      ++refused;
    }
    file->EndTransaction(counts);
  }
  EXPECT_LT(refused, kRounds / 2);
  RefuseRoom(false);
  file->Close();
  ExpectRecords(contents);
}

// Btrfs takes a long time to report that it is full, and requires space where none is needed.
TEST_P(FullDiskTest, WaitsForNoBtrfs) {
  if (!IsLongRun() && GetParam().format != KeyedFormat::kKey2) GTEST_SKIP();
  const bool isPossible = OnBtrfs(120, [] {
    alarm(60);
    for (const bool isAlone : {true, false}) {
      Create();
      KeyedFiles files;
      auto file = files.Open(File::Open("F"));
      if (isAlone) file->TryLockExclusive();
      std::string contents;
      for (; contents.size() < 50; contents += 'x') Write(*file, static_cast<int>(contents.size()));
      FillDisk();
      for (int i = 0; i < 5; ++i) {
        EXPECT_EQ(Write(*file, i, 'y'), 0);
        contents[static_cast<size_t>(i)] = 'y';
      }
      file->Close();
      ExpectRecords(contents);

      // Now there is no space for pending changes.
      file = files.Open(File::Open("F"));
      if (isAlone) file->TryLockExclusive();
      const int64_t start = Ticks();
      for (int i = 0; i < 200; ++i) EXPECT_EQ(Write(*file, 1000 + i), kOsDiskFull);
      EXPECT_LT(Ticks() - start, 2000);
      std::filesystem::remove("filler");
      EXPECT_EQ(Write(*file, 50), 0);
      file->Close();
      ExpectRecords(contents + 'x');
      std::filesystem::remove("F");
    }
  });
  if (!isPossible) GTEST_SKIP() << "no disk of its own";
}

INSTANTIATE_TEST_SUITE_P(Layouts, FullDiskTest, kAllLayouts, NameOf);

}  // namespace
}  // namespace vlt
