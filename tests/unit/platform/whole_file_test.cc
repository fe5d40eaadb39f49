/*
 * Checks that files are replaced as a whole or not at all, keep their rights, and that settings
 * files change only where they are told to. Two cases kill a forked writer at its first, second
 * and each later step, until it survives, and look at the file after each death. The others try
 * special targets, readers and writers that compete, and the text encoding of settings.
 */
#include "platform/whole_file.h"

#include <gtest/gtest.h>
#include <linux/capability.h>
#include <sched.h>
#include <signal.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <array>
#include <cstring>
#include <thread>

#include "platform/file.h"
#include "platform/ini_file.h"
#include "platform/other_process.h"
#include "platform/path.h"
#include "platform/scratch.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

using WholeFileTest = ScratchFolder;

TEST_F(WholeFileTest, IsOldOrNewWhereverTheProcessDies) {
  WriteWholeFile("program", "old");
  chmod("program", 02750);
  ASSERT_EQ(symlink("program", "link"), 0);
  // Each round lets the writer get one step further. The text must be the old one until n exceeds
  // the number of steps and the child ends with 0, which ends the loop.
  for (int n = 1;; ++n) {
    int end = InOtherProcess([&] {
      KillAtWrite(n, true);
      WriteWholeFile("link", "the new text");
      return 0;
    });
    EXPECT_EQ(ReadWholeFile("program"), end == 0 ? "the new text" : "old") << n;
    if (end == 0) break;
    ASSERT_EQ(end, -SIGKILL);
    ASSERT_LT(n, 9);
  }
  struct stat status;
  ASSERT_EQ(stat("program", &status), 0);
  // The mode with its set-group-ID bit must survive the replacement, and the write through the
  // link must have reached the program itself.
  EXPECT_EQ(status.st_mode & 07777, 02750u);

  File user = File::Open("program");
  EXPECT_EQ(OsNumberOf([] { WriteWholeFile("program", "lost"); }), kOsBusy);
}

TEST_F(WholeFileTest, LeavesSingleUsersTheirRights) {
  // Matches the binary form in which Linux stores access lists: 8 bytes for an entry, 4 for the
  // version before them, 44 in all. Padding would spoil it.
  struct Entry {
    uint16_t whose, rights;
    int32_t id;
  };
  const struct {
    // The owner, user 4321, the group, the mask of both, others.
    uint32_t version = 2;
    Entry entries[5] = {{1, 6, -1}, {2, 6, 4321}, {4, 4, -1}, {16, 6, -1}, {32, 0, -1}};
  } list;
  constexpr const char* kName = "system.posix_acl_access";
  WriteWholeFile("prices", "old");
  if (setxattr("prices", kName, &list, sizeof list, 0) != 0) GTEST_SKIP() << "No such rights here";
  WriteWholeFile("prices", "new");
  // Larger than the 44 bytes expected, so that a longer list would show up in the size.
  std::array<char, 100> now;
  ASSERT_EQ(getxattr("prices", kName, now.data(), now.size()), static_cast<ssize_t>(sizeof list));
  EXPECT_EQ(std::memcmp(now.data(), &list, sizeof list), 0);
}

// Root can write everywhere, so this process gives up that right.
void GiveUpRootsRights() {
  __user_cap_header_struct header{_LINUX_CAPABILITY_VERSION_3, 0};
  __user_cap_data_struct rights[_LINUX_CAPABILITY_U32S_3] = {};
  // The zeroed sets drop every capability of the caller. It can't take them back, so this belongs
  // in a forked child.
  syscall(SYS_capset, &header, rights);
}

TEST_F(WholeFileTest, IsWrittenWhereItsFolderMayNotBeChanged) {
  ASSERT_EQ(mkdir("closed", 0755), 0);
  WriteWholeFile("closed/program", "the old text");
  ASSERT_EQ(chmod("closed", 0555), 0);
  const int end = InOtherProcess([] {
    GiveUpRootsRights();
    // No new file can be created beside it, so the text must go into the existing file, and "new"
    // must leave nothing of the longer old text.
    WriteWholeFile("closed/program", "new");
    ChangeWholeFile("closed/program",
                    [](std::string_view old) { return std::string(old) + ", and longer"; });
    return OsNumberOf([] { WriteWholeFile("closed/other", "x"); });
  });
  // An exception in one of the first two writes would have made the child end with 255 instead.
  EXPECT_EQ(end, kOsBusy);
  EXPECT_EQ(ReadWholeFile("closed/program"), "new, and longer");
  // Otherwise the scratch folder could not be removed by an ordinary user.
  chmod("closed", 0755);
}

