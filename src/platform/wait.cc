#include "platform/wait.h"

#include <poll.h>
#include <signal.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <vector>

#include "platform/os_error.h"
#include "platform/signals.h"

namespace vlt {

struct WaitPoint::Entry {
  int number;  // 0 once it is forgotten
  Handler handler;
  int descriptor = -1;
  short events = 0;
  int64_t due = 0;  // of a timer
  int interval = 0;
  bool running = false;

  bool Waits() const { return number != 0 && !running; }
  bool IsTimer() const { return descriptor < 0; }
};

WaitPoint::WaitPoint() : wakeDescriptor_(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
  if (wakeDescriptor_ < 0) FailOs();
}

WaitPoint::~WaitPoint() {
  close(wakeDescriptor_);
}

int WaitPoint::Watch(int descriptor, bool forReading, Handler handler) {
  Entry entry{++lastNumber_, std::move(handler)};
  entry.descriptor = descriptor;
  entry.events = forReading ? POLLIN : POLLOUT;
  entries_.push_back(std::move(entry));
  return lastNumber_;
}

int WaitPoint::AddTimer(int milliseconds, bool repeats, Handler handler) {
  Entry entry{++lastNumber_, std::move(handler)};
  entry.due = Ticks() + milliseconds;
  entry.interval = repeats ? std::max(milliseconds, 1) : 0;
  entries_.push_back(std::move(entry));
  return lastNumber_;
}

void WaitPoint::Forget(int number) {
  for (Entry& entry : entries_)
    if (entry.number == number) entry.number = 0;
  if (running_ == 0) entries_.remove_if([](const Entry& entry) { return entry.number == 0; });
}

void WaitPoint::Run(Entry& entry) {
  struct Mark {
    Entry& entry;
    int& running;
    Mark(Entry& e, int& r) : entry(e), running(r) { entry.running = true, ++running; }
    ~Mark() { entry.running = false, --running; }
  } mark(entry, running_);
  entry.handler();
}

void WaitPoint::Serve(int milliseconds) {
  if (running_ == 0) entries_.remove_if([](const Entry& entry) { return entry.number == 0; });
  std::vector<pollfd> polled = {{wakeDescriptor_, POLLIN, 0}};
  std::vector<Entry*> watched = {nullptr};
  int64_t timeout = milliseconds < 0 ? INT64_MAX : milliseconds, now = Ticks();
  for (Entry& entry : entries_) {
    if (!entry.Waits()) continue;
    if (entry.IsTimer()) {
      timeout = std::min(timeout, std::max<int64_t>(entry.due - now, 0));
    } else {
      polled.push_back({entry.descriptor, entry.events, 0});
      watched.push_back(&entry);
    }
  }

  // Signals are held back until ppoll lets them in: none can slip between the look and the wait.
  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_SETMASK, &all, &before);
  if (SignalCount() != signalsServed_) timeout = 0;
  timespec limit = {static_cast<time_t>(timeout / 1000),
                    static_cast<long>(timeout % 1000 * 1000000)};
  int ready = ppoll(polled.data(), polled.size(), timeout == INT64_MAX ? nullptr : &limit, &before);
  int error = errno;
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
  signalsServed_ = SignalCount();
  if (ready < 0 && error != EINTR) FailOs(error);

  if (ready > 0) {
    uint64_t wishes;
    if (polled[0].revents && read(wakeDescriptor_, &wishes, sizeof wishes) < 0) FailOs();
    for (size_t i = 1; i < polled.size(); ++i)
      if (polled[i].revents && watched[i]->Waits()) Run(*watched[i]);
  }
  now = Ticks();
  int newest = lastNumber_;  // a timer that a handler starts has its turn in the next pass
  while (Entry* entry = FirstDue(now, newest)) {
    // Beats that a busy program missed are dropped, not made up for.
    entry->due = entry->interval ? std::max(entry->due + entry->interval, now + 1) : INT64_MAX;
    bool once = entry->interval == 0;
    Run(*entry);
    if (once) entry->number = 0;
  }
}

WaitPoint::Entry* WaitPoint::FirstDue(int64_t now, int newest) {
  Entry* first = nullptr;
  for (Entry& entry : entries_)
    if (entry.IsTimer() && entry.Waits() && entry.due <= now && entry.number <= newest &&
        (!first || entry.due < first->due))
      first = &entry;
  return first;
}

void WaitPoint::Wake() {
  uint64_t one = 1;
  if (write(wakeDescriptor_, &one, sizeof one) < 0 && errno != EAGAIN) FailOs();
}

}  // namespace vlt
