#include "keyed/record_queue.h"

#include "platform/clock.h"

namespace vlt {
namespace {

constexpr int kTimeBits = 28;                 // milliseconds: three days
constexpr int kPatience = 100, kMoment = 50;  // milliseconds

uint64_t FrontOf(uint32_t address) {
  return (uint64_t{1} << 60) + (uint64_t{address} << kTimeBits);
}

}  // namespace

void RecordQueue::Join(File& file, uint32_t address) {
  if (place_ && address == address_) return;
  Leave(file);
  const uint64_t now = static_cast<uint64_t>(Ticks());
  uint64_t place = FrontOf(address) + now % (uint64_t{1} << kTimeBits);
  while (!file.TryLock({place, 1, true}, LockKind::kExclusive)) ++place;
  place_ = place;
  address_ = address;
  freeSince_ = 0;
}

void RecordQueue::Leave(File& file) noexcept {
  if (!place_) return;
  try {
    file.Unlock({*place_, 1, true});
  } catch (const ValueError&) {
    // The system has taken the file away, and the lock with it.
  }
  place_.reset();
}

bool RecordQueue::IsTurn(const File& file) {
  if (file.IsLocked({address_}, LockKind::kExclusive)) {
    freeSince_ = 0;
    return false;
  }
  const uint64_t front = FrontOf(address_);
  if (*place_ == front || !file.IsLocked({front, *place_ - front, true}, LockKind::kExclusive))
    return true;
  if (!freeSince_) freeSince_ = Ticks();
  return Ticks() - freeSince_ >= kMoment;
}

// Handing a record over takes longer than most that is done with it: whoever has it goes on as long as nobody has waited
// for long.
bool RecordQueue::IsLongAwaited(const File& file, uint32_t address) {
  const uint64_t since = static_cast<uint64_t>(Ticks() - kPatience) % (uint64_t{1} << kTimeBits);
  return file.IsLocked({FrontOf(address), since + 1, true}, LockKind::kExclusive);
}

}  // namespace vlt
