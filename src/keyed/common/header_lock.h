// The lock that stands for a keyed file's header. Who writes has it alone, and keeps it for some microseconds mostly.
#pragma once

#include <optional>

#include "platform/file.h"
#include "platform/signals.h"

namespace vlt {

class HeaderLock {
 public:
  explicit HeaderLock(const Region& region) : region_(region) {}

  // kLetOthersPass: who waits already comes first. kOnce: likewise, and after one vain try this one may do without it.
  enum class Turn { kAtOnce, kLetOthersPass, kOnce };
  // Waits for a moment. Until Unlock nothing stops this process, for others would wait as long.
  // isLong: others have had it for a while, and somebody else has his eye on it.
  bool LockSoon(File& file, LockKind kind, Turn turn, bool isLong = false);
  bool IsNext() const { return isNext_; }  // of all who tried in vain: he lets nobody pass
  // Doesn't wait. True at once if this process has it alone already: by SMB nobody gets a lock twice.
  bool TryLock(File& file);
  void Unlock(File& file) noexcept;
  void LetStopsThrough() { stops_.reset(); }  // others wait in any case

  bool OthersWrite(const File& file) const { return file.IsLocked(region_, LockKind::kShared); }

 private:
  bool TakeTurn(File& file, LockKind kind, Turn turn, int patience);

  const Region region_;
  bool isMine_ = false;  // alone
  bool isNext_ = false;
  std::optional<StopsHeldBack> stops_;
};

}  // namespace vlt
