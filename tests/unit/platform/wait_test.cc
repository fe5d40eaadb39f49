/*
 * Checks the event loop: timers, readable files, blocking calls in background threads, signals and
 * the order of scheduled callbacks. Handlers run inside Until, Serve or RunInBackground, on the
 * thread that waits, and may wait again themselves. Most cases use real time with generous limits,
 * while the Visits fixture replaces the clock so that long delays cost nothing.
 */
#include "platform/wait.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/ioctl.h>
#include <sys/resource.h>
#include <unistd.h>

#include <atomic>
#include <string>
#include <thread>

#include "platform/os_error.h"
#include "platform/process.h"
#include "platform/signals.h"

namespace vlt {
namespace {

TEST(WaitPoint, ServesAllThatHappens) {
  WaitPoint wait;
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  std::string order;
  char byte;
  wait.OnReadable(ends[0], [&] { order += read(ends[0], &byte, 1) == 1 ? byte : '?'; });
  wait.After(20, [&] { order += write(ends[1], "p", 1) == 1 ? '2' : '?'; });
  wait.After(10, [&] { order += '1'; });
  int never = wait.After(15, [&] { order += '!'; });
  wait.Forget(never);
  EXPECT_TRUE(wait.Until([&] { return order.size() == 3; }, 5000));
  // At 10 ms the first timer adds 1. At 20 ms the second writes to the pipe and adds 2, and then
  // the pipe's handler adds the p. The timer for 15 ms was forgotten.
  EXPECT_EQ(order, "12p");
  EXPECT_FALSE(wait.Until([] { return false; }, 10));
  close(ends[0]), close(ends[1]);
}

TEST(WaitPoint, ServesOthersWhileAHandlerWaits) {
  WaitPoint wait;
  int inner = 0, outer = 0, number = 0;
  wait.Every(5, [&] { ++inner; });
  number = wait.Every(5, [&] {
    ++outer;
    wait.Forget(number);  // also while it is running
    wait.Until([&] { return inner >= 3; });
  });
  EXPECT_TRUE(wait.Until([&] { return inner >= 5; }, 5000));
  // The nested wait gives the forgotten timer many chances to fire again, but it must not.
  EXPECT_EQ(outer, 1);
}

TEST(WaitPoint, LeavesNoHandlerInTheMidstOfAChange) {
  WaitPoint wait;
  int handled = 0, tries = 0;
  wait.Every(1, [&] { ++handled; });
  EXPECT_TRUE(wait.Retry([&] { return ++tries == 5; }, 5000));
  EXPECT_FALSE(wait.Retry([] { return false; }, 20));
  // The timer has been due since the first millisecond, but Retry runs no handlers, because its
  // caller may be halfway through a change.
  EXPECT_EQ(handled, 0);
  RequestInterrupt();
  EXPECT_FALSE(wait.Retry([] { return false; }, 5000));
  ClearInterrupt();
  wait.Serve(5000);
  // The periods missed during the retries are not made up for: one round serves the timer once.
  EXPECT_EQ(handled, 1);
}

TEST(WaitPoint, ServesWhileACallBlocks) {
  WaitPoint wait;
  int handled = 0, ends[2];
  ASSERT_EQ(pipe(ends), 0);
  auto readByte = [ends] {
    char byte;
    if (read(ends[0], &byte, 1) != 1 || byte == '!') throw std::string("refused");
  };
  auto writeByte = [ends](char byte) { ASSERT_EQ(write(ends[1], &byte, 1), 1); };
  int beat = wait.Every(5, [&] {
    // The third beat supplies the byte that the background read is blocked on. Without timers
    // being served meanwhile, the call would run into its limit.
    if (++handled == 3) writeByte('.');
  });
  EXPECT_TRUE(wait.RunInBackground(readByte, 5000));
  EXPECT_GE(handled, 3);
  wait.Forget(beat);

  writeByte('!');
  EXPECT_THROW(wait.RunInBackground(readByte, 5000), std::string);
  // The last argument is called when the wait is given up. Here it writes a byte, so that the
  // abandoned read can end.
  EXPECT_FALSE(wait.RunInBackground(readByte, 10, [&] { writeByte('.'); }));
  EXPECT_FALSE(wait.RunInBackground(readByte, 10));  // the call continues in the background
  writeByte('.');
  for (int unread = 1; unread > 0;)
    ASSERT_EQ(ioctl(ends[0], FIONREAD, &unread), 0);  // until the call has read its byte
  // A pending interrupt ends the wait long before the 5 seconds are over, and also calls the
  // function that releases the read.
  RequestInterrupt();
  EXPECT_FALSE(wait.RunInBackground(readByte, 5000, [&] { writeByte('.'); }));
  ClearInterrupt();
  close(ends[1]);
}

TEST(WaitPoint, MakesACallWithinACallAndInATwin) {
  WaitPoint wait;
  std::atomic<bool> mayEnd = false;
  wait.After(1, [&] {
    EXPECT_TRUE(wait.RunInBackground([&] { mayEnd = true; }, 5000));
    EXPECT_TRUE(wait.RunInBackground([] {}, 5000));
  });
  // This call ends only after a handler has completed a second call during the wait, so one
  // background thread for both would not do.
  EXPECT_TRUE(wait.RunInBackground(
      [&] {
        while (!mayEnd) std::this_thread::yield();
      },
      5000));
  const int twin = ForkProcess();  // the new process has none of the threads
  if (twin == 0) _exit(wait.RunInBackground([] {}, 5000) ? 0 : 1);
  EXPECT_EQ(EndOfProgram(twin), 0);
}

TEST(WaitPoint, SaysThatALoginMayHaveNoMoreThreads) {
  const int twin = ForkProcess();
  if (twin == 0) {
    WaitPoint wait;
    const rlimit none{};
    setrlimit(RLIMIT_NPROC, &none);
    if (geteuid() == 0 && setuid(54321) != 0) _exit(2);  // limits don't apply to root
    for (int i = 0; i < 2; ++i) {
      try {
        wait.RunInBackground([] {}, 5000);
        _exit(1);
      } catch (const OsError&) {
      }
    }
    // Reached only if both tries threw. The second try shows that a failed start leaves nothing
    // behind that would make the next call hang.
    _exit(0);
  }
  EXPECT_EQ(EndOfProgram(twin), 0);
}

// Time only passes during waits. The test records the second in which each callback begins and
// ends.
class Visits : public testing::Test {
 protected:
  class QuickWait : public WaitPoint {
   public:
    int64_t Now() const override { return now_; }
    void Pass(int milliseconds) {
      Until([] { return false; }, milliseconds);
    }

