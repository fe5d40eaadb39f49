// A keyed file in use is renamed, linked, copied, replaced and truncated like any other file. No
// change that was reported as written is lost.
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <fstream>

#include "keyed/check/check.h"
#include "keyed/full_disk.h"
#include "keyed/keyed_file.h"
#include "keyed/layouts.h"
#include "platform/folder.h"
#include "platform/other_process.h"
#include "platform/scratch.h"
#include "platform/whole_file.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

namespace fs = std::filesystem;

class PlainFileTest : public ScratchFolder, public testing::WithParamInterface<Layout> {
 protected:
  PlainFileTest() { Create(); }

  void Create() { files_.Create("F", GetParam().Define(8, 100)); }

  static std::unique_ptr<KeyedFile> Open(KeyedFiles& files, const char* name = "F") {
    return files.Open(File::Open(name));
  }

  static void Write(KeyedFile& file, int first, int count = 1) {
    for (int i = first; i < first + count; ++i)
      ASSERT_EQ(file.Write({.key = std::to_string(i)}, "record " + std::to_string(i)),
                KeyedAnswer::kDone);
  }

  // Writes records in a second program, which closes the file.
  static void WriteElsewhere(const char* name, int first, int count = 1) {
    EXPECT_EQ(InOtherProcess([&] {
                KeyedFiles files;
                Write(*Open(files, name), first, count);
                return HasFailure();
              }),
              0);
  }

  // Writes records in a second program, which is killed afterwards.
  static void WriteAndDie(const char* name, int first, int count, int pauseAfter = 0) {
    EXPECT_EQ(InOtherProcess([&] {
                KeyedFiles files;
                auto file = Open(files, name);
                Write(*file, first, pauseAfter ? pauseAfter : count);
                if (pauseAfter) {
                  while (!file->Flush()) usleep(50000);
                  Write(*file, first + pauseAfter, count - pauseAfter);
                }
                return kill(getpid(), SIGKILL);
              }),
              -SIGKILL);
  }

  // Checks the file and returns the number of its records.
  uint64_t RecordsOf(const char* name) {
    EXPECT_EQ(CheckKeyedFile(name).faults, std::vector<std::string>());
    return InOtherProcess([&] {
      KeyedFiles files;
      auto file = Open(files, name);
      uint64_t count = 0;
      std::string_view data;
      while (file->Read({}, data) == KeyedAnswer::kDone) ++count;
      return static_cast<int>(count == file->Records() ? count : 255);
    });
  }

  // Returns the number of files in the folder. Keyed files have no companion files, whether they
  // are open or not.
  static int FilesHere() {
    return static_cast<int>(std::distance(fs::directory_iterator("."), fs::directory_iterator()));
  }

  KeyedFiles files_;
};

TEST_P(PlainFileTest, IsRenamedOrLinkedWhileOpen) {
  for (const bool isLink : {false, true}) {
    SCOPED_TRACE(isLink);
    auto file = Open(files_);
    Write(*file, 1);
    EXPECT_EQ(FilesHere(), 1);
    if (isLink)
      fs::create_hard_link("F", "G");
    else
      fs::rename("F", "G");
    WriteElsewhere("G", 2);
    Write(*file, 3);
    file->Close();
    EXPECT_EQ(RecordsOf("G"), 3u);
    fs::remove("G");
    fs::remove("F");
    Create();
  }
}

TEST_P(PlainFileTest, IsReplacedWhileOpen) {
  auto file = Open(files_);
  Write(*file, 1, 5);
  fs::copy_file("F", "N");
  fs::rename("N", "F");
  WriteAndDie("F", 6, 3);
  file->Close();
  EXPECT_EQ(RecordsOf("F"), 8u);
}

TEST_P(PlainFileTest, LeavesNothingToTheNextOfItsName) {
  WriteAndDie("F", 1, 100);
  fs::remove("F");
  Create();
  EXPECT_EQ(RecordsOf("F"), 0u);
}

// A copy is like the state after a regular restart of the machine: it has all bytes, but no shared
// memory.
TEST_P(PlainFileTest, IsCopiedAfterAKill) {
  WriteAndDie("F", 1, 200, 5);
  fs::copy_file("F", "G");
  EXPECT_EQ(RecordsOf("F"), 200u);
  EXPECT_EQ(RecordsOf("G"), 200u);
  WriteAndDie("G", 1000, 20);
  WriteAndDie("G", 1020, 20);
  EXPECT_EQ(RecordsOf("G"), 240u);
}

