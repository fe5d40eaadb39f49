// A process is killed at every single change that it makes to a file. Afterwards the file is sound.
// It contains every finished statement, and the interrupted one completely or not at all.
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "keyed/check/check.h"
#include "keyed/layouts.h"
#include "keyed/workload.h"
#include "platform/folder.h"
#include "platform/other_process.h"
#include "platform/scratch.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

// One way to store and to kill. The flag for shared memory is true unless a case says otherwise,
// as the two with "apart" in their names do.
struct Case {
  const char* name;
  KeyedFormat format;
  bool anyLength;
  bool torn;
  bool sharesMemory = true;
};

class KillTest : public ScratchFolder, public testing::WithParamInterface<Case> {};

TEST_P(KillTest, LosesNothingAndTearsNothing) {
  const Case& c = GetParam();
  constexpr unsigned kStatements = 200;
  const std::string name = "data";
  KeyedFiles files;
  int step = IsLongRun() ? 1 : 67;  // not related to the number of writes in a statement
  // The loop ends when the child finishes with 0, because the number at which it would be killed
  // is then beyond its last change. In the short run the kills are at 1, 68, 135 and so on.
  for (int kill = 1, status = -1; status != 0; kill += step) {
    if (FindFile(name)) EraseFile(name);
    files.Create(name, DefinitionFor(c.format, c.anyLength));
    int progress[2];
    // The child's count of finished statements must outlive the child, so it goes through a pipe,
    // one byte for each statement.
    ASSERT_EQ(pipe(progress), 0);
    pid_t child = fork();
    if (child == 0) {
      // The child uses its own KeyedFiles, not the parent's, and always leaves through _exit, so
      // that it never returns into the test program's remaining tests.
      KeyedFiles own;
      own.host.sharesMemory = c.sharesMemory;
      auto file = own.Open(File::Open(name));
      // Changes are counted from here, after the file was opened.
      KillAtWrite(kill, c.torn);
      Model model;
      for (unsigned i = 0; i < kStatements; ++i) {
        RunStatement(file.get(), model, i, kStatements);
        // The byte is sent only after the statement has returned. A kill between the two leaves a
        // finished statement that isn't counted, which the parent accepts as the interrupted one.
        if (write(progress[1], "", 1) != 1) _exit(9);
      }
      // A failed check in the child gives status 1, which is neither 0 nor a signal, so the
      // parent's assertion reports it.
      _exit(HasFailure());
    }
    // The parent must close its own writing end first. The pipe ends for the reader only when no
    // process can write to it, and the loop would otherwise wait forever.
    close(progress[1]);
    unsigned finished = 0;
    for (char byte; read(progress[0], &byte, 1) == 1;) ++finished;
    close(progress[0]);
    waitpid(child, &status, 0);
    ASSERT_TRUE(status == 0 || WIFSIGNALED(status));

    Model before, after;
    // Without a file, RunStatement changes only the model. The statement depends on its number, so
    // the parent can repeat what the child did and needs nothing but the count.
    for (unsigned i = 0; i < finished; ++i) RunStatement(nullptr, before, i, kStatements);
    after = before;
    // If 3 statements were counted, "before" has statements 0 to 2 and "after" also has 3. When
    // all of them were counted, both are the same.
    if (finished < kStatements) RunStatement(nullptr, after, finished, kStatements);
    for (const std::string& fault : CheckKeyedFile(name).faults)
      ADD_FAILURE() << "killed at change " << kill << ": " << fault;
    auto file = files.Open(File::Open(name));
    Model found = ReadAll(*file, 0);
    EXPECT_TRUE(found == before || found == after)
        << "killed at change " << kill << " in statement " << finished;
    // A second channel reads by the other key and must find the same records, so both keys agree
    // after the kill.
    auto byOther = files.Open(File::Open(name));
    EXPECT_EQ(ReadAll(*byOther, 1), found);
    if (HasFailure()) return;
  }
}

