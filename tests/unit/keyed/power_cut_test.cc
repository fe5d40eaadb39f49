// Simulates power failures at many moments of a run. The disk then contains everything that was
// synced, and any of the sectors written since. The file must be sound, contain every statement
// that was reported as saved, and no partial statement.
#include <gtest/gtest.h>

#include <array>
#include <chrono>
#include <filesystem>
#include <functional>

#include "keyed/check/check.h"
#include "keyed/disk.h"
#include "keyed/workload.h"
#include "platform/clock.h"
#include "platform/folder.h"
#include "platform/scratch.h"
#include "platform/whole_file.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

// Operations on a file, and its expected states.
struct Work {
  // After `events` events, the file had to contain one of the states from `safe` on.
  struct Moment {
    size_t events;
    size_t safe;
  };

  std::string before;
  std::vector<DiskEvent> events;
  std::vector<Model> states;
  std::vector<Moment> moments;  // one for each state
};

class PowerCutTest : public ScratchFolder, public testing::WithParamInterface<Layout> {
 protected:
  Work Run(TicksOfTest& ticks, const Model& start, unsigned first, unsigned last, bool rebuilds);
  Model Check(const Work& work, size_t events, const FileOnDisk& disk);
  void CutInTurn(const Work& work, size_t step, const std::function<void(const Model&)>& goOn);

  std::mt19937 random_{5};
};

constexpr unsigned kStatements = 150;
constexpr int64_t kStatementTakes = 30;  // milliseconds: the file is saved after some of them
// Limit for the file, with the data that failures leave after its end.
constexpr int64_t kMostBytes = 16 << 20;

// Returns the disk space of a file, without its holes.
int64_t SpaceOf(const char* name) {
  constexpr int64_t kUnit = 512;
  struct stat status = {};
  stat(name, &status);
  return status.st_blocks * kUnit;
}

Work PowerCutTest::Run(TicksOfTest& ticks, const Model& start, unsigned first, unsigned last,
                       bool rebuilds) {
  Work work;
  work.before = ReadWholeFile("data");
  work.states = {start};
  std::vector<Model>& states = work.states;
  KeyedFiles files;
  DiskRecord record;
  MemoryOnDisk memory(record, {"data"});
  size_t safe = 0;
  auto note = [&](bool isSafe) {
    MemoryChanged();
    if (isSafe) safe = states.size() - 1;
    work.moments.push_back({record.events.size(), safe});
  };
  note(true);
  auto file = files.Open(File::Open("data"));
  for (unsigned i = first; i < last; ++i) {
    states.push_back(states.back());
    bool isCommitted = i % 9 == 5;
    if (isCommitted) file->BeginTransaction();
    RunStatement(file.get(), states.back(), i, kStatements);
    if (isCommitted) file->EndTransaction(true);
    note(isCommitted);
    ticks.Pass(kStatementTakes);
    if (i % 40 != 39) continue;
    file->Close();
    note(true);
    file = files.Open(File::Open("data"));
    if (i % 80 == 79) {
      EXPECT_TRUE(file->TryLockExclusive());
    }
  }
  if (rebuilds) {
    EXPECT_TRUE(file->TryLockExclusive());
    file->RebuildKey(1);
    states.push_back({});
    file->Purge();
    note(true);
    states.push_back({});
    RunStatement(file.get(), states.back(), 0, kStatements);
    file->Close();
    note(true);
  }
  work.events = record.events;
  return work;
}

// Simulates a power failure after `count` events. Returns the contents of the file.
Model PowerCutTest::Check(const Work& work, size_t count, const FileOnDisk& disk) {
  disk.OnDisk().Save("data");
  size_t last = 0;
  while (last + 1 < work.moments.size() && work.moments[last].events < count) ++last;
  EXPECT_EQ(CheckKeyedFile("data").faults, std::vector<std::string>());
  KeyedFiles files;
  auto file = files.Open(File::Open("data"));
  Model found = ReadAll(*file, 0);
  EXPECT_EQ(file->Write({.key = "next"}, "x"), KeyedAnswer::kDone);
  EXPECT_EQ(file->Remove({.key = "next"}), KeyedAnswer::kDone);
  file->Close();
  EXPECT_LT(SpaceOf("data"), kMostBytes);
  EXPECT_EQ(CheckKeyedFile("data").faults, std::vector<std::string>());
  size_t safe = work.moments[last > 0 ? last - 1 : 0].safe;
  bool isKnown = std::find(work.states.begin() + static_cast<ptrdiff_t>(safe), work.states.end(),
                           found) != work.states.end();
  EXPECT_TRUE(isKnown) << found.size() << " records, " << work.states[safe].size() << " were safe";
  return found;
}

