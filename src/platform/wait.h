// The one place where the interpreter sleeps.
//
// WAIT, a read of the keyboard, the tries for a lock, a socket and a running command all wait here,
// and whatever else is watched goes on being served meanwhile. A handler may wait again: then the inner
// wait serves everything but the handlers that are still running. What runs BASIC code comes in as a visitor
// (visitors.h).
//
// A window system, or a test, stands in for Sleep and Now.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <list>
#include <memory>
#include <span>
#include <string>
#include <utility>

#include "platform/clock.h"
#include "platform/signals.h"
#include "platform/visitors.h"

namespace vlt {

// What may end a sleep: a descriptor that can be read, or else written.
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

  // Each gives a number for Forget. A handler stays until it is forgotten, and is called at every
  // wait as long as its descriptor is ready; After's runs once.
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

  // For handlers that run program code: each comes in when the one before him at that door has gone, and the program
  // lets him. `from`: the program that sends him, if any.
  int Visit(Door door, Handler handler, std::string from = {});
  // A beat is left out while the one before it is still there.
  int Every(int milliseconds, Door door, Handler handler);
  Visitors& visitors() { return visitors_; }

  // Waits until something happens, at most that long, and serves all that has. A signal and Wake
  // end it too. 0 only serves what is ready.
  void Serve(int milliseconds, Awaited what = Awaited::kAnything);

  // Serves until done() or the time is over; the last answer of done().
  template <typename Done>
  bool Until(Done done, int milliseconds = kForever, Awaited what = Awaited::kAnything);

  // Tries again and again, without a handler and so without program code: for waits in the midst of
  // a change. False when the time is over, or a signal waits to be served.
  template <typename Attempt>
  bool Retry(Attempt attempt, int milliseconds);

  // A millisecond of that.
  void Rest();

  // While one lives, the wait that comes next is for the answer of that program.
  class ForAnswer;

  // Runs a call that blocks, such as a name lookup, on another thread and serves meanwhile, unless it ends soon. When
  // the time is over or a signal waits to be served, `cancel` is to make the call return soon; where there
  // is none the call is left to itself and must own all that it touches. True when it ended by itself.
  // What it throws is thrown here.
  bool RunAside(std::function<void()> call, int milliseconds,
                std::function<void()> cancel = nullptr);

  // Before whatever may take long, and before others are told something: nobody knows for how long, and what a program
  // has answered holds, whatever ends it. Whoever waits here need not think of it.
  void SaveFirst();
  std::function<void()> save;  // what files hold back

  // Ends the wait that runs, or the next one. The only call that another thread may make.
  void Wake();

  // The time by which waits are measured, in milliseconds.
  virtual int64_t Now() const { return Ticks(); }

 protected:
  // Until one of these is ready or the time is over; negative: without end. May return early.
  virtual void Sleep(std::span<Watched> watched, int milliseconds);
  // Of the sleep that begins. Program code that a handler runs meanwhile waits for something of its own.
  Awaited awaited() const { return awaited_; }
  bool AwaitsPeople() const {
    return awaited_ == Awaited::kPeople || awaited_ == Awaited::kAnythingAndPeople;
  }

 private:
  struct Entry;
  class Helper;
  int Watch(int descriptor, bool forReading, Handler handler);
  int AddTimer(int milliseconds, bool repeats, Handler handler);
  bool TakeWish(const Watched& wake);
  void Run(Entry& entry);
  Entry* FirstDue(int64_t now, int newest);

  std::list<Entry> entries_;
  Visitors visitors_;
  std::string answerOf_;
  std::unique_ptr<Helper> helper_;  // for calls aside; none while it has one
  int lastNumber_ = 0;
  int running_ = 0;
  int wakeDescriptor_ = -1;
  Awaited awaited_ = Awaited::kAnything;
  bool isSaving_ = false;
  bool wasWoken_ = false;  // while nothing was served: the next wait is the one that ends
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
    if (Now() >= end || SignalWaits()) return false;
  return true;
}

}  // namespace vlt
