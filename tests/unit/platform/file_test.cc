/*
 * Tests how files are locked, created, erased and opened with few rights. Many checks need a
 * second process, because a lock or a sudden death shows its effect only there. InOtherProcess
 * runs a function in such a process and gives back its result, or the negative number of the
 * signal that ended it. The scratch folder is the current folder, so short names are enough.
 */
#include "platform/file.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/stat.h>

#include "platform/other_process.h"
#include "platform/scratch.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

void Make(std::string_view name, std::string_view content) {
  File file = File::Create(name);
  file.Write(0, content);
  file.Publish();
}

// Gives 0 if the file could be opened, otherwise the number of the error. The file is closed again
// at once, so a successful attempt leaves nothing in the way of the next check.
int OpenElsewhere(std::string_view name, Sharing sharing) {
  return InOtherProcess(
      [&] { return OsNumberOf([&] { File::Open(name, Access::kReadWrite, sharing); }); });
}

using FileTest = ScratchFolder;

TEST_F(FileTest, IsSharedOrHeldAloneBetweenProcesses) {
  Make("data", "abc");
  File mine = File::Open("data");
  EXPECT_EQ(OpenElsewhere("data", Sharing::kShared), 0);
  EXPECT_EQ(OpenElsewhere("data", Sharing::kExclusive), kOsBusy);

  File second = File::Open("data");
  EXPECT_FALSE(mine.TryLockExclusive()) << "a second channel of this process counts too";
  EXPECT_EQ(OpenElsewhere("data", Sharing::kShared), 0) << "a refused wish changes nothing";
  // TryLockExclusive succeeds below only because this channel is gone.
  second.Close();

  EXPECT_TRUE(mine.TryLockExclusive());
  EXPECT_EQ(OpenElsewhere("data", Sharing::kShared), kOsBusy);
  mine.UnlockExclusive();
  EXPECT_EQ(OpenElsewhere("data", Sharing::kShared), 0);
}

TEST_F(FileTest, CannotBeErasedOrRenamedWhileOpen) {
  Make("data", "abc");
  File mine = File::Open("data");
  EXPECT_EQ(InOtherProcess([] { return OsNumberOf([] { EraseFile("data"); }); }), kOsBusy);
  EXPECT_EQ(OsNumberOf([] { RenameFile("data", "other"); }), kOsBusy);
  mine.Close();
  RenameFile("data", "other");
  EraseFile("other");
  EXPECT_FALSE(FindFile("other"));
  EXPECT_EQ(OsNumberOf([] { EraseFile("other"); }), kOsNotFound);
}

TEST_F(FileTest, TellsWhenOneOfSeveralDoesNotReachTheDisk) {
  Make("data", "abc");
  // The null device can't be synced, while data can. The error must therefore come through
  // although the first file is fine.
  File data = File::Open("data"), other = File::Open("/dev/null");
  EXPECT_NE(OsNumberOf([&] { File::SyncAll({&data, &other}); }), 0);
}

