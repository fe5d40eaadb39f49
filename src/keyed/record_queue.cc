#include "keyed/record_queue.h"

#include <climits>
#include <utility>

#include "keyed/common/shadow_pages.h"
#include "platform/clock.h"

namespace vlt {
namespace {

constexpr int kTimeBits = 28;  // milliseconds: they begin again after three days
constexpr uint64_t kRound = uint64_t{1} << kTimeBits;
constexpr uint64_t kHalf = kRound / 2;
constexpr int kPatience = 100, kMoment = 50;  // milliseconds

uint64_t FrontOf(uint32_t address) {
  return (uint64_t{1} << 60) + (uint64_t{address} << kTimeBits);
}

// Finds a waiting channel that came between these moments of the round, and returns when it came.
std::optional<uint64_t> FindBetween(const File& file, uint32_t address, uint64_t from,
                                    uint64_t to) {
  if (from > to) {
    const auto found = FindBetween(file, address, from, kRound);
    return found ? found : FindBetween(file, address, 0, to);
  }
  if (from == to) return std::nullopt;
  const auto found =
      file.FindLock({FrontOf(address) + from, to - from, true}, LockKind::kExclusive);
  return found ? std::optional(*found - FrontOf(address)) : std::nullopt;
}

// Finds a waiting channel that came before this moment: in the half of the round that has passed.
std::optional<uint64_t> FindEarlier(const File& file, uint32_t address, uint64_t moment) {
  return FindBetween(file, address, (moment + kHalf) % kRound, moment);
}

std::optional<uint64_t> FindFirst(const File& file, uint32_t address, uint64_t moment) {
  const uint64_t longAgo = (moment + kHalf) % kRound;
  std::optional<uint64_t> first, found = moment;
  while ((found = FindBetween(file, address, longAgo, *found))) first = found;
  return first;
}

}  // namespace

void RecordQueue::Join(File& file, uint32_t address) {
  const uint64_t now = static_cast<uint64_t>(Ticks());
  uint64_t place = FrontOf(address) + now % kRound;
  while (!file.TryLock({place, 1, true}, LockKind::kExclusive)) ++place;
  place_ = place;
  address_ = address;
  first_.reset();
}

std::optional<uint32_t> RecordQueue::Leave(File& file) noexcept {
  if (!place_) return std::nullopt;
  try {
    file.Unlock({*place_, 1, true});
  } catch (const ValueError&) {
    // The system has taken the file away, and the lock with it.
  }
  place_.reset();
  return address_;
}

bool RecordQueue::IsTurn(const File& file) {
  const bool isHeld = file.IsLocked({address_}, LockKind::kExclusive);
  const auto first = isHeld ? std::nullopt : FindFirst(file, address_, *place_ - FrontOf(address_));
  if (std::exchange(first_, first) != first) freeSince_ = Ticks();
  return !isHeld && (!first || RetryDelay() <= 0);
}

int RecordQueue::RetryDelay() const {
  return first_ ? static_cast<int>(freeSince_ + kMoment - Ticks()) : INT_MAX;
}

// The last bit is reserved for processes that wait for the whole file.
uint32_t RecordQueue::WakeBitOf(uint64_t place) {
  constexpr uint32_t kSigns = 31;
  static_assert(ShadowPages::kFileIsFree == 1u << kSigns);
  return 1u << ((place * 0x9E3779B97F4A7C15u >> 32) % kSigns);
}

uint32_t RecordQueue::Next(const File& file, uint32_t address) {
  constexpr int kAhead = 1000;  // of the clock, if many came at once
  const uint64_t now = static_cast<uint64_t>(Ticks() + kAhead) % kRound;
  if (const auto first = FindFirst(file, address, now)) return WakeBitOf(FrontOf(address) + *first);
  const uint64_t begin = FrontOf(0);
  return file.IsLocked({begin, FrontOf(~uint32_t{0}) - begin, true}, LockKind::kExclusive)
             ? 0
             : ShadowPages::kEverybody;
}

// Handing over a record takes longer than most work with it. So the program that has it continues until another one has
// waited for long.
bool RecordQueue::IsLongAwaited(const File& file, uint32_t address) {
  return FindEarlier(file, address, static_cast<uint64_t>(Ticks() - kPatience) % kRound + 1)
      .has_value();
}

}  // namespace vlt
