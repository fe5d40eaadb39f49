// A transaction over several files, interrupted by a kill at each of its changes or by a power
// failure at any moment: all files contain it, or none does.
#include <gtest/gtest.h>

#include <atomic>
#include <chrono>
#include <filesystem>
#include <random>

#include "keyed/check/check.h"
#include "keyed/common/shadow_pages.h"
#include "keyed/disk.h"
#include "keyed/full_disk.h"
#include "keyed/keyed_file.h"
#include "keyed/layouts.h"
#include "platform/folder.h"
#include "platform/other_process.h"
#include "platform/scratch.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

// Runs transactions over keyed files, interrupts them, then opens the files again and counts how
// many contain the transaction. Most of the tests share three helpers: Create makes fresh files,
// Work or a loop like it writes the transaction, and FilesWithIt reopens the files, counts and
// checks them. Interruptions are a killed child process, a replay of recorded disk events cut
// short, refused accesses or an error from the commit's callback. Two other tests let several
// processes use the same files at once, to check waiting times and the numbering of orders. Files
// must be closed before they are checked, hence the inner blocks and the explicit clear and reset
// calls.
const std::vector<std::string> kNames = {"A", "B", "C"};

class TransactionTest : public ScratchFolder {
 protected:
  static void KillAtChanges(int step);

  static void Create() {
    KeyedFiles files;
    for (const std::string& name : kNames) {
      // Tests call this once per round in the same folder, so files of the round before are
      // replaced.
      if (FindFile(name)) EraseFile(name);
      files.Create(name, Layout{"", KeyedFormat::kKey2, false}.Define(8, 100));
    }
  }

  // Writes some records, so that there are shadow pages, and then the transaction. `decides` is
  // called when it is on the disk and therefore valid, `isDone` when it was reported as saved.
  static void Work(const std::function<void()>& begins, const std::function<void()>& isDone,
                   const std::function<void()>& decides = {}) {
    KeyedFiles files;
    std::vector<std::unique_ptr<KeyedFile>> open;
    std::vector<KeyedFile*> all;
    for (const std::string& name : kNames) {
      open.push_back(files.Open(File::Open(name)));
      all.push_back(open.back().get());
      all.back()->Write({.key = "first"}, "x");
    }
    // Called after the first records are written, so a kill set up here counts from the
    // transaction's own changes.
    begins();
    for (KeyedFile* file : all) {
      file->BeginTransaction();
      for (const char* key : {"1", "2"}) file->Write({.key = key}, "booked");
    }
    KeyedFile::CommitTogether(all, decides);
    for (KeyedFile* file : all) file->EndTransaction(true);
    isDone();
    // These writes give a late kill something to hit after the transaction has been reported as
    // saved, when it must be in all files.
    for (KeyedFile* file : all) file->Write({.key = "later"}, "x");
  }

  // Returns how many of the files contain the transaction. Begins with the file `first`, so that
  // the order differs.
  static size_t FilesWithIt(size_t first, const std::vector<std::string>& names = kNames) {
    size_t count = 0;
    KeyedFiles files;
    std::string_view data;
    for (size_t i = 0; i < names.size(); ++i) {
      // With three files and `first` = 4, the order is B, C, A. Each file is closed at the end of
      // its round, before the next one is opened.
      auto file = files.Open(File::Open(names[(first + i) % names.size()]));
      const bool has = file->Read({.key = "1"}, data) == KeyedAnswer::kDone;
      // Both records belong to one transaction, so within a file they are found together or not at
      // all.
      EXPECT_EQ(file->Read({.key = "2"}, data) == KeyedAnswer::kDone, has);
      count += has;
      // The file must also accept new records after the interruption, not just be readable.
      EXPECT_EQ(file->Write({.key = "after"}, "x"), KeyedAnswer::kDone);
    }
    for (const std::string& name : names)
      EXPECT_EQ(CheckKeyedFile(name).faults, std::vector<std::string>());
    return count;
  }
};

TEST_F(TransactionTest, IsInAllFilesOrNoneAfterAKill) {
  KillAtChanges(IsLongRun() ? 1 : 3);
}

