// The power goes at many moments of a run. The disk then has what was synced, and of what was written
// since any part, sector by sector. The file is sound all the same, and has every statement that was
// reported to be safe, and none in part.
#include <gtest/gtest.h>

#include <optional>

#include "keyed/check/check.h"
#include "keyed/workload.h"
#include "platform/scratch.h"
#include "platform/whole_file.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

constexpr size_t kSector = 512;

// One file as the programs see it, and as a disk may have it.
class FileOnDisk {
 public:
  FileOnDisk(std::string content = {}) : now_(content), disk_(std::move(content)) {}

  // written: how many of a hundred sectors reach the disk soon.
  void Apply(const DiskEvent& event, unsigned written, std::mt19937& random) {
    switch (event.kind) {
      case DiskEvent::kWrite:
        now_.resize(std::max<size_t>(now_.size(), event.offset + event.bytes.size()));
        event.bytes.copy(&now_[event.offset], event.bytes.size());
        for (size_t at = event.offset / kSector * kSector; at < event.offset + event.bytes.size();
             at += kSector)
          if (random() % 100 < written) WriteSector(at);
        break;
      case DiskEvent::kResize:
        now_.resize(event.offset);
        if (random() % 100 < written) disk_.resize(event.offset);
        break;
      case DiskEvent::kSync:
        disk_ = now_;
        erased_.reset();
        break;
      case DiskEvent::kErase:
        if (random() % 2) erased_ = disk_;
        now_.clear();
        disk_.clear();
    }
  }

  // The name of an erased file may come back.
  const std::string& OnDisk() const { return erased_ ? *erased_ : disk_; }

 private:
  void WriteSector(size_t at) {
    std::string_view sector = std::string_view(now_).substr(at, kSector);
    disk_.resize(std::max(disk_.size(), at + sector.size()));
    sector.copy(&disk_[at], sector.size());
  }

  std::string now_, disk_;
  std::optional<std::string> erased_;
};

class PowerCutTest : public ScratchFolder, public testing::WithParamInterface<Layout> {
 protected:
  // After so many events the file had to hold one of the states from the first one on.
  struct Moment {
    size_t events;
    size_t safe;
  };

  void Run();
  void CutAt(size_t events, unsigned written);

  std::string created_, live_;
  std::vector<DiskEvent> events_;
  std::vector<Model> states_{{}};
  std::vector<Moment> moments_;  // for each state that which was reached with it
  std::mt19937 random_{5};
};

void PowerCutTest::Run() {
  constexpr unsigned kStatements = 150;
  KeyedFiles files;
  files.Create("data", DefinitionFor(GetParam().format, GetParam().anyLength));
  created_ = ReadWholeFile("data");
  DiskRecord record;
  size_t safe = 0;
  auto note = [&](bool isSafe) {
    if (isSafe) safe = states_.size() - 1;
    moments_.push_back({record.events.size(), safe});
  };
  note(true);
  auto file = files.Open(File::Open("data"));
  for (unsigned i = 0; i < kStatements; ++i) {
    states_.push_back(states_.back());
    bool isCommitted = i % 9 == 5;
    if (isCommitted) file->BeginTransaction();
    RunStatement(file.get(), states_.back(), i, kStatements);
    if (isCommitted) file->EndTransaction(true);
    note(isCommitted);
    if (i % 50 == 20) live_ = ReadWholeFile("data.vltlive");
    if (i % 40 != 39) continue;
    file->Close();
    note(true);
    file = files.Open(File::Open("data"));
    if (i % 80 == 79) {
      ASSERT_TRUE(file->TryTakeAlone());
    }
  }
  ASSERT_TRUE(file->TryTakeAlone());
  file->RebuildKey(1);
  states_.push_back({});
  file->Purge();
  note(true);
  states_.push_back({});
  RunStatement(file.get(), states_.back(), 0, kStatements);
  file->Close();
  note(true);
  events_ = std::move(record.events);
}

void PowerCutTest::CutAt(size_t count, unsigned written) {
  std::map<std::string, FileOnDisk> disk = {{"data", created_}};
  for (size_t i = 0; i < count; ++i)
    if (events_[i].file != "data.vltlive")
      disk[events_[i].file].Apply(events_[i], written, random_);
  // The shared memory has a file too. Whatever the disk has of it belongs to another run of the system.
  live_.replace(8, 8, "last run");
  disk["data.vltlive"] = live_;
  for (auto& [name, file] : disk) WriteWholeFile(name, file.OnDisk());

  size_t last = 0;
  while (last + 1 < moments_.size() && moments_[last].events < count) ++last;
  EXPECT_EQ(CheckKeyedFile("data").faults, std::vector<std::string>());
  KeyedFiles files;
  auto file = files.Open(File::Open("data"));
  Model found = ReadAll(*file, 0);
  file->Close();
  EXPECT_EQ(CheckKeyedFile("data").faults, std::vector<std::string>());
  size_t safe = moments_[last > 0 ? last - 1 : 0].safe;
  bool isKnown = std::find(states_.begin() + static_cast<ptrdiff_t>(safe), states_.end(), found) !=
                 states_.end();
  EXPECT_TRUE(isKnown) << found.size() << " records, " << states_[safe].size() << " were safe";
}

TEST_P(PowerCutTest, LeavesTheFileWhole) {
  Run();
  for (int cuts = IsLongRun() ? 1000 : 40; cuts > 0 && !HasFailure(); --cuts) {
    size_t count = random_() % (events_.size() + 1);
    unsigned written = std::array{0, 10, 50, 90, 100}[random_() % 5];
    SCOPED_TRACE(testing::Message() << "after " << count << " of " << events_.size() << " events, "
                                    << written << " % written");
    CutAt(count, written);
  }
}

INSTANTIATE_TEST_SUITE_P(Layouts, PowerCutTest, kAllLayouts, NameOf);

}  // namespace
}  // namespace vlt
