/*
 * Checks child processes, signals, environment values, dynamic libraries and raw memory access
 * against the real system. The ProcessTest cases run in their own scratch folder, so shell
 * commands and file calls meet there under relative names. The case that counts interrupts up to
 * the deadly one runs in forked copies, whose exit code or negative signal number is the result.
 */
#include "platform/process.h"

#include <gtest/gtest.h>
#include <signal.h>

#include "platform/file.h"
#include "platform/library.h"
#include "platform/other_process.h"
#include "platform/own_memory.h"
#include "platform/scratch.h"
#include "platform/signals.h"
#include "platform/wait.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

using ProcessTest = ScratchFolder;

TEST_F(ProcessTest, RunsCommandsWhileOtherThingsGoOn) {
  WaitPoint wait;
  int beats = 0;
  wait.Every(10, [&] { ++beats; });
  // The shell creates the file name and letter from UTF-8: the command's single byte FC arrives in
  // the file as C3 BC. The 0.1 seconds of sleep leave room for about ten beats of 10 ms, so more
  // than three still holds on a slow machine.
  EXPECT_EQ(RunCommand("sleep 0.1; echo \xFC >out; exit 3", wait), 3);
  EXPECT_GT(beats, 3);
  EXPECT_EQ(ReadWholeFile("out"), "\xC3\xBC\n");
  // A command that a signal ends is reported as a shell would do it: 128 + 9 = 137.
  EXPECT_EQ(RunCommand("kill -9 $$", wait), 128 + SIGKILL);
  EXPECT_EQ(OsNumberOf([&] { RunCommand("no-such-command 2>/dev/null", wait); }), kOsNotFound);

  EXPECT_GT(StartCommand("echo later >later"), 0);
  // Waits for the size, since the shell creates the file before echo fills it: five letters and a
  // line end make 6.
  EXPECT_TRUE(wait.Until([] { return FindFile("later") && FindFile("later")->size == 6; }, 5000));
}

TEST_F(ProcessTest, EndsAProgramThatTakesTooLong) {
  EXPECT_EQ(EndOfProgram(StartProgram({"sh", "-c", "exit 3"}, -1, -1), 5000), 3);
  EXPECT_EQ(EndOfProgram(StartProgram({"sleep", "60"}, -1, -1), 20), 128 + SIGTERM);
}

TEST_F(ProcessTest, InheritsNoDataFileToCommands) {
  File file = File::Create("data");
  file.Publish();
  ASSERT_TRUE(file.TryLockExclusive());
  StartCommand("sleep 5");
  file.Close();
  // The command inherits the lock for a moment, until it executes another program. Until then,
  // nobody can even open the file.
  bool isFree = false;
  const auto tryAgain = [&] {
    // While the file is locked, Open throws an OsError. OsNumberOf absorbs it, isFree stays false
    // and the next round tries again.
    OsNumberOf([&] { isFree = File::Open("data").TryLockExclusive(); });
  };
  // The command sleeps for 5 seconds, so a lock that it kept would outlast these 100 ms.
  EXPECT_TRUE(WaitPoint().Until([&] { return tryAgain(), isFree; }, 100))
      << "the command must not keep the lock";
}

TEST_F(ProcessTest, CountsInterruptsAndGivesUpAfterTheSeventh) {
  EXPECT_EQ(InOtherProcess([] {
              CatchSignals();
              for (int i = 0; i < 6; ++i) raise(SIGINT);
              bool pending = InterruptPending();
              ClearInterrupt();
              raise(SIGTERM);
              // SIGTERM must request the end without counting as an interrupt again after
              // ClearInterrupt.
              return pending && !InterruptPending() && EndRequested() ? 0 : 1;
            }),
            0);
  EXPECT_EQ(InOtherProcess([] {
              CatchSignals();
              for (int i = 0; i < 7; ++i) raise(SIGINT);
              return 0;
            }),
            -SIGINT);
}

TEST_F(ProcessTest, LeavesInterruptsToTheCommandThatIsStillRunning) {
  CatchSignals();
  WaitPoint wait;
  // Meanwhile, the program of an event runs a command of its own.
  wait.After(10, [&] {
    RunCommand("true", wait);
    // The inner command is over, but the outer sleep still runs, so this interrupt is the outer
    // command's and must not become pending here.
    raise(SIGINT);
  });
  EXPECT_EQ(RunCommand("sleep 0.2", wait), 0);
  EXPECT_FALSE(InterruptPending());
  ClearInterrupt();
}

TEST_F(ProcessTest, KnowsItsEnvironment) {
  SetEnvironmentValue("VLT_TEST", "\xE4=1");
  EXPECT_EQ(EnvironmentValue("VLT_TEST"), "\xE4=1");
  EXPECT_FALSE(EnvironmentValue("VLT_TEST_NONE"));
  EXPECT_FALSE(LoginName().empty());
}

TEST_F(ProcessTest, LoadsLibrariesByTheirOtherNames) {
  Libraries libraries;
  EXPECT_EQ(libraries.Load("no-such.dll"), 0);
  EXPECT_TRUE(libraries.LastFailure().starts_with("no-such.dll:"));
  WriteWholeFile("damaged.so", "text");
  EXPECT_EQ(libraries.Load("./damaged.dll"), 0);
  EXPECT_TRUE(libraries.LastFailure().starts_with("./damaged.so:")) << libraries.LastFailure();
  int64_t c = libraries.Load("libc.so.6");
  ASSERT_NE(c, 0);
  EXPECT_EQ(libraries.Find(c, "no_such_entry"), nullptr);
  EXPECT_EQ(CallEntry(libraries.Find(c, "abs"), {-5}), 5);
  const char* text = "12345";
  // In base 8, the digits 12345 mean 4096 + 1024 + 192 + 32 + 5 = 5349.
  EXPECT_EQ(CallEntry(libraries.Find(c, "strtol"), {reinterpret_cast<int64_t>(text), 0, 8}), 5349);
  EXPECT_FALSE(libraries.Free(c + 1)) << "a number that a program made up";
  EXPECT_TRUE(libraries.Free(c));
  EXPECT_EQ(libraries.Find(c, "abs"), nullptr);
}

TEST(OwnMemory, AnswersForEveryAddress) {
  char text[] = "hello";
  auto address = reinterpret_cast<uint64_t>(text);
  std::string read;
  EXPECT_TRUE(WriteOwnMemory(address, "J"));
  EXPECT_TRUE(ReadOwnMemory(address, 5, read));
  EXPECT_EQ(read, "Jello");
  EXPECT_TRUE(ReadOwnText(address, read));
  EXPECT_EQ(read, "Jello");
  for (uint64_t wrong : {uint64_t{0}, uint64_t{4096}, ~uint64_t{0}, uint64_t{1} << 63}) {
    EXPECT_FALSE(ReadOwnMemory(wrong, 1, read));
    EXPECT_FALSE(ReadOwnText(wrong, read));
    EXPECT_FALSE(WriteOwnMemory(wrong, "x"));
  }
  EXPECT_FALSE(ReadOwnMemory(address, size_t{1} << 50, read));
  EXPECT_FALSE(WriteOwnMemory(reinterpret_cast<uint64_t>(&"constant"), "x"));
  // The refused reads have left the earlier result in place.
  EXPECT_EQ(read, "Jello");
}

}  // namespace
}  // namespace vlt