TEST_F(TransactionTest, IsInAllFilesOrNoneOnBtrfs) {
  if (!OnBtrfs(200, [] { KillAtChanges(IsLongRun() ? 1 : 7); }))
    GTEST_SKIP() << "no disk of its own";
}

void TransactionTest::KillAtChanges(int step) {
  std::map<size_t, int> seen;
  // The loop ends with the first round in which the child outlives its kill point and returns 0.
  // That round has the whole transaction, so it also covers the case without a kill.
  for (int at = 1, status = -1; status != 0; at += step) {
    Create();
    status = InOtherProcess([&] {
      // The callers' steps 1, 3 and 7 are odd, so `at` alternates between odd and even, and with
      // it the second argument: at step 3, `at` is 1, 4, 7 and the argument 1, 0, 1.
      Work([&] { KillAtWrite(at, at % 2); }, [] {});
      return 0;
    });
    ASSERT_TRUE(status == 0 || status == -SIGKILL) << status;
    const size_t files = FilesWithIt(static_cast<size_t>(at));
    ++seen[files];
    ASSERT_TRUE(files == 0 || files == kNames.size()) << files << " after a kill at change " << at;
  }
  // Both results must have occurred, none and all three. Otherwise the kills would all have been
  // on one side of the commit, and the loop would have proved little.
  EXPECT_EQ(seen.size(), 2u);
}

// The files have other names when they are opened again: the folder was renamed, copied or
// restored, or one of them was renamed.
TEST_F(TransactionTest, IsWholeWhereverTheFilesAre) {
  namespace fs = std::filesystem;
  enum { kFolderRenamed, kFileRenamed, kCopied, kWays };
  // Counts the checks that found the transaction in one or two of the three files; 0 and 3 both
  // give remainder 0.
  int halves = 0;
  for (int at = 1, status = -1; status != 0; at += IsLongRun() ? 1 : 2) {
    fs::create_directory("old");
    fs::current_path("old");
    Create();
    status = InOtherProcess([&] {
      Work([&] { KillAtWrite(at); }, [] {});
      return 0;
    });
    fs::current_path("..");
    // The way changes with each round, and `first` only after several, so that each way meets
    // different files. In a short run, `at` = 9 gives 9 / 2 % 3 = 1, a renamed file, and 9 / 6 =
    // 1, which is B.
    const int way = at / (IsLongRun() ? 1 : 2) % kWays;
    const size_t first = static_cast<size_t>(at / 6) % kNames.size();
    if (way == kFolderRenamed) fs::rename("old", "new");
    if (way == kCopied) fs::copy("old", "new");
    if (way != kFileRenamed) {
      if (way == kCopied) {
        fs::current_path("old");
        // The original is opened and written to first. The copy is checked on its own afterwards
        // and must still be whole.
        halves += FilesWithIt(first) % kNames.size() != 0;
        fs::current_path("..");
      }
      fs::current_path("new");
      halves += FilesWithIt(first) % kNames.size() != 0;
      fs::current_path("..");
    } else {
      fs::current_path("old");
      const std::string other = "renamed";
      fs::rename(kNames[first], other);
      std::vector<std::string> names = kNames;
      names[first] = other;
      // Starting at `first` + 1 puts the renamed file last, so the others are opened while it has
      // not been looked at yet.
      halves += FilesWithIt(first + 1, names) % kNames.size() != 0;
      fs::current_path("..");
    }
    ASSERT_EQ(halves, 0) << "after a kill at change " << at << ", way " << way;
    fs::remove_all("old");
    // Only two of the ways create this folder; remove_all accepts a path that doesn't exist.
    fs::remove_all("new");
  }
}