   protected:
    // Moves the clock instead of sleeping, so a wait of 30 seconds is over at once.
    void Sleep(std::span<Watched>, int milliseconds) override { now_ += milliseconds; }

   private:
    int64_t now_ = 0;
  };

  void Note(const std::string& what) {
    said_ += (said_.empty() ? "" : " ") + what + std::to_string(wait_.Now() / 1000);
  }
  void Visit(const char* source, const std::string& name, int seconds, const char* from = "") {
    // Copies the name and the duration, because the callback runs after Visit has returned.
    const auto stay = [=, this] {
      Note(name);
      if (!seconds) return;
      wait_.Pass(seconds * 1000);
      Note(name + "-");
    };
    wait_.ScheduleCallback({source}, stay, from);
  }
  std::string Said() { return std::exchange(said_, {}); }

  QuickWait wait_;

 private:
  std::string said_;
};

TEST_F(Visits, ComeOneAfterTheOtherThroughOneDoor) {
  Visit("calls", "a", 2), Visit("calls", "b", 2), Visit("calls", "c", 0), Visit("timer", "t", 1);
  wait_.Pass(10'000);
  // b and c share the source of a, so b starts when a leaves at 2, and c when b leaves at 4. The
  // timer has another source and runs during a's own wait.
  EXPECT_EQ(Said(), "a0 t0 t-1 a-2 b2 b-4 c4");
  // The running callback may be waiting for exactly the next one, so that one is only held back for
  // five seconds. After that, no other callback waits for the first one either.
  Visit("calls", "a", 20), Visit("calls", "b", 0), Visit("calls", "c", 3), Visit("calls", "d", 0);
  wait_.Pass(30'000);
  // The clock stands at 10. b is held back until 15, and c then starts at once too, but d waits
  // for c until 18.
  EXPECT_EQ(Said(), "a10 b15 c15 c-18 d18 a-30");
  // A timer skips a callback while the previous one is running.
  const int timer = wait_.Every(1000, {"timer"}, [this] {
    Note("t");
    wait_.Pass(2500);
  });
  wait_.Pass(6900);
  wait_.Forget(timer);
  wait_.Pass(5000);
  // The first visit lasts from 41 to 43.5, so the beats at 42 and 43 are skipped. The second ends
  // at 46.5, before the timer is forgotten at 46.9.
  EXPECT_EQ(Said(), "t41 t44");
}

TEST_F(Visits, WaitForTheProgramThoughNotForEver) {
  bool isBusy = true;
  int complaints = 0;
  wait_.callbackScheduler().allows = [&](const CallbackSource&, int who, bool isIdle) {
    return who != 0 || isIdle || !isBusy;
  };
  wait_.callbackScheduler().onBlockedTooLong = [&] { ++complaints, isBusy = false; };
  Visit("timer", "t", 0);
  wait_.Pass(2000);
  isBusy = false;
  wait_.Pass(1000);
  isBusy = true;
  Visit("timer", "u", 0), Visit("timer", "v", 0);
  wait_.Pass(10'000);
  // u and v are blocked from second 3 on. After five seconds the complaint sets isBusy to false,
  // and both run at 8.
  EXPECT_EQ(Said(), "t2 u8 v8");
  EXPECT_EQ(complaints, 1);
  // A program that is idle admits all callbacks. One that waits for an answer admits callbacks of
  // the program that it has asked.
  isBusy = true;
  Visit("timer", "t", 0);
  wait_.Until([] { return false; }, 1000, Awaited::kTime);
  Visit("calls", "a", 1, "A"), Visit("calls", "b", 1, "B");
  {
    const WaitPoint::ForAnswer awaited(wait_, "B");
    wait_.Pass(3000);
  }
  // t runs because a wait for time counts as idle. a comes from another program than the awaited
  // B, and is still held back after these 3 seconds.
  EXPECT_EQ(Said(), "t13 b14 b-15");
}

TEST(WaitPoint, EndsBySignalsAndWakes) {
  CatchSignals();
  WaitPoint wait;
  wait.Serve(0);
  int64_t start = Ticks();
  raise(SIGWINCH);  // arrives before the wait
  wait.Serve(5000);
  wait.Wake();
  wait.Serve(5000);
  std::thread other([&] { wait.Wake(); });
  wait.Serve(5000);
  other.join();
  // Each of the three long waits could last 5 seconds, so staying below 4 shows that no wake-up
  // was lost, not even one that came before its wait.
  EXPECT_LT(Ticks() - start, 4000);
}

}  // namespace
}  // namespace vlt