TEST_P(PlainFileTest, IsRestoredWhileOpen) {
  auto file = Open(files_);
  Write(*file, 1, 5);
  fs::copy_file("F", "N");
  Write(*file, 100, 500);
  for (int i = 0; i < 30 && !file->Flush(); ++i) usleep(50000);
  fs::copy_file("N", "F", fs::copy_options::overwrite_existing);
  Write(*file, 1000);
  file->Close();
  EXPECT_EQ(RecordsOf("F"), 6u);
}

// The process is killed at each change of a save. No data of the newer file may get into the
// restored older one.
TEST_P(PlainFileTest, IsRestoredAfterAKill) {
  WriteElsewhere("F", 1, 5);
  fs::copy_file("F", "backup");
  for (int kill = 1, status = -1; status != 0; ++kill) {
    SCOPED_TRACE(kill);
    status = InOtherProcess([&] {
      KeyedFiles files;
      auto file = Open(files);
      Write(*file, 100, 60);
      KillAtWrite(kill, kill % 2 == 0);
      file->Close();
      return HasFailure();
    });
    ASSERT_TRUE(status == 0 || status == -SIGKILL) << status;
    EXPECT_EQ(FilesHere(), 2);
    fs::copy_file("backup", "F", fs::copy_options::overwrite_existing);
    ASSERT_EQ(RecordsOf("F"), 5u);
  }
}

// A process that can write the file, but not create others in the folder, is killed while it works.
TEST_P(PlainFileTest, NeedsNoRightsInItsFolder) {
  if (getuid() != 0) GTEST_SKIP() << "only root can be somebody else";
  fs::permissions(".", fs::perms(0755));
  fs::permissions("F", fs::perms(0666));
  for (int kill = 1, count = 0; kill < 400; kill += 67) {
    SCOPED_TRACE(kill);
    EXPECT_EQ(InOtherProcess([&] {
                if (setuid(65534) != 0) return 9;
                KeyedFiles files;
                auto file = Open(files);
                Write(*file, count, 20);
                KillAtWrite(kill, kill % 2 == 0);
                for (int i = 0;; ++i) Write(*file, 1000 + i % 50);
              }),
              -SIGKILL);
    count += 20;
    EXPECT_EQ(FilesHere(), 1);
    EXPECT_GE(RecordsOf("F"), static_cast<uint64_t>(count));
  }
}

TEST_P(PlainFileTest, IsCutOffWhileOpen) {
  auto file = Open(files_);
  Write(*file, 1, 100);
  fs::resize_file("F", 0);
  for (int tries = 0; tries < 2; ++tries) try {
      file->Write({.key = "z"}, "z");
      ADD_FAILURE();
    } catch (const ValueError& e) {
      EXPECT_EQ(e.error, kBlockCutOff);
    }
}

TEST_P(PlainFileTest, TakesOneDescriptor) {
  auto file = Open(files_);
  Write(*file, 1);
  EXPECT_EQ(InOtherProcess([] {
              KeyedFiles files;
              const int next = dup(0);
              close(next);
              auto other = Open(files);
              Write(*other, 2);
              const int after = dup(0);
              return after - next;
            }),
            1);
  Write(*file, 3);
  file->Close();
  EXPECT_EQ(RecordsOf("F"), 3u);
}