TEST_F(FileTest, LocksRegionsBetweenProcessesAndChannels) {
  Make("data", "");
  File mine = File::Open("data"), second = File::Open("data");
  // The lock ends with the temporary File, so each call tests only what mine and second hold.
  auto elsewhere = [](Region region, LockKind kind) {
    return InOtherProcess([&] { return File::Open("data").TryLock(region, kind); });
  };
  // Five bytes from 10 cover 10 to 14. A lock on 14 is thus refused, and one that starts at 15 is
  // granted.
  ASSERT_TRUE(mine.TryLock({10, 5}, LockKind::kExclusive));
  EXPECT_FALSE(elsewhere({14, 1}, LockKind::kShared));
  EXPECT_FALSE(second.TryLock({10, 5}, LockKind::kShared));
  EXPECT_TRUE(elsewhere({15, 5}, LockKind::kExclusive));

  // Asking again for the same region turns the exclusive lock into a shared one, without an unlock
  // in between.
  ASSERT_TRUE(mine.TryLock({10, 5}, LockKind::kShared));
  EXPECT_TRUE(elsewhere({10, 5}, LockKind::kShared));
  EXPECT_FALSE(elsewhere({10, 5}, LockKind::kExclusive));

  // With the classic locks of POSIX, closing any descriptor of a file drops all locks that the
  // process has on it.
  second.Close();
  EXPECT_FALSE(elsewhere({10, 5}, LockKind::kExclusive)) << "closing another channel drops no lock";
  mine.Unlock({10, 5});
  EXPECT_TRUE(elsewhere({10, 5}, LockKind::kExclusive));

  ASSERT_TRUE(mine.TryLock(Region::Gate(), LockKind::kExclusive));
  EXPECT_TRUE(elsewhere({0, 1}, LockKind::kExclusive)) << "the gate is no record";
  EXPECT_FALSE(elsewhere(Region::Gate(), LockKind::kExclusive));
  EXPECT_FALSE(InOtherProcess(
      [] { return File::Open("data").Lock(Region::Gate(), LockKind::kExclusive, 20); }));
  EXPECT_TRUE(elsewhere({uint64_t{1} << 40, ~0u}, LockKind::kExclusive)) << "beyond 4 GB";

  // Earlier versions lock the first byte instead. Both must respect each other.
  auto byEarlier = [&](short type) {
    // This is the real first byte of the file. The region {0, 1} was free while the gate was
    // locked, so it can't stand for the same byte.
    struct flock range = {.l_type = type, .l_whence = SEEK_SET, .l_start = 0, .l_len = 1};
    return fcntl(second.Descriptor(), F_OFD_SETLK, &range) == 0;
  };
  // The lambda refers to second itself, so it uses the descriptor of the newly opened file.
  second = File::Open("data");
  EXPECT_FALSE(byEarlier(F_WRLCK));
  mine.Unlock(Region::Gate());
  EXPECT_TRUE(byEarlier(F_WRLCK));
  EXPECT_TRUE(mine.IsLocked(Region::Gate(), LockKind::kShared));
  // The first byte is still locked through second. If this attempt left part of the gate locked,
  // the last check would fail once that byte is free.
  EXPECT_FALSE(mine.TryLock(Region::Gate(), LockKind::kShared));
  EXPECT_TRUE(byEarlier(F_UNLCK));
  EXPECT_TRUE(elsewhere(Region::Gate(), LockKind::kExclusive))
      << "nothing stays of a lock that failed";
}

TEST_F(FileTest, LosesItsLocksWithItsProcess) {
  Make("data", "");
  EXPECT_EQ(InOtherProcess([] {
              File file = File::Open("data", Access::kReadWrite, Sharing::kExclusive);
              file.TryLock(Region::Gate(), LockKind::kExclusive);
              // The process dies without closing its file, so only the system can release the
              // locks. The write itself doesn't happen, and the size stays 0.
              KillAtWrite(1);
              file.Write(0, "never");
              return 0;
            }),
            -SIGKILL);
  File mine = File::Open("data", Access::kReadWrite, Sharing::kExclusive);
  EXPECT_TRUE(mine.TryLock(Region::Gate(), LockKind::kExclusive));
  EXPECT_EQ(mine.Size(), 0u);
}

TEST_F(FileTest, DiesAtTheWriteThatATestNames) {
  constexpr size_t kPage = 4096;
  Make("data", std::string(2 * kPage, '.'));
  auto write = [] {
    File file = File::Open("data");
    // Each round fills both pages with one letter, so the letters tell which write came last.
    for (int i = 0; i < 4; ++i) file.Write(0, std::string(2 * kPage, 'a' + i));
    return 0;
  };
  EXPECT_EQ(InOtherProcess([&] { return KillAtWrite(3), write(); }), -SIGKILL);
  // The four bytes lie across the border of the pages, two on each side. Death at the third write
  // leaves the b of the second everywhere.
  EXPECT_EQ(File::Open("data").Read(kPage - 2, 4), "bbbb");
  EXPECT_EQ(InOtherProcess([&] { return KillAtWrite(3, true), write(); }), -SIGKILL);
  // With true, the third write stores its first page before the process dies: c up to 4096, and b
  // after it.
  EXPECT_EQ(File::Open("data").Read(kPage - 2, 4), "ccbb") << "it ends between two pages";
}

