#include "platform/wait.h"

#include <poll.h>
#include <signal.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <chrono>
#include <climits>
#include <condition_variable>
#include <exception>
#include <memory>
#include <mutex>
#include <thread>
#include <vector>

#include "platform/delayed_interrupts.h"
#include "platform/namesakes.h"
#include "platform/os_error.h"
#include "platform/signals.h"
#include "platform/thread.h"

namespace vlt {
namespace {

int NewEvent() {
  const int descriptor = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
  if (descriptor < 0) FailOs();
  return descriptor;
}

void Raise(int event) {
  const uint64_t one = 1;
  if (write(event, &one, sizeof one) < 0 && errno != EAGAIN) FailOs();
}

void ResetEvent(int event) {
  uint64_t count;
  if (read(event, &count, sizeof count) < 0 && errno != EAGAIN) FailOs();
}

// Time in which nothing else is served while a blocking call runs, as during any statement. Most
// calls end sooner, and looking after windows and timers would take longer than they do.
constexpr int kQuickCall = 20;  // milliseconds

// Polls for up to 50 microseconds. If a call and the next one take some microseconds each, a thread
// that goes to sleep between them would take the longest time of all.
template <typename Done>
bool IsSoon(Done done) {
  using Clock = std::chrono::steady_clock;
  for (const auto end = Clock::now() + std::chrono::microseconds(50); Clock::now() < end;) {
    if (done()) return true;
    std::this_thread::yield();
  }
  return done();
}

}  // namespace

// A thread that runs one blocking call after the other, since starting a thread takes longer than most calls.
class WaitPoint::Helper {
 public:
  Helper() : process_(getpid()), thread_(StartThread([work = work_] { work->Run(); })) {}
  // Leaves the thread behind if it is still busy with an abandoned call, or if this process is a
  // fork, which has no threads.
  ~Helper() {
    if (!IsHere()) {
      new std::thread(std::move(thread_));  // it can be neither joined nor detached
      return;
    }
    work_->Begin({}, true);
    isLeft_ ? thread_.detach() : thread_.join();
  }

  bool IsHere() const { return process_ == getpid(); }
  void Begin(std::function<void()> call) { work_->Begin(std::move(call), false); }
  int Event() const { return work_->event; }
  bool HasEnded() const { return work_->hasEnded; }
  void WaitForEnd(int milliseconds) {
    if (IsSoon([this] { return HasEnded(); })) return;
    work_->isAwaited = true;
    pollfd end = {work_->event, POLLIN, 0};
    while (!HasEnded() && poll(&end, 1, milliseconds) < 0 && errno == EINTR && !SignalPending()) {
    }
  }
  std::exception_ptr TakeFailure() { return std::exchange(work_->failure, nullptr); }
  void Leave() { isLeft_ = true; }

 private:
  // Owned by both threads, since either may be done with it first.
  struct Work {
    ~Work() { close(event); }

    void Begin(std::function<void()> next, bool isLast) {
      std::lock_guard lock(mutex);
      if (isAwaited.exchange(false)) ResetEvent(event);
      if (!isLast) {
        call = std::move(next);
        hasEnded = false;
      }
      isOver = isLast;
      wake.notify_one();
    }

    void Run() {
      const auto isWanted = [this] { return !hasEnded || isOver; };
      for (std::unique_lock lock(mutex);;) {
        lock.unlock();
        IsSoon(isWanted);
        lock.lock();
        wake.wait(lock, isWanted);
        if (hasEnded) return;
        lock.unlock();
        try {
          call();
        } catch (...) {
          failure = std::current_exception();
        }
        call = nullptr;
        lock.lock();
        hasEnded = true;
        if (isAwaited) Raise(event);
      }
    }

    std::mutex mutex;
    std::condition_variable wake;
    std::function<void()> call;
    std::exception_ptr failure;
    std::atomic<bool> hasEnded = true, isOver = false;
    std::atomic<bool> isAwaited = false;  // the waiting thread wants the event
    const int event = NewEvent();
  };

  const std::shared_ptr<Work> work_ = std::make_shared<Work>();
  const int process_;
  bool isLeft_ = false;
  std::thread thread_;
};

struct WaitPoint::Entry {
  int number;  // 0 after Forget()
  Handler handler;
  Watched watched = {-1, true};
  int64_t due = 0;  // of a timer
  int interval = 0;
  bool running = false;

