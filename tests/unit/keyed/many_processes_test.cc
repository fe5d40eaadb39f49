// Processes write, rewrite, remove and read the same records at the same time. The results are
// compared with a model in shared memory.
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mman.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <numeric>
#include <random>

#include "keyed/check/check.h"
#include "keyed/full_disk.h"
#include "keyed/key1/header.h"
#include "keyed/keyed_file.h"
#include "keyed/layouts.h"
#include "platform/other_process.h"
#include "platform/scratch.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

constexpr int kProcesses = 8;
constexpr unsigned kKeys = 3000;
constexpr unsigned kLongest = 100;

// Model of the file: for each key, a letter that is repeated. A process locks a key while it uses
// it, so that the model and the file change together.
struct Model {
  struct Record {
    std::atomic<bool> isTaken;
    uint8_t length;  // 0: there is no record
    char letter;

    std::string Text() const { return std::string(length, letter); }
  };
  Record records[kKeys];
  std::atomic<Clock::time_point> begun;  // when the first record was written

  static Model& Share() {
    void* memory =
        mmap(nullptr, sizeof(Model), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    return *new (memory) Model();
  }
};

// Creates a file as earlier versions did: in files with blocks, records move when they grow, until
// a process opens the file exclusively.
void CreateAsBefore(const std::string& name, const KeyedDefinition& definition) {
  KeyedFiles().Create(name, definition);
  if (definition.anyLength) File::Open(name).Write(Key1Header::kOptions, std::string_view("\0", 1));
}

std::string KeyOf(unsigned number) {
  return std::to_string(10000 + number);
}

bool IsWhole(std::string_view data) {
  return !data.empty() && data.find_first_not_of(data[0]) == data.npos;
}

// Returns 0 or the number of an error.
int WorkOn(KeyedFile& file, unsigned number, Model::Record& record, std::mt19937& random) {
  const std::string key = KeyOf(number);
  const KeyedAnswer expected = record.length ? KeyedAnswer::kDone : KeyedAnswer::kMissing;
  const std::string text(1 + random() % kLongest, static_cast<char>('a' + random() % 26));
  auto keep = [&] {
    record.length = static_cast<uint8_t>(text.size());
    record.letter = text[0];
  };
  std::string_view data;
  switch (random() % 6) {
    case 0:
    case 1:
      if (file.Write({.key = key}, text) != KeyedAnswer::kDone) return 1;
      keep();
      return 0;
    case 2:
      if (file.Remove({.key = key}) != expected) return 2;
      record.length = 0;
      return 0;
    case 3:
      if (file.Extract({.key = key}, data) != expected) return 3;
      if (!record.length) return 0;
      if (data != record.Text()) return 4;
      if (file.Write({}, text) != KeyedAnswer::kDone) return 5;
      keep();
      return 0;
    default:
      if (file.Read({.key = key}, data) != expected) return 6;
      return record.length && data != record.Text() ? 7 : 0;
  }
}

int WorkFor(std::chrono::milliseconds time, Model& model, unsigned seed, bool sharesMemory) {
  KeyedFiles files;
  files.host.sharesMemory = sharesMemory;
  auto file = files.Open(File::Open("data"));
  std::mt19937 random(seed);
  std::string_view data;
  while (model.begun.load() == Clock::time_point() || Clock::now() < model.begun.load() + time) {
    const unsigned number = random() % kKeys;
    Model::Record& record = model.records[number];
    while (record.isTaken.exchange(true)) sched_yield();
    const int fault = WorkOn(*file, number, record, random);
    if (Clock::time_point none; record.length)
      model.begun.compare_exchange_strong(none, Clock::now());
    record.isTaken = false;
    if (fault) return fault;
    // Other processes change the records that are read here in the order of a key. Each record must
    // still be complete.
    const int key = static_cast<int>(random() % 2);
    for (int i = 0; i < 3; ++i)
      if (file->Read({.keyNumber = key}, data) == KeyedAnswer::kDone && !IsWhole(data)) return 8;
  }
  return 0;
}

class ManyProcessesTest : public ScratchFolder, public testing::WithParamInterface<Layout> {
 protected:
  void Work(const std::function<bool(unsigned)>& sharesMemory);
};

void ManyProcessesTest::Work(const std::function<bool(unsigned)>& sharesMemory) {
  KeyedDefinition d = GetParam().Define(5, kLongest);
  d.keys.push_back({"", {{0, 0, 3, 0, 0}}});
  CreateAsBefore("data", d);
  Model& model = Model::Share();
  const std::chrono::milliseconds time(IsLongRun() ? 60000 : 300);
  std::vector<pid_t> children;
  for (unsigned i = 0; i < kProcesses; ++i) {
    pid_t child = fork();
    if (child == 0) _exit(InOtherProcess([&] { return WorkFor(time, model, i, sharesMemory(i)); }));
    children.push_back(child);
  }
  for (pid_t child : children) {
    int status;
    waitpid(child, &status, 0);
    EXPECT_EQ(WEXITSTATUS(status), 0);
  }

  KeyedFiles files;
  auto file = files.Open(File::Open("data"));
  std::string_view data;
  size_t count = 0;
  for (unsigned number = 0; number < kKeys; ++number) {
    const Model::Record& record = model.records[number];
    if (!record.length) continue;
    ++count;
    ASSERT_EQ(file->Read({}, data), KeyedAnswer::kDone);
    ASSERT_EQ(data, record.Text()) << KeyOf(number);
  }
  EXPECT_EQ(file->Read({}, data), KeyedAnswer::kEnd);
  EXPECT_EQ(file->Records(), count);
  EXPECT_GT(count, 0u);
  EXPECT_EQ(CheckKeyedFile("data").faults, std::vector<std::string>());
}

TEST_P(ManyProcessesTest, AgreeWithOneModel) {
  Work([](unsigned) { return true; });
}

TEST_P(ManyProcessesTest, AgreeWithoutSharedMemory) {
  Work([](unsigned) { return false; });
}

// Some processes work on the server, others on other computers.
TEST_P(ManyProcessesTest, AgreeFromSeveralComputers) {
  Work([](unsigned process) { return process % 2 == 0; });
}

std::string OtherName(const std::string& name) {
  return name == "data" ? "moved" : "data";
}

// Other operations on a file that programs have open. Processes that open it later use its new
// name.
void Disturb(std::string& name, std::mt19937& random) {
  const std::string other = OtherName(name);
  switch (random() % 6) {
    case 0:
      fs::rename(name, other);
      name = other;
      break;
    case 1:
      fs::remove(other);
      fs::create_hard_link(name, other);
      name = other;
      break;
    case 2: {  // a copy during a save can be inconsistent, but does no harm
      std::error_code noRoom;
      fs::copy_file(name, "copy", noRoom);
      const int answer = InOtherProcess([] {
        KeyedFiles files;
        std::string_view data;
        try {
          for (auto file = files.Open(File::Open("copy"));
               file->Read({}, data) == KeyedAnswer::kDone;)
            continue;
        } catch (const ValueError&) {
        }
        return 0;
      });
      EXPECT_EQ(answer, 0);
      fs::remove("copy");
      break;
    }
    case 3:
      FillDisk();
      break;
    case 4:
      fs::remove("filler");
  }
}

// Processes are killed at random moments, while the others continue. The file is renamed, linked
// and copied, and the disk is full at times. Each process adds its own records and counts them.
void SurviveEachOther(const Layout& layout, bool hasSmallDisk) {
  constexpr int kWriters = 4;
  std::string name = "data";
  CreateAsBefore(name, layout.Define(8, kLongest));
  void* memory = mmap(nullptr, 4096, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  auto* written = new (memory) std::atomic<unsigned>[kWriters]();
  auto keyOf = [](int writer, unsigned n) {
    return std::to_string(writer * 1000000 + 1000000 + n);
  };
  std::vector<pid_t> writers(kWriters);
  std::mt19937 random(3);
  auto start = [&](int writer, unsigned killAt) {
    writers[writer] = fork();
    if (writers[writer] != 0) return;
    _exit(InOtherProcess([&] {
      KillAtWrite(killAt, killAt % 2);
      KeyedFiles own;
      std::unique_ptr<KeyedFile> file;
      for (unsigned n = written[writer];;) try {
          if (!file) file = own.Open(File::Open(name));
          if (file->Write({.key = keyOf(writer, n)}, "x") != KeyedAnswer::kDone) return 1;
          written[writer] = ++n;
        } catch (const ValueError& error) {
          if (error.error == Error::NoFile)
            name = OtherName(name);  // the file was just renamed
          else if (error.error != ErrorForOsNumber(kOsDiskFull))
            return 2;
          usleep(1000);
          // A process without disk space for a long time is killed, too.
          if (ChangeIsTorn()) DieNow();
        }
    }));
  };
  for (int writer = 0; writer < kWriters; ++writer) start(writer, 1 + random() % 2000);
  for (int kills = IsLongRun() ? 1000 : 30; kills > 0; --kills) {
    int status;
    pid_t killed = wait(&status);
    ASSERT_EQ(static_cast<int8_t>(WEXITSTATUS(status)), -SIGKILL);
    if (hasSmallDisk) Disturb(name, random);
    auto at = std::find(writers.begin(), writers.end(), killed);
    start(static_cast<int>(at - writers.begin()), 1 + random() % 2000);
  }
  fs::remove("filler");
  while (wait(nullptr) > 0) continue;

  EXPECT_EQ(CheckKeyedFile(name).faults, std::vector<std::string>());
  KeyedFiles files;
  auto file = files.Open(File::Open(name));
  std::string_view data;
  for (int writer = 0; writer < kWriters; ++writer)
    for (unsigned n = 0; n < written[writer]; ++n)
      ASSERT_EQ(file->Read({.key = keyOf(writer, n)}, data), KeyedAnswer::kDone)
          << writer << " " << n;
}

TEST_P(ManyProcessesTest, SurviveEachOther) {
  const int megabytes = IsLongRun() ? 400 : 64;  // the size that the records need
  if (!OnSmallDisk(megabytes, [] { SurviveEachOther(GetParam(), true); }))
    SurviveEachOther(GetParam(), false);
}

// Eight processes count in five records, most of which are locked at any time. A busy machine
// distorts the shares.
TEST_P(ManyProcessesTest, GetTheirShares) {
  if (!IsLongRun()) GTEST_SKIP();
  constexpr int kRecords = 5;
  KeyedFiles files;
  files.Create("data", GetParam().Define(5, kLongest));
  for (int i = 0; i < kRecords; ++i) files.Open(File::Open("data"))->Write({.key = KeyOf(i)}, "x");
  void* memory = mmap(nullptr, 4096, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  auto* counts = new (memory) std::atomic<int>[kProcesses]();
  const auto end = Clock::now() + std::chrono::seconds(3);
  for (int process = 0; process < kProcesses; ++process) {
    if (fork() != 0) continue;
    _exit(InOtherProcess([&] {
      KeyedFiles own;
      auto file = own.Open(File::Open("data"));
      std::mt19937 random(process);
      std::string_view data;
      while (Clock::now() < end) {
        if (file->Extract({.key = KeyOf(random() % kRecords)}, data) != KeyedAnswer::kDone)
          continue;
        if (file->Write({}, "y") == KeyedAnswer::kDone) ++counts[process];
      }
      return 0;
    }));
  }
  while (wait(nullptr) > 0) continue;
  const int all = std::accumulate(counts, counts + kProcesses, 0);
  EXPECT_GT(all, 3 * 20000);
  EXPECT_GT(*std::min_element(counts, counts + kProcesses), all / kProcesses / 4);
}

INSTANTIATE_TEST_SUITE_P(Layouts, ManyProcessesTest, kAllLayouts, NameOf);

}  // namespace
}  // namespace vlt