TEST_F(TransactionTest, IsInAllFilesOrNoneAfterAPowerCut) {
  Create();
  std::map<std::string, FileOnDisk> before;
  std::vector<DiskEvent> events;
  size_t decided = 0, done = 0;
  {
    DiskRecord record;
    MemoryOnDisk memory(record, kNames);
    // The contents before the transaction are the starting point to which the recorded events are
    // applied later.
    for (const std::string& name : kNames) before.emplace(name, ReadWholeFile(name));
    Work([] {},
         [&] {
           MemoryChanged();
           done = record.events.size();
         },
         [&] { decided = record.events.size(); });
    // Copied because the record ends with this block, while the replay below needs the events.
    events = record.events;
  }
  // The critical moments are few: half of the failures happen before the commit is certainly on the
  // disk.
  const auto next =
      std::find_if(events.begin() + static_cast<ptrdiff_t>(decided), events.end(),
                   [](const DiskEvent& event) { return event.kind == DiskEvent::kSync; });
  // The number of events from the decision up to, but without, the next sync. If no sync follows,
  // it reaches to the end of the events.
  const size_t deciding = static_cast<size_t>(next - events.begin()) - decided;
  std::mt19937 random(7);
  for (int cuts = IsLongRun() ? 2000 : 100; cuts > 0 && !HasFailure(); --cuts) {
    // Odd rounds cut anywhere, from no event to all of them. Even rounds cut in the critical
    // stretch: with `decided` = 40 and `deciding` = 3, `count` is 40 to 43, and even 43 leaves out
    // the sync, which is event 43 counted from 0. The + 1 also keeps the divisor from being 0.
    const size_t count =
        cuts % 2 ? random() % (events.size() + 1) : decided + random() % (deciding + 1);
    const unsigned written = std::array{0, 10, 50, 90, 100}[random() % 5];
    // Each failure starts from a fresh copy, so that no round sees changes of another.
    auto disk = before;
    for (size_t i = 0; i < count; ++i) disk.at(events[i].file).Apply(events[i], written, random);
    for (auto& [name, file] : disk) file.OnDisk().Save(name);
    const size_t files = FilesWithIt(random());
    // Having it in no file is allowed only if the failure came before the transaction was reported
    // as saved. From `done` on, it must be in all files.
    EXPECT_TRUE(files == kNames.size() || (files == 0 && count < done))
        << files << " files after " << count << " of " << events.size() << " events, " << written
        << " % written";
  }
}