TEST_P(PlainFileTest, KeepsWhatItTookWhenTheDiskIsFull) {
  const bool isPossible = OnSmallDisk(8, [&] {
    Create();
    KeyedFiles files;
    auto file = Open(files);

    // There is space for some pages, but not for everything that the first record allocates.
    const auto size = fs::file_size("F");
    FillDisk();
    fs::resize_file("filler", fs::file_size("filler") - 65536);
    EXPECT_EQ(OsNumberOf([&] { file->Write({.key = "0"}, "refused"); }), kOsDiskFull);
    EXPECT_EQ(fs::file_size("F"), size);
    fs::remove("filler");

    Write(*file, 0, 20);
    FillDisk();
    int written = 20;
    try {
      for (; written < 3000; ++written)
        file->Write({.key = std::to_string(written)}, std::string(100, 'x'));
      ADD_FAILURE() << "the disk should be full";
    } catch (const OsError& e) {
      EXPECT_EQ(e.number, kOsDiskFull);
    }
    EXPECT_EQ(file->Remove({.key = "3"}), KeyedAnswer::kDone);
    EXPECT_EQ(file->Write({.key = "4"}, "rewritten"), KeyedAnswer::kDone);
    file->Close();
    EXPECT_EQ(RecordsOf("F"), static_cast<uint64_t>(written - 1) % 256);

    // A transaction without disk space changes nothing, and can be retried.
    fs::remove("filler");
    file = Open(files);
    Write(*file, 1);
    const uint64_t before = file->Records();
    FillDisk();
    file->BeginTransaction();
    for (int i = 0; i < 500; ++i)
      file->Write({.key = "t" + std::to_string(i)}, std::string(100, 'x'));
    EXPECT_EQ(OsNumberOf([&] { KeyedFile::CommitTogether({file.get()}); }), kOsDiskFull);
    fs::remove("filler");
    KeyedFile::CommitTogether({file.get()});
    file->EndTransaction(true);
    EXPECT_EQ(file->Records(), before + 500);
  });
  if (!isPossible) GTEST_SKIP() << "no disk of its own";
}

// Each process has a file of its own, which keeps its allocated space for a while. Together they
// fill the disk.
void FillDiskAlone(const Layout& layout) {
  constexpr int kWriters = 4;
  void* memory = mmap(nullptr, 4096, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  auto* written = new (memory) std::atomic<int>[kWriters]();
  for (int writer = 0; writer < kWriters; ++writer)
    KeyedFiles().Create("F" + std::to_string(writer), layout.Define(8, 1000));
  for (int writer = 0; writer < kWriters; ++writer) {
    if (fork() != 0) continue;
    _exit(InOtherProcess([&] {
      const std::string name = "F" + std::to_string(writer);
      KeyedFiles files;
      auto file = files.Open(File::Open(name));
      if (!file->TryLockExclusive()) return 1;
      const int number = OsNumberOf([&] {
        for (;; ++written[writer])
          file->Write({.key = std::to_string(written[writer])}, std::string(700, 'x'));
      });
      if (number != kOsDiskFull) return 2;
      file->Close();
      return 0;
    }));
  }
  for (int status; wait(&status) > 0;) EXPECT_EQ(status, 0);
  int all = 0;
  for (int writer = 0; writer < kWriters; ++writer) {
    const std::string name = "F" + std::to_string(writer);
    EXPECT_EQ(CheckKeyedFile(name).faults, std::vector<std::string>());
    KeyedFiles files;
    EXPECT_EQ(files.Open(File::Open(name))->Records(), static_cast<uint64_t>(written[writer]));
    all += written[writer];
  }
  EXPECT_GT(all, 5000);
}

TEST_P(PlainFileTest, KeepsWhatItTookAloneWhenTheDiskIsFull) {
  if (!OnSmallDisk(24, [] { FillDiskAlone(GetParam()); })) GTEST_SKIP() << "no disk of its own";
}

// Btrfs takes a long time to report that it is full.
TEST_P(PlainFileTest, KeepsWhatItTookAloneWhenABtrfsIsFull) {
  if (!IsLongRun()) GTEST_SKIP();
  if (!OnBtrfs(150, [] { FillDiskAlone(GetParam()); })) GTEST_SKIP() << "no disk of its own";
}

// Anyone with write access to the file can write any number after its data.
TEST_P(PlainFileTest, ClaimsNoRoomForADamagedNumber) {
  constexpr int kBanksAt = 84;
  WriteAndDie("F", 1, 20);
  const std::string content = ReadWholeFile("F");
  const size_t head = content.find("[Vltliv]");
  ASSERT_LT(head, content.size());
  std::fstream("F").seekp(static_cast<std::streamoff>(head) + kBanksAt).write("\1\0\1", 4);
  EXPECT_EQ(InOtherProcess([&] {
              KeyedFiles files;
              auto file = Open(files);
              Write(*file, 21);
              struct stat status;
              stat("F", &status);
              return status.st_blocks * 512 < (8 << 20) ? 0 : 1;
            }),
            0);
  EXPECT_EQ(RecordsOf("F"), 21u);
}

INSTANTIATE_TEST_SUITE_P(Layouts, PlainFileTest, kAllLayouts, NameOf);

}  // namespace
}  // namespace vlt
