#include "platform/wait.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <atomic>
#include <string>
#include <thread>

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
    wait.Forget(number);  // also while it runs
    wait.Until([&] { return inner >= 3; });
  });
  EXPECT_TRUE(wait.Until([&] { return inner >= 5; }, 5000));
  EXPECT_EQ(outer, 1);
}

TEST(WaitPoint, LeavesNoHandlerInTheMidstOfAChange) {
  WaitPoint wait;
  int handled = 0, tries = 0;
  wait.Every(1, [&] { ++handled; });
  EXPECT_TRUE(wait.Retry([&] { return ++tries == 5; }, 5000));
  EXPECT_FALSE(wait.Retry([] { return false; }, 20));
  EXPECT_EQ(handled, 0);
  RequestInterrupt();
  EXPECT_FALSE(wait.Retry([] { return false; }, 5000));
  ClearInterrupt();
  wait.Serve(5000);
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
    if (++handled == 3) writeByte('.');
  });
  EXPECT_TRUE(wait.RunAside(readByte, 5000));
  EXPECT_GE(handled, 3);
  wait.Forget(beat);

  writeByte('!');
  EXPECT_THROW(wait.RunAside(readByte, 5000), std::string);
  EXPECT_FALSE(wait.RunAside(readByte, 10, [&] { writeByte('.'); }));
  EXPECT_FALSE(wait.RunAside(readByte, 10));  // left to itself
  writeByte('.');
  for (int unread = 1; unread > 0;)
    ASSERT_EQ(ioctl(ends[0], FIONREAD, &unread), 0);  // it has taken its byte
  RequestInterrupt();
  EXPECT_FALSE(wait.RunAside(readByte, 5000, [&] { writeByte('.'); }));
  ClearInterrupt();
  close(ends[1]);
}

TEST(WaitPoint, MakesACallWithinACallAndInATwin) {
  WaitPoint wait;
  std::atomic<bool> mayEnd = false;
  wait.After(1, [&] {
    EXPECT_TRUE(wait.RunAside([&] { mayEnd = true; }, 5000));
    EXPECT_TRUE(wait.RunAside([] {}, 5000));
  });
  EXPECT_TRUE(wait.RunAside(
      [&] {
        while (!mayEnd) std::this_thread::yield();
      },
      5000));
  const int twin = StartTwin();  // it has none of the threads that are there
  if (twin == 0) _exit(wait.RunAside([] {}, 5000) ? 0 : 1);
  EXPECT_EQ(EndOfProgram(twin), 0);
}

TEST(WaitPoint, EndsBySignalsAndWakes) {
  CatchSignals();
  WaitPoint wait;
  wait.Serve(0);
  int64_t start = Ticks();
  raise(SIGWINCH);  // came before the wait
  wait.Serve(5000);
  wait.Wake();
  wait.Serve(5000);
  std::thread other([&] { wait.Wake(); });
  wait.Serve(5000);
  other.join();
  EXPECT_LT(Ticks() - start, 4000);
}

}  // namespace
}  // namespace vlt
