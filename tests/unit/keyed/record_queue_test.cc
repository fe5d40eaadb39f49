// The queue for a locked record: the first to wait gets it first, but only as long as it keeps
// asking.
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "keyed/keyed_file.h"
#include "keyed/layouts.h"
#include "platform/clock.h"
#include "platform/other_process.h"
#include "platform/scratch.h"

namespace vlt {
namespace {

class RecordQueueTest : public ScratchFolder {
 protected:
  RecordQueueTest() {
    files_.Create("F", Layout{"slots", KeyedFormat::kKey1, false}.Define(8, 100));
    seller_ = files_.Open(File::Open("F"));
    other_ = files_.Open(File::Open("F"));
    std::string_view data;
    EXPECT_EQ(seller_->Write({.key = "1"}, "stock"), KeyedAnswer::kDone);
    EXPECT_EQ(seller_->Extract({.key = "1"}, data), KeyedAnswer::kDone);
    EXPECT_EQ(other_->Extract({.key = "1"}, data), KeyedAnswer::kBusy);
    usleep(150'000);
  }

  KeyedFiles files_;
  std::unique_ptr<KeyedFile> seller_, other_;
};

TEST_F(RecordQueueTest, WhoGivesARecordBackLetsOthersPassOnce) {
  std::string_view data;
  for (int i = 0; i < 3; ++i) {
    seller_.reset();  // many programs open the file again for each record
    seller_ = files_.Open(File::Open("F"));
    EXPECT_EQ(seller_->Extract({.key = "1"}, data), KeyedAnswer::kBusy);
    seller_->LeaveQueue();
    EXPECT_EQ(seller_->Extract({.key = "1"}, data), KeyedAnswer::kDone) << "nobody has come";
  }
}

TEST_F(RecordQueueTest, NobodyWaitsForARecordThatHasGone) {
  std::string_view data;
  EXPECT_EQ(seller_->Remove({.key = "1"}), KeyedAnswer::kDone);
  EXPECT_EQ(other_->Extract({.key = "1"}, data), KeyedAnswer::kMissing);
  EXPECT_FALSE(other_->IsWaiting());
}

// The first in the queue is skipped after a moment, however busy the other records of the file are.
TEST_F(RecordQueueTest, WhoDoesNotComeKeepsNobodyWaiting) {
  const auto open = [&] { return files_.Open(File::Open("F")); };
  const auto second = open(), waiting = open(), passing = open();
  std::string_view data;
  EXPECT_EQ(second->Extract({.key = "1"}, data), KeyedAnswer::kBusy);
  EXPECT_EQ(waiting->Write({.key = "2"}, "stock"), KeyedAnswer::kDone);
  const int64_t since = Ticks();
  EXPECT_EQ(seller_->Extract({.key = "2"}, data), KeyedAnswer::kDone);
  EXPECT_EQ(waiting->Extract({.key = "2"}, data), KeyedAnswer::kBusy);
  while (second->Extract({.key = "1"}, data) == KeyedAnswer::kBusy && Ticks() - since < 5000) {
    second->WaitInQueue(10);
    EXPECT_EQ(passing->Extract({.key = "2"}, data), KeyedAnswer::kBusy);
    passing->LeaveQueue();
  }
  EXPECT_LT(Ticks() - since, 1000);
}

// Each of these processes was the only one that was woken, and must wake the next one.
TEST_F(RecordQueueTest, WhoLeavesARecordToOthersCallsTheNextOne) {
  other_->LeaveQueue();
  const auto start = [](auto statement) {
    return std::make_unique<OtherProcess>([=] {
      KeyedFiles files;
      auto file = files.Open(File::Open("F"));
      while (statement(*file) == KeyedAnswer::kBusy) file->WaitInQueue(60'000);
    });
  };
  const auto read = [](KeyedFile& file) {
    std::string_view data;
    return file.Read({.key = "1"}, data);
  };
  const auto write = [](KeyedFile& file) { return file.Write({.key = "1"}, "more"); };
  const auto remove = [](KeyedFile& file) { return file.Remove({.key = "1"}); };
  const auto giveUp = [](KeyedFile& file) {
    std::string_view data;
    if (file.Extract({.key = "1"}, data) == KeyedAnswer::kBusy) file.WaitInQueue(60'000);
    file.LeaveQueue();
    return KeyedAnswer::kMissing;
  };
  std::vector<std::unique_ptr<OtherProcess>> others;
  const auto wait = [&](auto statement) {
    others.push_back(start(statement));
    usleep(50'000);
  };
  wait(read), wait(write), wait(giveUp), wait(read), wait(remove), wait(read), wait(read);
  const int64_t since = Ticks();
  seller_->ReleaseRecordLock();
  for (auto& other : others) other->End();
  EXPECT_LT(Ticks() - since, 20'000);
}

// The first in the queue is busy with something else when the record is unlocked. The next one must
// be woken.
TEST_F(RecordQueueTest, TheNextOneIsWokenWhenTheFirstDoesNotListen) {
  OtherProcess next([] {
    KeyedFiles files;
    auto file = files.Open(File::Open("F"));
    std::string_view data;
    while (file->Extract({.key = "1"}, data) == KeyedAnswer::kBusy) file->WaitInQueue(60'000);
  });
  usleep(50'000);
  const int64_t since = Ticks();
  seller_->ReleaseRecordLock();
  next.End();
  EXPECT_LT(Ticks() - since, 20'000);
}

// Otherwise a program that writes at full speed would lock the next record before others notice
// that the file is free.
TEST_F(RecordQueueTest, WhoHasBookedLetsThoseWhoWaitLookFirst) {
  constexpr Region kSomebodyWaits = {1, 1, true};
  files_.Create("G", Layout{"ky2", KeyedFormat::kKey2, false}.Define(8, 100));
  auto file = files_.Open(File::Open("G"));
  std::string_view data;
  EXPECT_EQ(file->Write({.key = "1"}, "stock"), KeyedAnswer::kDone);
  int first = 0;
  for (int i = 0; i < 9; ++i) {
    file->BeginTransaction();
    EXPECT_EQ(file->Write({.key = "1"}, "stock"), KeyedAnswer::kDone);
    const pid_t other = fork();
    if (other == 0) {
      close_range(3, ~0u, 0);
      KeyedFiles files;
      auto own = files.Open(File::Open("G"));
      own->Extract({.key = "1"}, data);
      for (;;) pause();
    }
    while (!file->SystemFile().IsLocked(kSomebodyWaits, LockKind::kExclusive)) usleep(100);
    file->EndTransaction(true);
    first += file->Extract({.key = "1"}, data) == KeyedAnswer::kBusy;
    file->LeaveQueue();
    file->ReleaseRecordLock();
    kill(other, SIGKILL);
    waitpid(other, nullptr, 0);
  }
  EXPECT_GT(first, 5);  // the program may try just when the other one pauses
}

// The file grows meanwhile, and its records reach the position of the number on which waiting
// processes sleep.
TEST_F(RecordQueueTest, WhoWaitsOrGivesARecordBackWritesIntoNoOther) {
  constexpr int kRecords = 30000;
  const std::string text(100, 'x');
  const auto work = [&](const auto& doWith) {
    KeyedFiles files;
    auto file = files.Open(File::Open("G"));
    doWith(*file);
  };
  files_.Create("G", Layout{"ky2", KeyedFormat::kKey2, false}.Define(8, 100));
  KeyedFiles others;
  auto holder = files_.Open(File::Open("G")), waiter = others.Open(File::Open("G"));
  std::string_view data;
  for (auto* file : {&holder, &waiter}) {
    EXPECT_EQ((*file)->Write({.key = "held"}, text), KeyedAnswer::kDone);
    EXPECT_EQ((*file)->Read({.key = "held"}, data), KeyedAnswer::kDone);
  }
  EXPECT_EQ(holder->Extract({.key = "held"}, data), KeyedAnswer::kDone);
  OtherProcess importer([&] {
    work([&](KeyedFile& file) {
      for (int i = 0; i < kRecords; ++i) file.Write({.key = std::to_string(i)}, text);
      file.BeginTransaction();
      file.Write({.key = "last"}, text);
      raise(SIGSTOP);
      file.EndTransaction(true);
    });
  });
  ASSERT_TRUE(importer.Stops());
  int looks = 0;
  others.host.whileWaiting = [&] {
    if (++looks == 3) Fail(Error::Busy);
  };
  EXPECT_THROW(waiter->Write({.key = "new"}, text), ValueError);
  holder->ReleaseRecordLock();
  importer.End();
  int wrong = 0;
  work([&](KeyedFile& file) {
    for (int i = 0; i < kRecords; ++i)
      wrong += file.Read({.key = std::to_string(i)}, data) != KeyedAnswer::kDone || data != text;
  });
  EXPECT_EQ(wrong, 0);
}

}  // namespace
}  // namespace vlt