// A program writes without a pause, while another one keeps a transaction open. New programs can
// read and write during the first, and read during the second.
TEST_F(TransactionTest, KeepsNobodyOutForLong) {
  using Clock = std::chrono::steady_clock;
  Create();
  // A shared mapping stays common to both processes after the fork, so the child sees each new
  // value of `stage`. An ordinary variable would be copied.
  void* memory = mmap(nullptr, 4096, PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
  auto& stage = *new (memory) std::atomic<int>(0);
  const pid_t booking = fork();
  if (booking == 0)
    _exit(InOtherProcess([&] {
      KeyedFiles files;
      auto file = files.Open(File::Open("A"));
      while (stage < 2) {
        file->BeginTransaction();
        file->Write({.key = "sum"}, "x");
        // In stage 1 the transaction stays open for 0.4 seconds with a record written but not
        // committed.
        if (stage == 1) usleep(400000);
        KeyedFile::CommitTogether({file.get()});
        file->EndTransaction(true);
        if (stage == 0) usleep(20);  // time for the program's other statements
      }
      return 0;
    }));
  {
    KeyedFiles files;
    auto file = files.Open(File::Open("A"));
    std::string_view data;
    int done = 0;
    for (const auto start = Clock::now(); Clock::now() - start < std::chrono::seconds(1); ++done) {
      file->Write({.key = "other"}, "x");
      file->Read({.key = "sum"}, data);
    }
    // More than 50 rounds in a second means that a write and a read together take less than 20 ms
    // on average, despite the other program's transactions.
    EXPECT_GT(done, 50);
  }
  stage = 1;
  // Gives the other program time to be inside its long transaction. About 300 ms of that remain,
  // so a reader that had to wait for its end would miss the limit of 200 ms below.
  usleep(100000);
  {
    KeyedFiles files;
    const auto start = Clock::now();
    auto file = files.Open(File::Open("A"));
    std::string_view data;
    EXPECT_EQ(file->Read({.key = "other"}, data), KeyedAnswer::kDone);
    EXPECT_LT(Clock::now() - start, std::chrono::milliseconds(200));
  }
  // Ends the other program's loop; without it, waitpid would never return.
  stage = 2;
  int status;
  waitpid(booking, &status, 0);
  EXPECT_EQ(status, 0);
}

// A database in the same transaction commits while the files can still be committed or rolled back.
TEST_F(TransactionTest, CountsOnlyWithWhatBelongsToIt) {
  for (const size_t count : {size_t{1}, kNames.size()}) {
    Create();
    KeyedFiles files;
    std::vector<std::unique_ptr<KeyedFile>> open;
    std::vector<KeyedFile*> all;
    for (size_t i = 0; i < count; ++i) {
      all.push_back(open.emplace_back(files.Open(File::Open(kNames[i]))).get());
      all.back()->BeginTransaction();
      for (const char* key : {"1", "2"}) all.back()->Write({.key = key}, "booked");
    }
    // An error from the callback reaches the caller and leaves the transactions open, so the same
    // files can be committed again below.
    EXPECT_THROW(KeyedFile::CommitTogether(all, [] { Fail(Error::Busy); }), ValueError);
    bool isCommitted = false;
    KeyedFile::CommitTogether(all, [&] { isCommitted = true; });
    EXPECT_TRUE(isCommitted);
    for (KeyedFile* file : all) file->EndTransaction(true);
    open.clear();
    // All three files are examined, but only the first `count` took part: with `count` = 1, just A
    // may contain the transaction.
    EXPECT_EQ(FilesWithIt(0), count);

    // The program gets the error, and is killed before it can react.
    Create();
    EXPECT_EQ(InOtherProcess([&] {
                KeyedFiles own;
                std::vector<KeyedFile*> changed;
                for (size_t i = 0; i < count; ++i) {
                  // release() keeps the file open beyond this statement. Nothing deletes it, as
                  // the process is killed inside the callback.
                  changed.push_back(own.Open(File::Open(kNames[i])).release());
                  changed.back()->BeginTransaction();
                  for (const char* key : {"1", "2"}) changed.back()->Write({.key = key}, "booked");
                }
                KeyedFile::CommitTogether(changed, [] { DieNow(); });
                return 0;
              }),
              -SIGKILL);
    EXPECT_EQ(FilesWithIt(0), 0u);
  }
}

uint64_t TransactionStagedIn(const std::string& name) {
  // Opens the file a second time, for reading only, while the test still has it open for its
  // transaction.
  return ShadowPages::StagedIn(File::Open(name, Access::kRead, Sharing::kUnseen)).transaction;
}

// A disk refuses a single access, or all accesses from one on. A program that gets an error repeats
// its work.
TEST_F(TransactionTest, IsRefusedOrCounts) {
  LeaveOutSyncs();  // so that all accesses come in sequence
  for (const size_t count : {size_t{1}, kNames.size()})
    for (const bool goesOn : {false, true}) {
      std::map<bool, int> seen;
      // Each round refuses a later access, until one ends without having reached it. That last
      // round runs undisturbed and gives the saved result.
      for (int at = 1, isReached = true; isReached && !HasFailure(); ++at) {
        SCOPED_TRACE(testing::Message()
                     << count << " files, access " << at << (goesOn ? "..." : ""));
        Create();
        std::vector<std::string> told;
        {
          KeyedFiles files;
          files.host.report = [&](const std::string& text) { told.push_back(text); };
          std::vector<std::unique_ptr<KeyedFile>> open;
          std::vector<KeyedFile*> all;
          for (size_t i = 0; i < count; ++i) {
            all.push_back(open.emplace_back(files.Open(File::Open(kNames[i]))).get());
            all.back()->Write({.key = "first"}, "x");
            all.back()->BeginTransaction();
            for (const char* key : {"1", "2"}) all.back()->Write({.key = key}, "booked");
          }
          bool isSaved = true;
          // Set only now, so that access 1 is the first change of the commit and not one of the
          // writes above.
          RefuseAccess(DiskAccess::kChange, at, goesOn);
          try {
            KeyedFile::CommitTogether(all);
          } catch (const OsError&) {
            isSaved = false;
            // A refused commit must leave nothing staged in any file, or a later opening could
            // take it for a valid transaction.
            for (const std::string& name : kNames) EXPECT_EQ(TransactionStagedIn(name), 0u) << name;
          }
          // Ending must not throw even while the disk still refuses: the result is already decided
          // by `isSaved`.
          for (KeyedFile* file : all) EXPECT_NO_THROW(file->EndTransaction(isSaved));
          // Number 0 ends the refusals, so that the reads and checks below work, and the result
          // tells whether access `at` was reached.
          isReached = RefuseAccess(DiskAccess::kChange, 0);
          // A message is expected in just one case: the transaction counts, but the disk goes on
          // refusing the changes after it. The commit can't report this as an error any more.
          EXPECT_EQ(!told.empty(), isSaved && isReached && goesOn);
          std::string_view data;
          for (KeyedFile* file : all)
            EXPECT_EQ(file->Read({.key = "1"}, data) == KeyedAnswer::kDone, isSaved);
          ++seen[isSaved];
          // Carries the result out of the block, as `isSaved` ends with it. It must come after the
          // check that `told` is empty.
          told.push_back(isSaved ? "saved" : "refused");
        }
        EXPECT_EQ(FilesWithIt(static_cast<size_t>(at)), told.back() == "saved" ? count : 0);
      }
      EXPECT_EQ(seen.size(), 2u);
    }
}

// Eight programs assign numbers to orders, write them and read them, and are killed at random
// moments: no number is assigned twice, each order exists as soon as its number does, and the total
// includes all orders.
class Shop {
 public:
  explicit Shop(unsigned seed) : random_(seed) {
    for (const std::string& name : kNames) files_.push_back(all_.Open(File::Open(name)));
  }

  // Returns 0 or the number of an error.
  int Work() {
    // Ends only with an error, so a program without one runs until it is killed.
    for (;;) {
      const int fault = random_() % 4 == 0 ? Sell() : Look();
      if (fault) return fault;
    }
  }

 private:
  // Indexes into `files_`, in the order of `kNames`: A holds the last number, B the orders, C the
  // total.
  enum { kNumbers, kOrders, kSums };

  unsigned Get(int file, std::string_view key) {
    std::string_view data;
    // Any answer but kDone counts as 0, so a missing record reads like a number that was never
    // assigned.
    const bool isThere = files_[file]->Read({.key = key}, data, false) == KeyedAnswer::kDone;
    return isThere ? ToNumber(data) : 0;
  }
  static unsigned ToNumber(std::string_view data) {
    return static_cast<unsigned>(std::stoul(std::string(data)));
  }
  // Adding 10000000 gives all keys eight digits, for example 10000042 for 42, up to the number
  // 89999999.
  static std::string KeyOf(unsigned number) { return std::to_string(10000000 + number); }

  int Sell() {
    KeyedFile& numbers = *files_[kNumbers];
    std::string_view data;
    unsigned last = 0;
    // The number is locked by its record; otherwise by the transaction.
    const bool isHeld = random_() % 2;
    if (isHeld) {
      const KeyedAnswer answer = numbers.Extract({.key = "last"}, data);
      if (answer == KeyedAnswer::kBusy) return 0;
      if (answer == KeyedAnswer::kDone) last = ToNumber(data);
      // Without a record there is nothing to lock, so the very first number always comes from the
      // other branch, which reads inside the transaction.
      if (answer == KeyedAnswer::kMissing) return 0;
    }
    for (auto& file : files_) file->BeginTransaction();
    // Must come after BeginTransaction. Read before it without a lock, the same last number could
    // be seen by two programs.
    if (!isHeld) last = Get(kNumbers, "last");
    const unsigned number = last + 1;
    int fault = 0;
    const KeyedAnswer written = numbers.Write({.key = "last"}, std::to_string(number));
    // Another program may hold the record. That is no error: the transaction is rolled back below
    // and the sale is dropped.
    if (written == KeyedAnswer::kDone) {
      // kNew demands that the order doesn't exist yet, so a number assigned twice shows up here as
      // error 1.
      if (files_[kOrders]->Write({.key = KeyOf(number)}, "order", {.wanted = WriteOptions::kNew}) !=
          KeyedAnswer::kDone)
        fault = 1;
      files_[kSums]->Write({.key = "sum"}, std::to_string(Get(kSums, "sum") + 1));
      std::vector<KeyedFile*> changed;
      for (auto& file : files_) changed.push_back(file.get());
      // Varies which file comes first in the commit, so that kills meet different orders.
      std::rotate(changed.begin(), changed.begin() + random_() % 3, changed.end());
      if (random_() % 8 == 0) KillAtWrite(1 + random_() % 100, random_() % 2);
      if (!fault) KeyedFile::CommitTogether(changed);
    }
    // Rolls back all three files together if the number or the order wasn't written, so the number
    // is free again.
    for (auto& file : files_) file->EndTransaction(written == KeyedAnswer::kDone && !fault);
    return fault;
  }

  int Look() {
    std::string_view data;
    // Looks without a transaction, so other programs may sell between the reads, and their order
    // matters. If 7 is read here and order 8 follows, a total of 8 is fine. With the total read
    // first, 7 and then 8 would look like error 3.
    const unsigned last = Get(kNumbers, "last");
    if (last && files_[kOrders]->Read({.key = KeyOf(last)}, data) != KeyedAnswer::kDone) return 2;
    const unsigned sum = Get(kSums, "sum");
    if (sum < last) return 3;
    // The total equals the newest number at its commit, so an order with that number must exist as
    // well.
    return sum && files_[kOrders]->Read({.key = KeyOf(sum)}, data) != KeyedAnswer::kDone ? 4 : 0;
  }

  // Declared before `files_`, so it is destroyed after the files that were opened through it.
  KeyedFiles all_;
  std::vector<std::unique_ptr<KeyedFile>> files_;
  std::mt19937 random_;
};

TEST_F(TransactionTest, GivesNoNumberTwiceWhoeverIsKilled) {
  using Clock = std::chrono::steady_clock;
  constexpr int kPrograms = 8;
  Create();
  std::mt19937 random(11);
  std::vector<std::unique_ptr<OtherProcess>> programs;
  auto start = [&] {
    // The seed is drawn in the parent for each start, so a replacement doesn't repeat the choices
    // of the program it replaces.
    return std::make_unique<OtherProcess>([seed = random()] { EXPECT_EQ(Shop(seed).Work(), 0); });
  };
  while (programs.size() < kPrograms) programs.push_back(start());
  const auto end = Clock::now() + std::chrono::seconds(IsLongRun() ? 600 : 2);
  while (Clock::now() < end && !HasFailure()) {
    usleep(1000 + random() % 50000);
    auto& program = programs[random() % kPrograms];
    program->Kill();
    program = start();
  }
  // No program may still be selling while the totals are compared.
  programs.clear();

  KeyedFiles files;
  std::string_view data;
  auto numbers = files.Open(File::Open("A")), orders = files.Open(File::Open("B")),
       sums = files.Open(File::Open("C"));
  ASSERT_EQ(numbers->Read({.key = "last"}, data), KeyedAnswer::kDone);
  // Numbers have no gaps, as a sale that fails takes its number back. If the third sale is rolled
  // back, the last number is 2 and B has 2 records.
  EXPECT_EQ(data, std::to_string(orders->Records()));
  ASSERT_EQ(sums->Read({.key = "sum"}, data), KeyedAnswer::kDone);
  EXPECT_EQ(data, std::to_string(orders->Records()));
  if (IsLongRun()) std::printf("%s orders\n", std::string(data).c_str());
  for (auto* file : {&numbers, &orders, &sums}) file->reset();
  for (const std::string& name : kNames)
    EXPECT_EQ(CheckKeyedFile(name).faults, std::vector<std::string>());
}

}  // namespace
}  // namespace vlt