TEST_F(FileTest, AppearsWholeOrNotAtAll) {
  EXPECT_EQ(InOtherProcess([] {
              File file = File::Create("new");
              file.Write(0, "half");
              // Counting starts after the content is written, so the process dies while it
              // publishes.
              KillAtWrite(1);
              file.Publish();
              return 0;
            }),
            -SIGKILL);
  // The two entries are the folder itself and its parent, so no half-made file has stayed.
  EXPECT_EQ(ListFolder(".").size(), 2u);

  // Both can be created because a name is taken only when its file is published. From then on, a
  // name that differs only in case is refused too.
  File first = File::Create("new"), second = File::Create("NEW");
  first.Write(0, "first");
  first.Publish();
  EXPECT_EQ(OsNumberOf([&] { File::Create("New"); }), kOsExists);
  EXPECT_EQ(File::Open("New").Read(0, 9), "first");
  EXPECT_EQ(OsNumberOf([&] { File::Create("missing/new"); }), kOsNotFound);
}

TEST_F(FileTest, MakesTheBestOfMissingRights) {
  Make("data", "abc");
  // A process that may write to the file takes a lock by which others notice the use.
  File user = File::Open("data", Access::kRead);
  // The file that user has open keeps its lock. Only those who open it from now on find it
  // read-only.
  ASSERT_EQ(chmod("data", 0444), 0);
  auto other = [](auto work) {
    return InOtherProcess([&] {
      // Root has write access to everything, so the process gives up its rights.
      if (getuid() == 0 && setuid(65534) != 0) return 254;
      File file = File::Open("data");
      return static_cast<int>(work(file));
    });
  };
  EXPECT_EQ(other([](File& file) { return file.ReadOnly() && file.Read(0, 9) == "abc"; }), 1);
  EXPECT_EQ(other([](File& file) { return OsNumberOf([&] { file.Write(0, "x"); }); }), kOsBusy);
  EXPECT_EQ(other([](File&) { return OsNumberOf([] { EraseFile("data"); }); }), kOsBusy);
  EXPECT_EQ(other([](File& file) { return file.TryLockExclusive(); }), 0);
  // The system grants a write lock through fcntl only to a descriptor that is open for writing.
  // This one isn't, yet TryLock must succeed, and must still respect the lock that user takes
  // next.
  EXPECT_EQ(other([](File& file) { return file.TryLock({1, 1}, LockKind::kExclusive); }), 1);
  ASSERT_TRUE(user.TryLock({1, 1}, LockKind::kExclusive));
  EXPECT_EQ(other([](File& file) { return file.TryLock({1, 1}, LockKind::kExclusive); }), 0);
  user.Close();
  EXPECT_EQ(other([](File& file) { return file.TryLockExclusive(); }), 1);
}

TEST_F(FileTest, WorksWithDevicesPipesAndFolders) {
  EXPECT_EQ(OsNumberOf([] { File::Open("/dev/full").Write(0, "x"); }), kOsDiskFull);
  EXPECT_EQ(OsNumberOf([] { File::Open("."); }), kOsIsFolder);
  EXPECT_EQ(OsNumberOf([] { File::Open(".", Access::kRead); }), kOsIsFolder);
  ASSERT_EQ(mkfifo("pipe", 0666), 0);
  // Opening a pipe for reading normally waits for a writer. Here the writer comes second in the
  // same thread, so an Open that waited would never return.
  File reader = File::Open("pipe", Access::kRead), writer = File::Open("pipe");
  writer.Write(0, "abc");
  EXPECT_EQ(reader.Read(0, 100), "abc");
}

TEST_F(FileTest, NeverTakesAStandardStream) {
  EXPECT_EQ(InOtherProcess([] {
              // The system gives out the lowest free number, so without special care the file
              // would become 0 or 1, and output meant for the screen would end up in it.
              close(0);
              close(1);
              Make("data", "x");
              return File::Open("data").Descriptor() > 2;
            }),
            1);
}

}  // namespace
}  // namespace vlt
