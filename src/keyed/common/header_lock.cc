#include "keyed/common/header_lock.h"

#include <chrono>
#include <thread>

#include "platform/clock.h"

namespace vlt {
namespace {

constexpr Region kSomebodyWaits = {1, 1, true};

constexpr int kPatience = 20, kGlance = 1;  // milliseconds

// Tries at a constant rate: a process that tried less often the longer it waits would wait forever.
bool QueueUp(File& file, LockKind kind, int patience) {
  for (const int64_t since = Ticks(); !file.TryLock(kSomebodyWaits, kind);) {
    if (Ticks() - since >= patience) return false;
    std::this_thread::sleep_for(std::chrono::microseconds(10));
  }
  return true;
}

void Free(File& file, const Region& region) noexcept {
  try {
    file.Unlock(region);
  } catch (const ValueError&) {
    // The system has taken the file away, and the lock with it.
  }
}

}  // namespace

bool HeaderLock::LockSoon(File& file, LockKind kind, Turn turn, bool isLong) {
  stops_.emplace();
  try {
    if (TakeTurn(file, kind, turn, isLong ? kGlance : kPatience)) {
      isMine_ = kind == LockKind::kExclusive;
      return true;
    }
  } catch (...) {
    Free(file, kSomebodyWaits);
    stops_.reset();
    throw;
  }
  stops_.reset();
  return false;
}

// Many readers could keep a writer out forever. So the writer locks a byte that says that it waits, and no new reader
// passes it. If this function gives up, that lock is gone.
bool HeaderLock::TakeTurn(File& file, LockKind kind, Turn turn, int patience) {
  isNext_ = false;
  if (turn != Turn::kAtOnce && file.IsLocked(kSomebodyWaits, kind)) {
    if (!QueueUp(file, kind, patience)) return false;
    file.Unlock(kSomebodyWaits);
  }
  if (file.TryLock(region_, kind)) return true;
  isNext_ = QueueUp(file, kind, patience);
  if (!isNext_) return false;
  const bool isMine = file.Lock(region_, kind, kPatience);
  file.Unlock(kSomebodyWaits);
  return isMine;
}

// If the process were stopped after it got the lock and before that is noted here, all others would be kept out until
// it continues.
bool HeaderLock::TryLock(File& file) {
  if (isMine_) return true;
  const StopsDelayed meanwhile;
  isMine_ = file.TryLock(region_, LockKind::kExclusive);
  if (isMine_ && !stops_) stops_.emplace();
  return isMine_;
}

void HeaderLock::Unlock(File& file) noexcept {
  isMine_ = false;
  Free(file, region_);
  stops_.reset();
}

}  // namespace vlt
