// Files on the servers of a network, where a name behaves differently while its file is open here. The functions of the
// system are replaced by ones that behave as over NFS or SMB.
#include <fcntl.h>
#include <gtest/gtest.h>
#include <linux/magic.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdarg>
#include <filesystem>
#include <fstream>
#include <functional>
#include <optional>
#include <set>
#include <utility>

#include "platform/crash_safe_file.h"
#include "platform/folder.h"
#include "platform/other_process.h"
#include "platform/scratch.h"
#include "platform/whole_file.h"
#include "platform/write_fault.h"

enum class Server { kNone, kNfs, kSmb };
// Chooses how the replaced functions behave. With kNone they hand their calls to the system
// unchanged.
static Server server = Server::kNone;

// Compares the inode of the path with those of descriptors 3 to 99, which leaves out the standard
// streams. A path that doesn't exist counts as not open, so a rename to a new name goes straight
// through.
static bool IsOpenHere(const char* path) {
  struct stat wanted, status;
  if (stat(path, &wanted) != 0) return false;
  for (int descriptor = 3; descriptor < 100; ++descriptor)
    if (fstat(descriptor, &status) == 0 && status.st_ino == wanted.st_ino) return true;
  return false;
}

// NFS gives an open file that is replaced another name until it is closed. SMB refuses to replace it, but deletes it.
extern "C" int rename(const char* from, const char* to) noexcept {
  if (server != Server::kNone && IsOpenHere(to)) {
    static int count = 0;
    if (server == Server::kSmb) {
      // The name is gone although the call fails. The new content is still there under the name in
      // from, and the old one only through descriptors that are already open.
      unlink(to);
      errno = EACCES;
      return -1;
    }
    // The old file keeps its inode, so open descriptors go on reading it. The counter gives each
    // such file a name of its own in the current folder.
    syscall(SYS_rename, to, (".nfs" + std::to_string(++count)).c_str());
  }
  return static_cast<int>(syscall(SYS_rename, from, to));
}

// What another computer does just before this one replaces a file
static std::function<void()> meanwhile;

extern "C" int renameat2(int fromFolder, const char* from, int toFolder, const char* to,
                         unsigned flags) noexcept {
  if (server == Server::kNone)
    return static_cast<int>(syscall(SYS_renameat2, fromFolder, from, toFolder, to, flags));
  // The function is taken out before it is called, so it runs for one replacement only.
  if (meanwhile) std::exchange(meanwhile, {})();
  // Linux gives this error when a file system doesn't support the flags, so the caller has to
  // replace the file in another way.
  errno = EINVAL;
  return -1;
}

// Over SMB, a lock is in the way even of the descriptor that has it.
static std::set<std::pair<int, off_t>> locks;

extern "C" int fcntl(int descriptor, int command, ...) {
  va_list rest;
  va_start(rest, command);
  void* const argument = va_arg(rest, void*);
  va_end(rest);
  if (server == Server::kSmb && command == F_OFD_SETLK) {
    const auto& range = *static_cast<struct flock*>(argument);
    if (range.l_type == F_UNLCK) {
      locks.erase({descriptor, range.l_start});
    } else if (range.l_type == F_WRLCK && !locks.insert({descriptor, range.l_start}).second) {
      errno = EACCES;
      return -1;
    }
  }
  return static_cast<int>(syscall(SYS_fcntl, descriptor, command, argument));
}

extern "C" int close(int descriptor) {
  // The system soon gives the same number to another file, which would otherwise seem to have
  // these locks already.
  if (server == Server::kSmb)
    std::erase_if(locks, [&](const auto& lock) { return lock.first == descriptor; });
  return static_cast<int>(syscall(SYS_close, descriptor));
}

// Only the type is changed, so code that asks for the kind of file system takes the local disk for
// a server's.
static int OnServer(long result, struct statfs* status) {
  if (server == Server::kNfs) status->f_type = NFS_SUPER_MAGIC;
  if (server == Server::kSmb) status->f_type = SMB2_SUPER_MAGIC;
  return static_cast<int>(result);
}

extern "C" int statfs(const char* path, struct statfs* status) noexcept {
  return OnServer(syscall(SYS_statfs, path, status), status);
}

extern "C" int fstatfs(int descriptor, struct statfs* status) noexcept {
  return OnServer(syscall(SYS_fstatfs, descriptor, status), status);
}

// The system caches what a name refers to. It asks the server when a file is opened.
static std::optional<struct statx> cached;

// While a status is cached, every path relative to the current folder gets it, whichever file it
// names. Tests therefore set it for a single call. Questions about an open descriptor still reach
// the system.
extern "C" int statx(int folder, const char* path, int flags, unsigned wanted,
                     struct statx* status) noexcept {
  if (!cached || folder != AT_FDCWD)
    return static_cast<int>(syscall(SYS_statx, folder, path, flags, wanted, status));
  *status = *cached;
  return 0;
}

namespace vlt {
namespace {

struct FileServerTest : ScratchFolder, testing::WithParamInterface<Server> {
  FileServerTest() {
    server = GetParam();
    locks.clear();
  }
  // This runs before the destructor of ScratchFolder, which thus works with the plain functions of
  // the system again.
  ~FileServerTest() override { server = Server::kNone; }

