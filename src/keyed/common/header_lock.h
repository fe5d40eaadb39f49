// The lock that stands for a keyed file's header. Writers hold it exclusively, mostly for some microseconds.
#pragma once

#include <optional>

#include "platform/file.h"
#include "platform/signals.h"

namespace vlt {

class HeaderLock {
 public:
  explicit HeaderLock(const Region& region) : region_(region) {}

  // kLetOthersPass: processes that are waiting already come first. kOnce: the same, and after one failed attempt this
  // process may do without the lock.
  enum class Turn { kAtOnce, kLetOthersPass, kOnce };
  // Waits for a moment; returns false if the lock isn't free by then. Until Unlock or DeliverStops, Ctrl+Z can't
  // stop this process, since others would wait as long. isLong: others have held the lock for a while, and another
  // process is watching it.
  bool LockSoon(File& file, LockKind kind, Turn turn, bool isLong = false);
  // Returns true if the last failed attempt was first in the queue: this process must try again at once.
  bool IsNext() const { return isNext_; }
  // Doesn't wait. Returns true at once if this process already has the lock exclusively: over SMB, nobody gets a lock
  // twice.
  bool TryLock(File& file);
  void Unlock(File& file) noexcept;
  void DeliverStops() { stops_.reset(); }  // others wait in any case

  bool OthersWrite(const File& file) const { return file.IsLocked(region_, LockKind::kShared); }

 private:
  bool TakeTurn(File& file, LockKind kind, Turn turn, int patience);

  const Region region_;
  bool isMine_ = false;  // exclusively
  bool isNext_ = false;
  std::optional<StopsDelayed> stops_;
};

}  // namespace vlt
