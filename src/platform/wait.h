// The one place where the interpreter sleeps.
//
// WAIT, a read of the keyboard, the tries for a lock, a socket and a running command all wait here,
// and whatever else is watched goes on being served meanwhile. A handler may run a BASIC program
// that waits again: then the inner wait serves everything but the handlers that are still running.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <list>
#include <utility>

#include "platform/clock.h"

namespace vlt {

class WaitPoint {
 public:
  using Handler = std::function<void()>;
  static constexpr int kForever = -1;

  WaitPoint();
  virtual ~WaitPoint();
  WaitPoint(const WaitPoint&) = delete;
  WaitPoint& operator=(const WaitPoint&) = delete;

  // Each gives a number for Forget. A handler stays until it is forgotten; After's runs once.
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
  virtual void Forget(int number);

  // Waits until something happens, at most that long, and serves all that has. A signal and Wake
  // end it too. 0 only serves what is ready.
  virtual void Serve(int milliseconds);

  // Serves until done() or the time is over; the last answer of done().
  template <typename Done>
  bool Until(Done done, int milliseconds = kForever);

  // Ends the wait that runs, or the next one. The only call that another thread may make.
  virtual void Wake();

 protected:
  virtual int Watch(int descriptor, bool forReading, Handler handler);
  virtual int AddTimer(int milliseconds, bool repeats, Handler handler);

 private:
  struct Entry;
  void Run(Entry& entry);
  Entry* FirstDue(int64_t now, int newest);

  std::list<Entry> entries_;
  int lastNumber_ = 0;
  int running_ = 0;
  int wakeDescriptor_ = -1;
  unsigned signalsServed_ = 0;
};

template <typename Done>
bool WaitPoint::Until(Done done, int milliseconds) {
  int64_t end = milliseconds < 0 ? INT64_MAX : Ticks() + milliseconds;
  while (!done()) {
    int64_t left = std::max<int64_t>(end - Ticks(), 0);  // a negative time would never end
    if (left == 0 && milliseconds != 0) return false;
    Serve(milliseconds < 0 ? kForever : static_cast<int>(left));
    if (milliseconds == 0) return done();
  }
  return true;
}

}  // namespace vlt