// Simulates a failure after every `step` events, with disks that write more or less of the data
// that isn't synced.
void PowerCutTest::CutInTurn(const Work& work, size_t step,
                             const std::function<void(const Model&)>& goOn) {
  constexpr std::array kWritten = {0u, 10u, 50u, 90u, 100u};
  for (size_t turn = 0; turn < kWritten.size(); ++turn) {
    FileOnDisk disk(work.before);
    for (size_t count = 1; count <= work.events.size() && !HasFailure(); ++count) {
      disk.Apply(work.events[count - 1], kWritten[turn], random_);
      if (count % (step * kWritten.size()) != turn * step) continue;
      SCOPED_TRACE(testing::Message() << "after " << count << " of " << work.events.size()
                                      << " events, " << kWritten[turn] << " % written");
      goOn(Check(work, count, disk));
    }
  }
}

TEST_P(PowerCutTest, LeavesTheFileWhole) {
  KeyedFiles().Create("data", DefinitionFor(GetParam().format, GetParam().anyLength));
  TicksOfTest ticks;  // the clock continues after a failure
  const Work work = Run(ticks, {}, 0, kStatements, true);
  int cuts = 0;
  CutInTurn(work, IsLongRun() ? 1 : work.events.size() / 20, [&](const Model& found) {
    if (++cuts % (IsLongRun() ? 100 : 4) != 0) return;
    // Work continues with the remaining data until the next failure.
    const unsigned first = random_() % (kStatements - 10);
    const Work more = Run(ticks, found, first, first + 10, false);
    CutInTurn(more, more.events.size() / 2, [](const Model&) {});
  });
}

// While programs run for hours, a power failure only loses the last moment. This includes files
// that a called program has written and closed, whether the main program has them open or not, and
// whether for reading only or not.
TEST_P(PowerCutTest, CostsTheLastMomentAlone) {
  using Clock = std::chrono::steady_clock;
  enum { kAlwaysOpen, kClosed, kClosedBesideReader, kClosedBesideWriter, kWays };
  const std::vector<std::string> names = {"0", "1", "2", "3"};
  for (const std::string& name : names) KeyedFiles().Create(name, GetParam().Define(8, 100));
  std::map<std::string, FileOnDisk> disk;
  for (const std::string& name : names) disk.emplace(name, ReadWholeFile(name));
  std::vector<DiskEvent> events;
  {
    DiskRecord record;
    MemoryOnDisk memory(record, names);
    KeyedFiles files;
    auto always = files.Open(File::Open(names[kAlwaysOpen]));
    auto reader = files.Open(File::Open(names[kClosedBesideReader], Access::kRead));
    auto writer = files.Open(File::Open(names[kClosedBesideWriter]));
    always->Write({.key = "early"}, "x");
    for (const int way : {kClosed, kClosedBesideReader, kClosedBesideWriter})
      files.Open(File::Open(names[way]))->Write({.key = "early"}, "x");
    // Like the flush between statements, while the first program is busy with its file.
    for (const auto start = Clock::now(); Clock::now() - start < std::chrono::milliseconds(1300);) {
      always->Write({.key = "late"}, "x");
      for (KeyedFile* file : {reader.get(), writer.get()}) file->Flush();
      usleep(20000);
    }
    MemoryChanged();
    events = record.events;
  }
  for (const DiskEvent& event : events) disk.at(event.file).Apply(event, 0, random_);
  const std::string folder = "after";
  std::filesystem::create_directory(folder);
  for (int way = 0; way < kWays; ++way) {
    disk.at(names[way]).OnDisk().Save(folder + "/" + names[way]);
    std::string_view data;
    EXPECT_EQ(
        KeyedFiles().Open(File::Open(folder + "/" + names[way]))->Read({.key = "early"}, data),
        KeyedAnswer::kDone)
        << way;
  }
}

INSTANTIATE_TEST_SUITE_P(Layouts, PowerCutTest, kAllLayouts, NameOf);

}  // namespace
}  // namespace vlt
