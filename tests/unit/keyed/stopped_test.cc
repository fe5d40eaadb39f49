// Tests races systematically: a second process stops at each of its steps, in shared memory or on
// the disk, while others work with the same files. Then it continues, or is killed.
#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <optional>

#include "keyed/check/check.h"
#include "keyed/common/header_lock.h"
#include "keyed/keyed_file.h"
#include "keyed/layouts.h"
#include "platform/other_process.h"
#include "platform/scratch.h"
#include "platform/signals.h"

namespace vlt {
namespace {

namespace fs = std::filesystem;

// Halts a second process at step 1, 2, 3 and so on of an operation, and uses the same files from
// this process at each halt. Most tests let the child prepare and stop itself, open or change
// files here, and then call GoOn to bring it to the chosen step. Stops tells whether it halted
// again; in most loops, a child that gets through without a halt ends the search. Readers do the
// work on the files, and one Watch per round compares what all of them see. Rounds end with the
// files closed and checked for faults.
const std::vector<std::string> kNames = {"A", "B", "C"};
constexpr uint64_t kHeaderLock = 4096;  // for a file with blocks of this size

// Checks what readers see of a transaction over these files: everything or nothing, and it stays
// visible once anyone has seen it.
class Watch {
 public:
  // Key 2 must be there exactly when key 1 is. What was seen is remembered across calls, so one
  // Watch has to be passed to all readers of a round, in the order in which they look.
  void Look(KeyedFile& file) {
    std::string_view data;
    const bool has = file.Read({.key = "1"}, data) == KeyedAnswer::kDone;
    EXPECT_EQ(file.Read({.key = "2"}, data) == KeyedAnswer::kDone, has);
    EXPECT_TRUE(has || !wasSeen_) << "seen, and gone";
    if (has) EXPECT_EQ(data, "booked");
    wasSeen_ |= has;
  }
  bool WasSeen() const { return wasSeen_; }

 private:
  bool wasSeen_ = false;
};

// Keeps all the files open and counts how often the library had to wait. The callback usually
// continues the halted process, since a lock that it holds would otherwise not be released.
class Reader {
 public:
  explicit Reader(std::function<void()> wait = {}, Access access = Access::kReadWrite,
                  bool sharesMemory = true)
      : whileWaiting(std::move(wait)) {
    files.host.sharesMemory = sharesMemory;
    // The lambda keeps a pointer to this object, so a Reader must stay where it was built. It
    // looks up whileWaiting at each call, so a test can still replace the callback after the files
    // are open.
    files.host.whileWaiting = [this] {
      ++waits;
      if (whileWaiting) whileWaiting();
    };
    for (const std::string& name : kNames) open.push_back(files.Open(File::Open(name, access)));
  }
  void Look(Watch& watch) {
    for (auto& file : open) watch.Look(*file);
  }

  KeyedFiles files;
  std::vector<std::unique_ptr<KeyedFile>> open;
  std::function<void()> whileWaiting;
  int waits = 0;
};

// --- A transaction over several files

class StoppedTest : public ScratchFolder {
 protected:
  // New files for each round, so that a transaction from the round before can't be mistaken for
  // the present one.
  static void Create() {
    for (const std::string& name : kNames) {
      fs::remove(name);
      KeyedFiles().Create(name, Layout{"", KeyedFormat::kKey2, false}.Define(8, 100));
    }
  }

  // Stops before the transaction, and then at this step of it.
  static void Book(int step) {
    Reader own;
    for (auto& file : own.open) file->Write({.key = "first"}, "x");
    // Gives the parent the chance to open the files while they don't contain the transaction yet.
    raise(SIGSTOP);
    std::vector<KeyedFile*> all;
    for (auto& file : own.open) {
      all.push_back(file.get());
      file->BeginTransaction();
      for (const char* key : {"1", "2"}) file->Write({.key = key}, "booked");
    }
    // Set only after the writes, so that the halts fall into the common commit and the ends of the
    // single transactions.
    StopAtStep(step);
    KeyedFile::CommitTogether(all);
    for (KeyedFile* file : all) file->EndTransaction(true);
    StopAtStep(0);
  }