  // Leaves out the files that the replaced rename keeps for open descriptors, so that a test sees
  // only what the code under test left behind.
  static std::set<std::string> Names() {
    std::set<std::string> names;
    for (const auto& entry : std::filesystem::directory_iterator("."))
      if (const std::string name = entry.path().filename(); !name.starts_with(".nfs"))
        names.insert(name);
    return names;
  }
};

TEST_P(FileServerTest, AFileThatIsReplacedIsNeverLost) {
  WriteWholeFile("program", "old");
  WriteWholeFile("program", "new");
  EXPECT_EQ(ReadWholeFile("program"), "new");
  // The file to be replaced stays open in page, which is the case in which both kinds of server
  // differ from a local disk.
  ReplacementFile page(File::Open("program", Access::kReadWrite, Sharing::kExclusive), "program");
  page.file.Write(0, "newest");
  page.TakePlace();
  page.file.Close();
  EXPECT_EQ(ReadWholeFile("program"), "newest");
  EXPECT_EQ(Names(), std::set<std::string>{"program"});
}

TEST_P(FileServerTest, AFileTakesManyChangesInItsMiddle) {
  std::string text(20'000, 'x');
  WriteWholeFile("document", text);
  {
    CrashSafeFile document("document", *FindFile("document"));
    for (int i = 0; i < 9; ++i) {
      // Start and end are equal, so nothing is removed. Each digit goes in front of the earlier
      // ones: after i = 2, "210" stands at offset 100.
      ASSERT_TRUE(document.Replace(100, 100, std::to_string(i)));
      text.insert(100, std::to_string(i));
      ASSERT_EQ(ReadWholeFile("document"), text);
    }
  }
  EXPECT_EQ(Names(), std::set<std::string>{"document"});
}

// Over SMB, the name is missing for a moment. The next program then creates a new document.
TEST_P(FileServerTest, ADocumentIsNeverLostWhenTheProcessDies) {
  const std::string old(20'000, 'x'), changed = "new" + old, next(20'000, 'y');
  // Round n kills the process at its write n. The rounds end when the process finishes by itself,
  // so each of its writes has been the last one once.
  for (int n = 1;; ++n) {
    WriteWholeFile("document", old);
    const int end = InOtherProcess([&] {
      KillAtWrite(n);
      CrashSafeFile("document", *FindFile("document")).Replace(0, 0, "new");
      return 0;
    });
    if (!FindFile("document")) {
      WriteWholeFile("document", next);
      CrashSafeFile("document", *FindFile("document")).Replace(0, 0, "new");
    }
    const std::set<std::string> names = Names();
    // The document of the next program, all y, doesn't count. Some file must still have the 20,000
    // old bytes or the 20,003 changed ones, even after that program has made its own change.
    EXPECT_TRUE(std::ranges::any_of(names, [&](const std::string& name) {
      const std::string text = ReadWholeFile(name);
      return text == old || text == changed;
    })) << n;
    for (const std::string& name : names) EraseFile(name);
    if (end == 0) break;
    ASSERT_EQ(end, -SIGKILL);
    // Keeps the loop from running forever if the process never gets to its end.
    ASSERT_LT(n, 20);
  }
}

TEST_P(FileServerTest, AChangeByAnotherComputerIsKept) {
  const auto replace = [] {
    std::ofstream("other") << "theirs";
    // The direct system call goes around the replaced rename, which would treat the document as
    // open here. Another computer knows nothing of that.
    ASSERT_EQ(syscall(SYS_rename, "other", "document"), 0);
  };
  for (const bool isLate : {false, true}) {
    WriteWholeFile("document", std::string(20'000, 'x'));
    CrashSafeFile document("document", *FindFile("document"));
    ASSERT_TRUE(document.Replace(19'999, 19'999, "our"));
    struct statx status;
    // Taken before the other computer acts, so it describes the file that is about to be replaced.
    ASSERT_EQ(statx(AT_FDCWD, "document", 0, STATX_ALL, &status), 0);
    // The late replacement happens inside renameat2, after any check made before that call. The
    // early one has already happened, but the cached status hides it.
    if (isLate)
      meanwhile = replace;
    else
      replace();
    cached = status;
    const bool isReplaced = document.Replace(100, 100, "new");
    cached.reset();
    EXPECT_FALSE(isReplaced) << isLate;
    EXPECT_EQ(ReadWholeFile("document"), "theirs") << isLate;
  }
}

// Over SMB, a second write lock at the same place is refused even to its holder, so
// TryLockExclusive must manage without one.
TEST_P(FileServerTest, AFileThatWasOpenedExclusivelyCanBeLocked) {
  WriteWholeFile("data", "text");
  File file = File::Open("data", Access::kReadWrite, Sharing::kExclusive);
  EXPECT_TRUE(file.TryLockExclusive());
}

INSTANTIATE_TEST_SUITE_P(Servers, FileServerTest, testing::Values(Server::kNfs, Server::kSmb),
                         [](const auto& info) {
                           return info.param == Server::kNfs ? "Nfs" : "Smb";
                         });

}  // namespace
}  // namespace vlt
