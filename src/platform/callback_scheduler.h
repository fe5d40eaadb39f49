// Schedules callbacks: decides which code from outside may run BASIC code now. Such callbacks come
// from timers, typed lines, ports, signals of a service and calls of other programs.
//
// The callbacks of one source run one after the other, also while the running one waits. The
// interrupted code can hold back callbacks of all sources, for example while it has locked a
// record. But nothing holds back the next callback for more than five seconds: the interrupted code
// may be waiting for exactly this one, which would be a deadlock. Only when 64 callbacks run inside
// each other, all others wait, except those of a program whose answer is awaited.
#pragma once

#include <climits>
#include <cstdint>
#include <deque>
#include <functional>
#include <list>
#include <string>
#include <vector>

namespace vlt {

// Source of callbacks, such as a timer or a port.
struct CallbackSource {
  std::string name;
  // True for calls of other programs and for clients of a port: they make requests of their own,
  // while events belong to the program's own work.
  bool isForOthers = false;

  bool operator==(const CallbackSource&) const = default;
};

// Purpose of a wait. Every wait serves all events except the input of users: a window holds back
// their keys and clicks until the program asks for them.
enum class Awaited {
  kAnything,
  kAnythingAndUsers,  // also users, for a program that receives keys as events at any time
  kTime,              // the program has nothing to do
  kUsers,
};

class CallbackScheduler {
 public:
  using Handler = std::function<void()>;

  // State of the interrupted code.
  struct Interrupted {
    Awaited awaited = Awaited::kAnything;
    std::string answerOf;  // the program whose answer it waits for

    bool IsIdle() const { return awaited == Awaited::kTime || awaited == Awaited::kUsers; }
  };

  // Returns false if interrupted code holds back callbacks of this source. `who` is the number of
  // the callback that runs this code, or 0 for the program itself. isIdle: the code is only
  // waiting, for time to pass or for users, and not in the middle of some work.
  std::function<bool(const CallbackSource&, int who, bool isIdle)> allows;
  // Called when a callback has been held back for too long. Whatever has held back callbacks so far
  // must stop doing so.
  std::function<void()> onBlockedTooLong;

  // `number`: for Forget(). `from`: the program that has sent the callback, which runs at once
  // while the answer of that program is awaited.
  void Add(int number, CallbackSource source, Handler handler, std::string from, int64_t now);
  void Forget(int number);

  // Returns the time when the next callback may run, as things stand, or INT64_MAX if there is none.
  int64_t NextAt(const Interrupted& interrupted) const;
  // Returns true if the next callback of this source may run now.
  bool MayRun(const CallbackSource& source, const Interrupted& interrupted, int64_t now) const;
  // Runs all callbacks that are queued now and may run, one after the other. While one of them
  // waits, others can run.
  void RunQueued(const Interrupted& interrupted, const std::function<int64_t()>& now);

  // Returns the number of the running callback, or 0 if the program's own code is running. Numbers
  // are never reused.
  int current() const { return running_.empty() ? 0 : running_.back().number; }
  bool IsRunning(int who) const;
  bool IsRunning(const CallbackSource& source) const;
  bool IsPending(const CallbackSource& source) const;  // it is running or queued
  // Returns true if the running callback serves another program or client, and no code here was
  // waiting for an answer of that program.
  bool IsUnsolicited() const { return !running_.empty() && running_.back().isUnsolicited; }

 private:
  // A queued callback.
  struct Queued {
    int number;
    int order;  // of arrival; also the number of the callback once it runs
    Handler handler;
    std::string from;
    int64_t since;
  };
  // The queue of a source.
  struct Queue {
    CallbackSource source;
    std::deque<Queued> callbacks;
  };
  // A running callback.
  struct Running {
    int number;
    CallbackSource source;
    int64_t since;
    Interrupted interrupted;
    bool isUnsolicited;
    bool blocksSource = true;  // holds back others of the same source
  };
  struct Next {
    std::list<Queue>::const_iterator queue;
    size_t place = 0;
    int64_t at = INT64_MAX;
    bool isAwaited = false;
  };

  bool IsAllowed(const CallbackSource& source, const Interrupted& interrupted) const;
  Next NextAt(std::list<Queue>::const_iterator queue, const Interrupted& interrupted) const;
  void RunNext(const Next& next, const Interrupted& interrupted, int64_t now);
  void CheckState() const;  // asserts what is true before and after each change, in debug builds

  std::list<Queue> queues_;       // sources with queued callbacks
  std::vector<Running> running_;  // the innermost callback last
  int last_ = 0;
};

}  // namespace vlt