INSTANTIATE_TEST_SUITE_P(Formats, KillTest,
                         testing::Values(Case{"ky2", KeyedFormat::kKey2, false, false},
                                         Case{"ky2_torn", KeyedFormat::kKey2, false, true},
                                         Case{"slots", KeyedFormat::kKey1, false, false},
                                         Case{"slots_torn", KeyedFormat::kKey1, false, true},
                                         Case{"blocks", KeyedFormat::kKey1, true, false},
                                         Case{"blocks_torn", KeyedFormat::kKey1, true, true},
                                         Case{"ky2_apart", KeyedFormat::kKey2, false, true, false},
                                         Case{"slots_apart", KeyedFormat::kKey1, false, true,
                                              false}),
                         [](const auto& info) { return info.param.name; });

class OtherComputersTest : public ScratchFolder, public testing::WithParamInterface<Layout> {};

// The changes of the last second are stored after the data. Another computer merges them, and both
// can continue with the file.
TEST_P(OtherComputersTest, LoseNothingThatAKillHasLeft) {
  const std::string name = "data";
  constexpr unsigned kRecords = 2000, kMore = 300;
  KeyedFiles here;
  here.Create(name, GetParam().Define(8, 100));
  auto write = [&](KeyedFile& file, unsigned first, unsigned end) {
    for (unsigned i = first; i < end; ++i)
      file.Write({.key = std::to_string(10000 + i)}, std::string(90, 'x'));
  };
  // Counts from the channel's start, so it needs a newly opened one.
  auto expectAll = [&](KeyedFile& file) {
    unsigned found = 0;
    for (std::string_view data; file.Read({}, data) == KeyedAnswer::kDone;) ++found;
    EXPECT_EQ(found, kRecords + kMore);
  };
  {
    // This channel is closed before the other process starts, so the changes that are left over
    // come from that process alone.
    auto file = here.Open(File::Open(name));
    write(*file, 0, kRecords);
  }
  EXPECT_EQ(InOtherProcess([&] {
              KeyedFiles own;
              auto file = own.Open(File::Open(name));
              write(*file, kRecords, kRecords + kMore);
              // The process dies with the channel open, so nothing is completed by closing it. The
              // result is then the negative number of the signal.
              DieNow();
              return 0;
            }),
            -SIGKILL);
  KeyedFiles there;
  there.host.sharesMemory = false;
  // The computer without shared memory comes first and has to find the 300 records of the killed
  // process by itself. The local channel then has to accept the file as the other one left it.
  expectAll(*there.Open(File::Open(name)));
  expectAll(*here.Open(File::Open(name)));
  EXPECT_EQ(CheckKeyedFile(name).faults, std::vector<std::string>());
}

// A process without write access can't merge changes that the server's programs have in memory, but
// it sees them.
TEST_P(OtherComputersTest, SeeWhatIsInMemory) {
  // Two objects in one process stand for two computers, because the second doesn't share memory.
  KeyedFiles here, there;
  there.host.sharesMemory = false;
  here.Create("data", GetParam().Define(8, 100));
  auto writer = here.Open(File::Open("data"));
  writer->Write({.key = "1"}, "first");
  auto reader = there.Open(File::Open("data", Access::kRead));
  std::string_view data;
  // The reader stays open while the same record changes twice, so a copy that it kept from the
  // first read would be noticed.
  for (const char* text : {"second", "third"}) {
    writer->Write({.key = "1"}, text);
    EXPECT_EQ(reader->Read({.key = "1"}, data), KeyedAnswer::kDone);
    EXPECT_EQ(data, text);
  }
  auto other = there.Open(File::Open("data"));
  EXPECT_EQ(other->Write({.key = "2"}, "from afar"), KeyedAnswer::kDone);
  // The writer still has the file open from before. It must notice the record from the other
  // computer instead of relying on what it has in memory, and so must the reader without write
  // access.
  for (KeyedFile* file : {writer.get(), reader.get()}) {
    EXPECT_EQ(file->Read({.key = "2"}, data), KeyedAnswer::kDone);
    EXPECT_EQ(data, "from afar");
  }
}

INSTANTIATE_TEST_SUITE_P(Layouts, OtherComputersTest, kAllLayouts, NameOf);

}  // namespace
}  // namespace vlt