// In a container, a program has the same process number after each start. What it left behind when
// it was killed must not stop the next one.
TEST_F(WholeFileTest, IsReplacedAfterAKillInAContainer) {
  WriteWholeFile("page", "old");
  for (int n = 1;; ++n) {
    const int end = InOtherProcess([&] {
      // The new numbering applies to children forked from now on, so the next one becomes number
      // 1. The code 77 reports that the system refused.
      if (unshare(CLONE_NEWPID) != 0) return 77;
      return InOtherProcess([&] {  // number 1, which can't be killed
        return InOtherProcess([&] {
          KillAtWrite(n);
          ReplacementFile page(File::Open("page", Access::kReadWrite, Sharing::kExclusive), "page");
          page.file.Write(0, "new");
          page.TakePlace();
          return 0;
        });
      });
    });
    if (end == 77) GTEST_SKIP() << "only root can try this";
    EXPECT_EQ(ReadWholeFile("page"), end == 0 ? "new" : "old") << n;
    if (end == 0) break;
    // The innermost result is -9. It passes through the exit codes of two processes, which keep 8
    // bits: 256 - 9 = 247.
    ASSERT_EQ(end, 256 - SIGKILL) << n;
  }
}

TEST_F(WholeFileTest, ReadersWaitForWhoReplacesIt) {
  WriteWholeFile("settings", "text");
  std::optional<File> writer = File::Open("settings");
  ASSERT_TRUE(writer->TryLockExclusive());
  std::thread later([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(30));
    // Closing the file releases the lock. Until then, ReadWholeFile must keep trying rather than
    // fail.
    writer.reset();
  });
  EXPECT_EQ(ReadWholeFile("settings"), "text");
  later.join();
}

TEST_F(WholeFileTest, WritesToAPipeAndNeverReplacesIt) {
  ASSERT_EQ(mkfifo("pipe", 0666), 0);
  File reader = File::Open("pipe", Access::kRead);
  WriteWholeFile("pipe", "text");
  EXPECT_EQ(reader.Read(0, 100), "text");
  EXPECT_EQ(FindFile("pipe")->kind, FileKind::kPipe);
}

TEST_F(WholeFileTest, KeepsEverythingElseOfSettings) {
  WriteWholeFile("vlt.ini",
                 "\xEF\xBB\xBF; remark\r\n[CONFIG]\r\n logfile = \" a \"\r\nName=M\xC3\xBCller\r\n"
                 "Size=-12 px\r\n\r\n[Other]\r\nName=x\r\n");
  IniFile ini("vlt.ini");
  EXPECT_EQ(ini.Text("Config", "LogFile"), " a ");
  EXPECT_EQ(ini.Text("Config", "name"), "M\xFCller");
  EXPECT_EQ(ini.Text("Config", "none", "default"), "default");
  EXPECT_EQ(ini.Number("Config", "Size"), -12);
  EXPECT_EQ(ini.Keys("other"), std::vector<std::string>{"Name"});
  EXPECT_FALSE(ini.Find("Nowhere", "Name"));

  ini.Set("config", "Name", " \xE4 ");
  ini.Set("config", "New", "1");
  ini.Set("Third", "a", "b");
  ini.Remove("other", "name");
  // New follows the last setting of its section, before the blank line. The value with outer
  // blanks gets quotes, the emptied section keeps its heading, and the mark at the start, the
  // remark and the line ends stay.
  EXPECT_EQ(ReadWholeFile("vlt.ini"),
            "\xEF\xBB\xBF; remark\r\n[CONFIG]\r\n logfile = \" a \"\r\nName=\" \xC3\xA4 \"\r\n"
            "Size=-12 px\r\nNew=1\r\n\r\n[Other]\r\n[Third]\r\na=b\r\n");
  EXPECT_EQ(IniFile("vlt.ini").Text("Config", "NAME"), " \xE4 ");
  EXPECT_EQ(IniFile("missing.ini").Number("a", "b", 7), 7);
}

TEST_F(WholeFileTest, OneLetterSpoilsNoOtherSetting) {
  const std::string before = "; für Łódź\n[Config]\nName=Müller\nDirectory=/srv/Büro/Łódź\n";
  WriteWholeFile("vlt.ini", before);
  IniFile ini("vlt.ini");
  EXPECT_EQ(ini.Text("Config", "Name"), "M\xFCller");
  EXPECT_EQ(NativePath(ini.Text("Config", "Directory")), "/srv/Büro/Łódź");
  ini.Set("Config", "New", "\xE4");
  // The letters that don't fit into one byte are still there, because Set leaves the other lines
  // as they were.
  EXPECT_EQ(ReadWholeFile("vlt.ini"), before + "New=ä\n");
}

// All interpreters of a user store the user's choices in the same file.
TEST_F(WholeFileTest, SettingsOfSeveralWritersAreAllKept) {
  constexpr int kWriters = 3, kSettings = 40;
  LeaveOutSyncs();
  std::vector<std::thread> writers;
  for (int writer = 0; writer < kWriters; ++writer) {
    // Copies the number, since the loop changes it while the thread runs.
    writers.emplace_back([writer] {
      IniFile ini("vlt.ini");
      for (int i = 0; i < kSettings; ++i)
        ini.Set("Writer" + std::to_string(writer), std::to_string(i), "x");
    });
  }
  for (std::thread& writer : writers) writer.join();
  // The 3 writers make 120 changes. One that wrote back a text read before another's change would
  // lose that change.
  for (int writer = 0; writer < kWriters; ++writer)
    EXPECT_EQ(IniFile("vlt.ini").Keys("Writer" + std::to_string(writer)).size(), kSettings);
}

}  // namespace
}  // namespace vlt