  bool Waits() const { return number != 0 && !running; }
  bool IsTimer() const { return watched.descriptor < 0; }
};

WaitPoint::WaitPoint() : wakeDescriptor_(NewEvent()) {
  SetSignalEvent(wakeDescriptor_);
}

WaitPoint::~WaitPoint() {
  ClearSignalEvent(wakeDescriptor_);
  close(wakeDescriptor_);
}

int WaitPoint::Watch(int descriptor, bool forReading, Handler handler) {
  entries_.push_back({++lastNumber_, std::move(handler), {descriptor, forReading}});
  return lastNumber_;
}

int WaitPoint::AddTimer(int milliseconds, bool repeats, Handler handler) {
  Entry entry{++lastNumber_, std::move(handler)};
  entry.due = Now() + milliseconds;
  entry.interval = repeats ? std::max(milliseconds, 1) : 0;
  entries_.push_back(std::move(entry));
  return lastNumber_;
}

int WaitPoint::ScheduleCallback(CallbackSource source, Handler handler, std::string from) {
  callbackScheduler_.Add(++lastNumber_, std::move(source), std::move(handler), std::move(from),
                         Now());
  return lastNumber_;
}

int WaitPoint::Every(int milliseconds, CallbackSource source, Handler handler) {
  const int number = lastNumber_ + 1;
  return Every(milliseconds,
               [this, number, source = std::move(source), handler = std::move(handler)] {
                 if (!callbackScheduler_.IsPending(source))
                   callbackScheduler_.Add(number, source, handler, {}, Now());
               });
}

void WaitPoint::Forget(int number) {
  callbackScheduler_.Forget(number);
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

void WaitPoint::Sleep(std::span<Watched> watched, int milliseconds) {
  std::vector<pollfd> polled;
  polled.reserve(watched.size());
  for (const Watched& w : watched)
    polled.push_back({w.descriptor, static_cast<short>(w.forReading ? POLLIN : POLLOUT), 0});
  if (poll(polled.data(), polled.size(), milliseconds) < 0 && errno != EINTR) FailOs();
  for (size_t i = 0; i < watched.size(); ++i) watched[i].ready = polled[i].revents != 0;
}

// Returns true if the event for signals and Wake() was raised, and resets it.
bool WaitPoint::TakeWake(const Watched& wake) {
  if (wake.ready) ResetEvent(wakeDescriptor_);
  return wake.ready;
}

void WaitPoint::SaveFirst() {
  if (!save || std::exchange(isSaving_, true)) return;
  save();
  isSaving_ = false;
}

void WaitPoint::Rest() {
  DeliverOldInterrupts();
  Watched wake = {wakeDescriptor_, true};
  Sleep({&wake, 1}, 1);
  if (TakeWake(wake)) wasWoken_ = true;
}

void WaitPoint::Serve(int milliseconds, Awaited what) {
  if (milliseconds != 0) SaveFirst();
  const CallbackScheduler::Interrupted interrupted{what, answerOf_};
  const ForAnswer served(*this, {});  // handlers have waits of their own
  if (running_ == 0) entries_.remove_if([](const Entry& entry) { return entry.number == 0; });
  std::vector<Watched> watched = {{wakeDescriptor_, true}};
  std::vector<Entry*> watching = {nullptr};
  int64_t limit = milliseconds < 0 ? INT64_MAX : milliseconds, now = Now();
  for (Entry& entry : entries_) {
    if (!entry.Waits()) continue;
    if (entry.IsTimer()) {
      limit = std::min(limit, std::max<int64_t>(entry.due - now, 0));
    } else {
      watched.push_back(entry.watched);
      watching.push_back(&entry);
    }
  }
  if (const int64_t next = callbackScheduler_.NextAt(interrupted); next != INT64_MAX)
    limit = std::min(limit, std::max<int64_t>(next - now, 0));
  if (std::exchange(wasWoken_, false)) limit = 0;
  if (const int left = DeliverOldInterrupts(); left >= 0)
    limit = std::min<int64_t>(limit, what == Awaited::kUsers ? 0 : left);

  if (what == Awaited::kUsers && limit > 0) ForgetWatchedFolders();
  awaited_ = what;
  Sleep(watched,
        limit == INT64_MAX ? kForever : static_cast<int>(std::min<int64_t>(limit, INT_MAX)));
  awaited_ = Awaited::kAnything;
  if (what == Awaited::kUsers) DeliverInterrupts();

  TakeWake(watched[0]);
  for (size_t i = 1; i < watched.size(); ++i)
    if (watched[i].ready && watching[i]->Waits()) Run(*watching[i]);
  now = Now();
  int newest = lastNumber_;  // a timer that a handler starts is served by the next call
  while (Entry* entry = FirstDue(now, newest)) {
    // Beats that a busy program has missed are dropped.
    entry->due = entry->interval ? std::max(entry->due + entry->interval, now + 1) : INT64_MAX;
    bool once = entry->interval == 0;
    Run(*entry);
    if (once) entry->number = 0;
  }
  callbackScheduler_.RunQueued(interrupted, [this] { return Now(); });
}

WaitPoint::Entry* WaitPoint::FirstDue(int64_t now, int newest) {
  Entry* first = nullptr;
  for (Entry& entry : entries_)
    if (entry.IsTimer() && entry.Waits() && entry.due <= now && entry.number <= newest &&
        (!first || entry.due < first->due))
      first = &entry;
  return first;
}

bool WaitPoint::RunInBackground(std::function<void()> call, int milliseconds,
                                std::function<void()> cancel) {
  if (!helper_ || !helper_->IsHere()) helper_ = std::make_unique<Helper>();
  // A handler may throw, just as the call. It may also call RunInBackground itself, which then takes another thread.
  struct Ending {
    WaitPoint& wait;
    std::function<void()>& cancel;
    std::unique_ptr<Helper> helper;
    int watch = 0;
    ~Ending() {
      if (watch) wait.Forget(watch);
      if (!helper->HasEnded() && cancel) {
        cancel();
        while (!helper->HasEnded()) helper->WaitForEnd(kForever);
      }
      if (helper->HasEnded())
        wait.helper_ = std::move(helper);
      else
        helper->Leave();
    }
  } ending{*this, cancel, std::move(helper_)};
  const std::unique_ptr<Helper>& helper = ending.helper;

  helper->Begin(std::move(call));
  const int quick = milliseconds < 0 ? kQuickCall : std::min(milliseconds, kQuickCall);
  helper->WaitForEnd(quick);
  if (!helper->HasEnded()) {
    ending.watch = OnReadable(helper->Event(), [] {});
    Until([&] { return helper->HasEnded() || SignalPending(); },
          milliseconds < 0 ? kForever : milliseconds - quick);
  }
  const bool hasEnded = helper->HasEnded();
  if (const std::exception_ptr failure = hasEnded ? helper->TakeFailure() : nullptr)
    std::rethrow_exception(failure);
  return hasEnded;
}

void WaitPoint::Wake() {
  Raise(wakeDescriptor_);
}

}  // namespace vlt
