// The only place where the interpreter blocks: an event loop with timers and timeouts.
//
// WAIT, keyboard input, retries for a lock, sockets and running commands all wait here, and
// everything else that is watched is served meanwhile. A handler may wait, too: the inner wait then
// serves everything except the handlers that are still running. Handlers that run BASIC code are
// scheduled as callbacks (callback_scheduler.h).
//
// A window system, or a test, overrides Sleep and Now.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <span>
#include <string>
#include <utility>

#include "platform/callback_scheduler.h"
#include "platform/clock.h"
#include "platform/signals.h"

namespace vlt {

// A descriptor that ends a sleep when it can be read, or (if `forReading` is false) written.
struct Watched {
  int descriptor;
  bool forReading;
  bool ready = false;
};

class WaitPoint {
 public:
  using Handler = std::function<void()>;
  static constexpr int kForever = -1;

  WaitPoint();
  virtual ~WaitPoint();
  WaitPoint(const WaitPoint&) = delete;
  WaitPoint& operator=(const WaitPoint&) = delete;

  // These functions return a number for Forget(). A handler stays registered until then, and is
  // called at every wait as long as its descriptor is ready. The handler of After() is called once.
  int OnReadable(int descriptor, Handler handler) {
    return Watch(descriptor, true, std::move(handler));
  }
  int OnWritable(int descriptor, Handler handler) {
    return Watch(descriptor, false, std::move(handler));
  }
  int After(int milliseconds, Handler handler) {
    return AddTimer(milliseconds, false, std::move(handler));
  }
  int Every(int milliseconds, Handler handler) {
    return AddTimer(milliseconds, true, std::move(handler));
  }
  void Forget(int number);

  // Schedules a handler that runs BASIC code. It runs after the earlier ones of the same source,
  // and when the program allows it. `from`: the program that has sent the callback, if any.
  int ScheduleCallback(CallbackSource source, Handler handler, std::string from = {});
  // Skips a beat while the handler of the previous one, or any other callback of the same source, is
  // still queued or running.
  int Every(int milliseconds, CallbackSource source, Handler handler);
  CallbackScheduler& callbackScheduler() { return callbackScheduler_; }

  // Waits until something happens, but at most that long, and serves everything that has happened.
  // Signals and Wake() end the wait, too. With 0, serves only what is ready.
  void Serve(int milliseconds, Awaited what = Awaited::kAnything);

  // Serves until done() returns true or the timeout has passed. Returns the last result of done().
  template <typename Done>
  bool Until(Done done, int milliseconds = kForever, Awaited what = Awaited::kAnything);

  // Retries an attempt again and again, without calling handlers, so no BASIC code runs: for waits
  // in the middle of a change. Returns false on a timeout, or when a signal is pending.
  template <typename Attempt>
  bool Retry(Attempt attempt, int milliseconds);

  // Sleeps for a millisecond, as Retry() does between two attempts.
  void Rest();

  // While an object of this class exists, the next wait is for the answer of that program.
  class ForAnswer;

  // Runs a blocking call, such as a DNS lookup, on another thread. Unless the call ends soon,
  // everything else is served meanwhile. On a timeout, or when a signal is pending, `cancel` must
  // make the call return soon. Without `cancel`, the call continues alone, so it must own
  // everything that it touches. Returns true if the call has ended by itself. Rethrows its exceptions.
  bool RunInBackground(std::function<void()> call, int milliseconds,
                       std::function<void()> cancel = nullptr);

  // Writes what files hold back. Call this before anything that may take long, and before sending
  // something to others: what a program has answered must stay true, whatever ends the process.
  // Waits of this class do it themselves.
  void SaveFirst();
  std::function<void()> save;  // writes what files hold back

  // Ends the current wait, or the next one. Only this function may be called by other threads.
  void Wake();

  // Returns the time of the clock that measures all waits, in milliseconds.
  virtual int64_t Now() const { return Ticks(); }

 protected:
  // Returns when one of these descriptors is ready or the time is over; negative: no timeout. May return early.
  virtual void Sleep(std::span<Watched> watched, int milliseconds);
  // Purpose of the current sleep. BASIC code that a handler runs meanwhile has waits of its own.
  Awaited awaited() const { return awaited_; }
  bool AwaitsUsers() const {
    return awaited_ == Awaited::kUsers || awaited_ == Awaited::kAnythingAndUsers;
  }

 private:
  struct Entry;
  class Helper;
  int Watch(int descriptor, bool forReading, Handler handler);
  int AddTimer(int milliseconds, bool repeats, Handler handler);
  bool TakeWake(const Watched& wake);
  void Run(Entry& entry);
  Entry* FirstDue(int64_t now, int newest);

  std::list<Entry> entries_;
  CallbackScheduler callbackScheduler_;
  std::string answerOf_;
  std::unique_ptr<Helper> helper_;  // runs blocking calls; null while one is running
  int lastNumber_ = 0;
  int running_ = 0;
  int wakeDescriptor_ = -1;
  Awaited awaited_ = Awaited::kAnything;
  bool isSaving_ = false;
  bool wasWoken_ = false;  // by a Wake() during Rest(): the next wait ends at once
};

class WaitPoint::ForAnswer {
 public:
  ForAnswer(WaitPoint& wait, std::string program)
      : wait_(wait), before_(std::exchange(wait.answerOf_, std::move(program))) {}
  ~ForAnswer() { wait_.answerOf_ = std::move(before_); }
  ForAnswer(const ForAnswer&) = delete;

 private:
  WaitPoint& wait_;
  std::string before_;
};

template <typename Done>
bool WaitPoint::Until(Done done, int milliseconds, Awaited what) {
  int64_t end = milliseconds < 0 ? INT64_MAX : Now() + milliseconds;
  while (!done()) {
    int64_t left = std::max<int64_t>(end - Now(), 0);  // a negative time would never end
    if (left == 0 && milliseconds != 0) return false;
    Serve(milliseconds < 0 ? kForever : static_cast<int>(left), what);
    if (milliseconds == 0) return done();
  }
  return true;
}

template <typename Attempt>
bool WaitPoint::Retry(Attempt attempt, int milliseconds) {
  for (const int64_t end = Now() + milliseconds; !attempt(); Rest())
    if (Now() >= end || SignalPending()) return false;
  return true;
}

}  // namespace vlt
