// Cancels a long-running statement if the user interrupts the program, or after its timeout: the thread that has sent
// the statement is blocked until the database answers.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <utility>

#include "platform/delayed_interrupts.h"
#include "platform/os_error.h"
#include "platform/signals.h"
#include "platform/thread.h"

namespace vlt::sql {

class Watch {
 public:
  explicit Watch(std::function<void(void*)> cancel) : cancel_(std::move(cancel)) {}
  ~Watch() {
    {
      std::lock_guard lock(mutex_);
      isOver_ = true;
    }
    wake_.notify_all();
    if (thread_.joinable()) thread_.join();
  }

  void SetLimit(int seconds) { limit_ = seconds; }        // 0: no timeout
  bool TakeEnded() { return hasEnded_.exchange(false); }  // the last timeout has passed

  // The statement is watched as long as this object exists.
  class Running {
   public:
    Running(Watch& watch, void* statement) : watch_(watch) { watch_.Set(statement); }
    ~Running() { watch_.Set(nullptr); }
    Running(const Running&) = delete;

   private:
    Watch& watch_;
  };

 private:
  using Clock = std::chrono::steady_clock;
  static constexpr std::chrono::milliseconds kPollInterval{250};
  static constexpr int kQuietPolls = 8;  // then the thread sleeps until there is a statement again

  void Set(void* statement) {
    std::lock_guard lock(mutex_);
    statement_ = statement;
    ++count_;
    if (!statement) return;
    hasEnded_ = false;
    if (std::exchange(sleeps_, false)) wake_.notify_all();
    if (thread_.joinable()) return;
    try {
      thread_ = StartThread([this] { Poll(); });
    } catch (const OsError&) {  // a machine that has no more threads still runs the statement
    }
  }

  // A statement that is the same at two looks has run for a while.
  void Poll() {
    std::unique_lock lock(mutex_);
    int quiet = 0;
    Clock::time_point since = Clock::now();
    for (uint64_t seen = 0; !isOver_; seen = count_) {
      wake_.wait_for(lock, kPollInterval);
      quiet = seen == count_ && !statement_ ? quiet + 1 : 0;
      if (quiet > kQuietPolls) {
        sleeps_ = true;
        wake_.wait(lock, [this] { return !sleeps_ || isOver_; });
        quiet = 0;
      }
      if (seen != count_) since = Clock::now();
      if (!statement_ || seen != count_) continue;
      hasEnded_ = hasEnded_ || (limit_ > 0 && Clock::now() - since >= std::chrono::seconds(limit_));
      DeliverOldInterrupts();
      if (hasEnded_ || SignalPending()) cancel_(statement_);
    }
  }

  const std::function<void(void*)> cancel_;
  std::mutex mutex_;
  std::condition_variable wake_;
  void* statement_ = nullptr;
  uint64_t count_ = 0;
  std::atomic<int> limit_ = 0;  // seconds
  std::atomic<bool> hasEnded_ = false;
  bool isOver_ = false, sleeps_ = false;
  std::thread thread_;
};

}  // namespace vlt::sql
