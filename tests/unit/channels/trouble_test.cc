// A full disk, missing permissions, a folder that vanishes: programs get an error that names the
// cause, and no record is written partially.
#include <sys/resource.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>

#include <csignal>
#include <filesystem>
#include <fstream>
#include <thread>

#include "channels/program.h"
#include "core/parameter_names.h"
#include "platform/signals.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

constexpr int kTooLarge = 256 + 27;

class TroubleTest : public testing::Test {
 protected:
  TroubleTest() : before_(std::filesystem::current_path()) {
    char folder[] = "/tmp/trouble.XXXXXX";
    folder_ = mkdtemp(folder);
    std::filesystem::current_path(folder_);
  }
  ~TroubleTest() override {
    std::filesystem::current_path(before_);
    std::filesystem::remove_all(folder_);
  }

  const std::filesystem::path before_;
  std::filesystem::path folder_;
  BasicProgram program_;
};

// Limits the size of files, as if the disk were full.
class FullDisk {
 public:
  explicit FullDisk(rlim_t size) {
    getrlimit(RLIMIT_FSIZE, &before_);
    rlimit limit = {size, before_.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
    signal(SIGXFSZ, SIG_IGN);
  }
  ~FullDisk() { setrlimit(RLIMIT_FSIZE, &before_); }

 private:
  rlimit before_;
};

TEST_F(TroubleTest, AFullDiskTakesWholeRecordsOrNone) {
  ASSERT_EQ(program_.Run("SERIAL \"S\"; INDEXED \"I\",0,300; SERIAL \"F\"\n"), -1);
  FullDisk full(4000);
  EXPECT_EQ(program_.Run("OPEN LOCK (1)\"S\"\n"
                         "FOR I=1 TO 100; PRINT (1)DIM(98,\"x\"); NEXT\n"
                         "CLOSE (1)\n"),
            kTooLarge);
  EXPECT_EQ(program_.Run("OPEN (2)\"I\"\n"
                         "FOR I=1 TO 100; WRITE (2)DIM(299,\"x\"); NEXT\n"),
            kTooLarge);
  EXPECT_EQ(program_.Run("OPEN (3,RECORD_SIZE=300)\"F\"\n"
                         "FOR I=1 TO 100; WRITE (3)DIM(299,\"x\"); NEXT\n"),
            kTooLarge);
  EXPECT_EQ(program_.Run("INDEXED \"NEW\",100,300\n"), 16);
  EXPECT_EQ(std::filesystem::file_size("S"), 4000u);
  EXPECT_EQ(std::filesystem::file_size("I"), 512u + 11 * 300);
  EXPECT_EQ(std::filesystem::file_size("F"), 13u * 300);
  EXPECT_FALSE(std::filesystem::exists("NEW"));
}

// REFILE opens the file only for itself. If the journal has no room for the end of that, it fails, and the next REFILE
// finds everything as usual.
TEST_F(TroubleTest, AFullDiskLeavesNoFileOpenThatAStatementHasOpenedForItself) {
  const std::string refile = "REFILE \"I\"\n";
  ASSERT_EQ(program_.Run("INDEXED \"I\",0,300; TRANSACTION ENABLE \"I\"; TRANSACTION OPEN \"J\"\n"
                         "TRANSACTION WRITE DIM(2000,\"x\")\n" +
                         refile),
            -1);
  const uintmax_t before = std::filesystem::file_size("J");
  ASSERT_EQ(program_.Run(refile), -1);
  const uintmax_t after = std::filesystem::file_size("J");
  {
    FullDisk full(after + (after - before) - 1);
    EXPECT_EQ(program_.Run(refile), kTooLarge);
  }
  EXPECT_EQ(program_.Run(refile), -1);
}

// Root has all permissions, so the test gives them up for a while.
TEST_F(TroubleTest, WithoutTheRightToWriteFilesAreOnlyRead) {
  ASSERT_EQ(program_.Run("SERIAL \"S\"; OPEN LOCK (1)\"S\"; PRINT (1)\"one\"\n"), -1);
  chmod("S", 0444);
  chmod(".", 0555);
  const uid_t user = geteuid();
  if (user == 0) ASSERT_EQ(seteuid(65534), 0);
  EXPECT_EQ(program_.Run("OPEN (1)\"S\"; READ (1)A$; LOCK (1); PRINT (1)\"two\"\n"), 13);
  EXPECT_EQ(program_.Run("CLOSE (1); OPEN PURGE (1)\"S\"\n"), 13);
  for (const char* refused : {"SERIAL \"T\"\n", "DIRECTORY \"T\"\n", "ERASE \"S\"\n",
                              "RENAME \"S\" TO \"T\"\n", "SAVE \"T\"\n"})
    EXPECT_EQ(program_.Run(refused), 0) << refused;
  if (user == 0) ASSERT_EQ(seteuid(user), 0);
  chmod(".", 0755);
  EXPECT_EQ(program_.Text("A"), "one");
  EXPECT_EQ(ReadWholeFile("S"), "one\r\n");
}

TEST_F(TroubleTest, AFolderThatVanishesIsMissing) {
  ASSERT_EQ(program_.Run("DIRECTORY \"D\"; SERIAL \"D/S\"\n"), -1);
  FindVariable(program_.in, Kind::Text, "D").text = folder_;
  EXPECT_EQ(program_.Run("OPEN LOCK (1)\"D/S\"; OPEN (2)\"D\"\n"
                         "PRINT (1)\"x\"; RENAME \"D\" TO \"E\"\n"
                         "CLOSE (1)\n"
                         "READ (2)A$\n"),
            12);
  EXPECT_EQ(ReadWholeFile("E/S"), "x\r\n");
  std::filesystem::remove_all(folder_);
  for (const char* refused : {"SERIAL \"T\"\n", "DIRECTORY \"T\"\n", "OPEN (1)\"T\"\n",
                              "INDEXED \"T\",0,5\n", "ERASE \"T\"\n"})
    EXPECT_EQ(program_.Run(refused), 12) << refused;
}

// Only root could delete a device, and only root can create one for this test.
TEST_F(TroubleTest, ADeviceIsNoFileToBeErasedOrRenamed) {
  if (mknod("null", S_IFCHR | 0666, makedev(1, 3)) != 0) GTEST_SKIP();
  EXPECT_EQ(program_.Run("ERASE \"null\"\n"), 0);
  EXPECT_EQ(program_.Run("RENAME \"null\" TO \"void\"\n"), 0);
  std::filesystem::create_symlink("null", "link");
  EXPECT_EQ(program_.Run("ERASE \"link\"\n"), -1);
  EXPECT_TRUE(std::filesystem::exists("null"));
  EXPECT_FALSE(std::filesystem::is_symlink("link"));
}

TEST_F(TroubleTest, WhatNeverEndsCanBeInterrupted) {
  std::ofstream("S").close();
  std::filesystem::resize_file("S", uint64_t{1} << 40);
  for (const char* endless : {"OPEN (1)\"/dev/zero\"; READ RECORD (1)A$; N=1\n",
                              "CLOSE (1); OPEN (1)\"S\"; READ RECORD (1)A$; N=1\n"}) {
    program_.in.parameters[param::kNoMemoryLimit] = 1;  // otherwise the memory limit ends it
    std::thread person([] {
      usleep(100'000);
      RequestInterrupt();
    });
    EXPECT_EQ(program_.Run(endless), -1);
    EXPECT_EQ(program_.Number("N"), 0);  // the program was stopped before this statement
    person.join();
  }
}

}  // namespace
}  // namespace vlt
