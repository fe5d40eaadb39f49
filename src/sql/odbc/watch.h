// Ends a statement that runs for long when somebody interrupts the program: the thread that has sent it is
// deaf until the database answers.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

#include "platform/signals.h"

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

  // While one lives, its statement is watched.
  class Running {
   public:
    Running(Watch& watch, void* statement) : watch_(watch) { watch_.Set(statement); }
    ~Running() { watch_.Set(nullptr); }
    Running(const Running&) = delete;

   private:
    Watch& watch_;
  };

 private:
  static constexpr std::chrono::milliseconds kLook{250};

  void Set(void* statement) {
    std::lock_guard lock(mutex_);
    statement_ = statement;
    ++count_;
    if (!thread_.joinable()) thread_ = std::thread([this] { Look(); });
  }

  // A statement that is the same at two looks has run for a while.
  void Look() {
    std::unique_lock lock(mutex_);
    for (uint64_t seen = 0; !isOver_; seen = count_) {
      wake_.wait_for(lock, kLook);
      if (statement_ && seen == count_ && SignalWaits()) cancel_(statement_);
    }
  }

  const std::function<void(void*)> cancel_;
  std::mutex mutex_;
  std::condition_variable wake_;
  void* statement_ = nullptr;
  uint64_t count_ = 0;
  bool isOver_ = false;
  std::thread thread_;
};

}  // namespace vlt::sql