  // When all processes have finished, all files contain the transaction or none does, and they are
  // sound.
  static void CheckAll(Watch& watch) {
    Reader last;
    for (auto& file : last.open) file->Write({.key = "after"}, "x");
    size_t count = 0;
    std::string_view data;
    for (auto& file : last.open) {
      watch.Look(*file);
      count += file->Read({.key = "1"}, data) == KeyedAnswer::kDone;
    }
    // Closes the files before their contents and sizes on the disk are examined.
    last.open.clear();
    EXPECT_TRUE(count == 0 || count == kNames.size()) << count;
    for (const std::string& name : kNames) {
      EXPECT_EQ(CheckKeyedFile(name).faults, std::vector<std::string>());
      EXPECT_LT(fs::file_size(name), 200000u) << "pages were left behind";
    }
  }
};

// One reader has the files open since before the transaction, the other opens them while the
// writer is halted. Both must agree, and neither may wait, although the writer may be in the
// middle of its commit.
TEST_F(StoppedTest, TransactionCountsForAllAtOnce) {
  bool wasSeen = false;
  for (int step = 1; !HasFailure(); ++step) {
    SCOPED_TRACE(step);
    Create();
    OtherProcess writer([&] { Book(step); });
    writer.Stops();
    Reader present([&] { writer.GoOn(); });
    Watch watch;
    present.Look(watch);
    writer.GoOn();
    if (!writer.Stops()) break;
    Reader newcomer([&] { writer.GoOn(); });
    for (Reader* reader : {&present, &newcomer, &present}) {
      // Opening the files may have waited, which is allowed. Only waits during the look itself
      // count.
      reader->waits = 0;
      reader->Look(watch);
      EXPECT_EQ(reader->waits, 0) << "who reads has to wait";
    }
    // At least one halt must come after the transaction became visible, or the loop would have
    // compared nothing but its absence.
    wasSeen |= watch.WasSeen();
    writer.End();
    present.Look(watch);
    EXPECT_TRUE(watch.WasSeen());
    present.open.clear();
    newcomer.open.clear();
    CheckAll(watch);
  }
  EXPECT_TRUE(wasSeen);
}

// The next process completes the transaction, whatever its first operation is, while others read.
TEST_F(StoppedTest, TransactionOfAKilledProgramIsWhole) {
  enum {
    kReads,
    kReadsOnly,
    kExtractsBesideReaders,
    kClosesFirst,
    kClosesLast,
    kBooksNext,
    kFromAfar,
    kWays
  };
  int counts = 0, steps = 0;
  for (int round = 0; !HasFailure(); ++round) {
    // A long run tries each step in all 7 ways, a short one tries each step in a single way. Round
    // 8 is step 2, way 1 in the long run, but step 9, way 1 in the short one.
    const int step = 1 + round / (IsLongRun() ? kWays : 1), way = round % kWays;
    SCOPED_TRACE(testing::Message() << "step " << step << ", way " << way);
    Create();
    OtherProcess writer([&] { Book(step); });
    writer.Stops();
    Reader present;
    Watch watch;
    present.Look(watch);
    for (auto& file : present.open) file->Write({.key = "present"}, "x");
    writer.GoOn();
    if (!writer.Stops()) break;
    // In odd steps the transaction may be seen before the writer dies, and must then survive it.
    // In even steps the first look comes after the kill.
    if (step % 2) present.Look(watch);
    writer.Kill();
    std::string_view data;
    switch (way) {
      case kReads:
        Reader().Look(watch);
        break;
      case kReadsOnly:
        Reader({}, Access::kRead).Look(watch);
        break;
      case kExtractsBesideReaders: {
        // These files keep their shared locks until the end of the block, so Extract has to
        // succeed beside them.
        std::vector<File> others;
        for (const std::string& name : kNames) {
          others.push_back(File::Open(name));
          ASSERT_TRUE(others.back().TryLock({kHeaderLock}, LockKind::kShared));
        }
        for (auto& file : present.open) {
          const bool has = file->Extract({.key = "1"}, data) == KeyedAnswer::kDone;
          EXPECT_TRUE(has || !watch.WasSeen());
          file->ReleaseRecordLock();
          watch.Look(*file);
        }
        break;
      }
      case kClosesFirst:
        // Closing the first file is the first operation after the kill; the other two stay open
        // for the look below. The next way does the reverse and leaves only the first one open.
        present.open.erase(present.open.begin());
        break;
      case kClosesLast:
        while (present.open.size() > 1) present.open.pop_back();
        break;
      case kBooksNext: {
        size_t count = 0;
        for (auto& file : present.open) file->BeginTransaction();
        for (auto& file : present.open)
          count += file->Read({.key = "1"}, data) == KeyedAnswer::kDone;
        EXPECT_TRUE(count == 0 || count == kNames.size()) << count;
        for (auto& file : present.open) file->EndTransaction(false);
        break;
      }
      case kFromAfar: {
        present.open.clear();
        Reader other({}, Access::kReadWrite, false);
        other.Look(watch);
        // Writes in the order C, B, A, so that the work starts from the last file. The index is
        // compared before it is decremented and takes the values 2, 1 and 0.
        for (size_t i = kNames.size(); i-- > 0;) other.open[i]->Write({.key = "other"}, "x");
        other.Look(watch);
      }
    }
    present.Look(watch);
    present.open.clear();
    CheckAll(watch);
    counts += watch.WasSeen();
    ++steps;
  }
  // Some kills must come too early for the transaction to count and others late enough. Otherwise
  // the steps would have missed one of the two outcomes.
  EXPECT_GT(counts, 0);
  EXPECT_LT(counts, steps);
}

// The process that completes the transaction is killed as well, at each of its own steps.
TEST_F(StoppedTest, TransactionIsWholeAfterTwoKills) {
  // Short runs take every ninth step. There, step is 1, 10, 19 and so on, and next starts at 1 + 1
  // = 2, then 11, 20; in a long run both start at 1 and advance by 1.
  const int stride = IsLongRun() ? 1 : 9;
  bool isOver = false;
  for (int step = 1; !isOver && !HasFailure(); step += stride)
    for (size_t first = 0; first < kNames.size(); ++first)
      for (int next = 1 + step % stride, isKilled = true; isKilled && !HasFailure();
           next += stride) {
        SCOPED_TRACE(testing::Message()
                     << "step " << step << ", then " << next << " in " << kNames[first]);
        Create();
        OtherProcess writer([&] { Book(step); });
        writer.Stops();
        Reader present;
        Watch watch;
        writer.GoOn();
        isOver = !writer.Stops();
        if (isOver) break;
        writer.Kill();
        // Opens just one of the files, each of them in turn, so the transaction must become whole
        // from whichever file is used first.
        OtherProcess finisher([&] {
          KeyedFiles files;
          auto file = files.Open(File::Open(kNames[first]));
          StopAtStep(next);
          file->Write({.key = "next"}, "x");
          file->Close();
        });
        // False when the finisher got through before its step. That round is still checked, and is
        // the last one for this file.
        isKilled = finisher.Stops();
        present.Look(watch);
        finisher.Kill();
        present.Look(watch);
        present.open.clear();
        CheckAll(watch);
      }
}

// --- One file

std::string KeyOf(int number) {
  // Adding 1000 gives all numbers below 1000 keys of four digits, so that the order of the keys is
  // that of the numbers.
  return std::to_string(1000 + number);
}

const std::string kEarly(90, 'e'), kLater(90, 'l');  // long, so that the records need many pages

void Fill(KeyedFile& file, int first, int step, std::string_view data) {
  for (int number = first; number < 1000; number += step) file.Write({.key = KeyOf(number)}, data);
}

// Saves the file, and then fills the pages in another order.
void SaveAndGoOn(KeyedFile& file) {
  file.BeginTransaction();
  file.Write({.key = "saved"}, "x");
  file.EndTransaction(true);
  Fill(file, 7, 31, kLater);
}

// A process opens the file during a transaction, when nobody waits for the lock, and writes after
// its end.
TEST_F(StoppedTest, NewcomerLosesNothing) {
  for (int step = 1, hasJoined = false; !hasJoined && !HasFailure(); ++step) {
    SCOPED_TRACE(step);
    Create();
    // Empty at first, because the file is filled and the transaction begun before the process
    // starts, while the callback of the reader already refers to it.
    std::optional<OtherProcess> newcomer;
    Reader present([&] { newcomer->GoOn(); });
    KeyedFile& file = *present.open[0];
    std::string_view data;
    Fill(file, 0, 11, kEarly);
    file.BeginTransaction();
    newcomer.emplace([&] {
      auto* own = new KeyedFiles;  // never closed, as after a kill
      std::string_view found;
      StopAtStep(step);
      auto* opened = own->Open(File::Open(kNames[0])).release();
      EXPECT_EQ(opened->Read({.key = KeyOf(0)}, found), KeyedAnswer::kDone);
      EXPECT_EQ(found, kEarly);
      StopAtStep(0);
      // The parent can't tell the halt below from one at a step. The folder shows that opening and
      // reading ended before the chosen step, which ends the loop.
      fs::create_directory("joined");
      raise(SIGSTOP);
      EXPECT_EQ(opened->Write({.key = "new"}, "x"), KeyedAnswer::kDone);
    });
    newcomer->Stops();
    hasJoined = fs::exists("joined");
    file.EndTransaction(true);
    SaveAndGoOn(file);
    // The newcomer writes its record after a save by the other process. The second save must keep
    // that record.
    newcomer->End();
    SaveAndGoOn(file);
    EXPECT_EQ(file.Read({.key = "new"}, data), KeyedAnswer::kDone);
    // The newcomer has created the folder by now in each round. If it stayed, the next round would
    // count as joined at once.
    fs::remove("joined");
    present.open.clear();
    EXPECT_EQ(CheckKeyedFile(kNames[0]).faults, std::vector<std::string>());
  }
}

TEST_F(StoppedTest, ReaderGetsTheRightRecord) {
  for (int step = 1, stops = true; stops && !HasFailure(); ++step) {
    SCOPED_TRACE(step);
    Create();
    std::optional<OtherProcess> reader;
    Reader present([&] { reader->GoOn(); });
    KeyedFile& file = *present.open[0];
    Fill(file, 0, 1, kEarly);
    reader.emplace([&] {
      Reader own;
      std::string_view data;
      // Reads once before the halt, so that the file changes after the reader already knows it.
      own.open[0]->Read({.key = KeyOf(0)}, data);
      raise(SIGSTOP);
      StopAtStep(step);
      // Reads 0, 93, 186 and so on up to 930. SaveAndGoOn overwrites 7, 38, 69 and so on, so these
      // records keep their text while others change around them.
      for (int number = 0; number < 1000; number += 93) {
        EXPECT_EQ(own.open[0]->Read({.key = KeyOf(number)}, data), KeyedAnswer::kDone) << number;
        EXPECT_EQ(data, number % 31 == 7 ? kLater : kEarly) << number;
      }
      StopAtStep(0);
    });
    reader->Stops();
    Fill(file, 500, 1, kEarly);
    reader->GoOn();
    stops = reader->Stops();
    SaveAndGoOn(file);
    reader->End();
  }
}

// At any step of the reader, others save the file and begin a transaction. The reader doesn't have
// to wait.
TEST_F(StoppedTest, ReaderWaitsForNoTransaction) {
  for (int step = 1, stops = true; stops && !HasFailure(); ++step) {
    SCOPED_TRACE(step);
    Create();
    std::optional<OtherProcess> reader;
    Reader present([&] { reader->GoOn(); });
    KeyedFile& file = *present.open[0];
    Fill(file, 0, 1, kEarly);
    reader.emplace([&] {
      Reader own;
      // A reader that depends on the end of the transaction would wait again and again. After more
      // than 10 waits it fails instead of hanging.
      own.whileWaiting = [&] {
        if (own.waits > 10) Fail(Error::Busy);
      };
      std::string_view data;
      own.open[0]->Read({.key = KeyOf(0)}, data);
      raise(SIGSTOP);
      StopAtStep(step);
      for (int number = 0; number < 1000; number += 333)
        EXPECT_EQ(own.open[0]->Read({.key = KeyOf(number)}, data), KeyedAnswer::kDone);
      StopAtStep(0);
    });
    reader->Stops();
    Fill(file, 500, 1, kEarly);
    reader->GoOn();
    stops = reader->Stops();
    SaveAndGoOn(file);
    file.BeginTransaction();
    file.Write({.key = "import"}, "x");
    // The reader must finish before EndTransaction is called. In the other order, the test
    // couldn't notice that it waits for the transaction.
    reader->End();
    file.EndTransaction(true);
  }
}

// The leaver is alone with the file when it begins to close it, and the newcomer opens the file at
// each step of that.
TEST_F(StoppedTest, LastOneToLeaveTakesNothingAlong) {
  for (int step = 1, stops = true; stops && !HasFailure(); ++step) {
    SCOPED_TRACE(step);
    Create();
    OtherProcess leaver([&] {
      KeyedFiles own;
      auto file = own.Open(File::Open(kNames[0]));
      Fill(*file, 0, 11, kEarly);
      StopAtStep(step);
      file->Close();
      StopAtStep(0);
    });
    stops = leaver.Stops();
    Reader newcomer([&] { leaver.GoOn(); });
    KeyedFile& file = *newcomer.open[0];
    std::string_view data;
    EXPECT_EQ(file.Read({.key = KeyOf(0)}, data), KeyedAnswer::kDone);
    // In odd steps the leaver finishes before the newcomer writes, in even steps only afterwards,
    // unless a wait has continued it.
    if (step % 2) leaver.End();
    EXPECT_EQ(file.Write({.key = "new"}, "x"), KeyedAnswer::kDone);
    leaver.End();
    for (const char* key : {"1000", "1011", "1990", "new"})
      EXPECT_EQ(file.Read({.key = key}, data), KeyedAnswer::kDone) << key;
    newcomer.open.clear();
    EXPECT_EQ(CheckKeyedFile(kNames[0]).faults, std::vector<std::string>());
  }
}

// Ctrl+Z during a save to a slow disk must not lock others out of the file.
TEST_F(StoppedTest, WaitsForTheEndOfASave) {
  OtherProcess writer([] {
    CatchSignals();
    File file = File::Create("data");
    HeaderLock lock({kHeaderLock});
    ASSERT_TRUE(lock.TryLock(file));
    // While the lock is held, the signal doesn't stop the process but stays pending. Unlock has to
    // deal with it, so nothing is pending afterwards.
    raise(SIGTSTP);
    EXPECT_TRUE(StopPending());
    lock.Unlock(file);
    EXPECT_FALSE(StopPending());
  });
  writer.End();
}

}  // namespace
}  // namespace vlt
