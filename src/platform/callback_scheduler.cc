#include "platform/callback_scheduler.h"

#include <algorithm>
#include <cassert>
#include <string_view>
#include <utility>
#include <vector>

namespace vlt {
namespace {

constexpr int64_t kPatience = 5000;  // milliseconds
constexpr size_t kMostInside = 64;   // then only callbacks run whose programs' answers are awaited

}  // namespace

void CallbackScheduler::CheckState() const {
  for ([[maybe_unused]] const Entrance& entrance : entrances_) {
    assert(!entrance.line.empty());
    assert(std::ranges::is_sorted(entrance.line, {}, &Outside::order));
    assert(std::ranges::count(entrances_, entrance.door, &Entrance::door) == 1);
  }
  for ([[maybe_unused]] const Inside& one : inside_)
    assert(one.number <= last_ && std::ranges::count(inside_, one.number, &Inside::number) == 1);
}

void CallbackScheduler::Add(int number, CallbackSource door, Handler handler, std::string from,
                            int64_t now) {
  auto entrance = std::ranges::find(entrances_, door, &Entrance::door);
  if (entrance == entrances_.end())
    entrance = entrances_.insert(entrance, Entrance{std::move(door), {}});
  entrance->line.push_back({number, ++last_, std::move(handler), std::move(from), now});
  CheckState();
}

void CallbackScheduler::Forget(int number) {
  for (Entrance& entrance : entrances_)
    std::erase_if(entrance.line, [&](const Outside& one) { return one.number == number; });
  std::erase_if(entrances_, [](const Entrance& entrance) { return entrance.line.empty(); });
  CheckState();
}

bool CallbackScheduler::IsInside(int who) const {
  return who == 0 || std::ranges::find(inside_, who, &Inside::number) != inside_.end();
}

bool CallbackScheduler::IsInside(const CallbackSource& door) const {
  return std::ranges::find(inside_, door, &Inside::door) != inside_.end();
}

bool CallbackScheduler::IsExpected(const CallbackSource& door) const {
  return IsInside(door) || std::ranges::find(entrances_, door, &Entrance::door) != entrances_.end();
}

// Asks for the program and for each running callback: each of them was interrupted in the middle of
// some work, or while it only waited.
bool CallbackScheduler::IsAdmitted(const CallbackSource& door, const Doing& doing) const {
  if (!admits) return true;
  int who = 0;
  for (const Inside& one : inside_) {
    if (!admits(door, who, one.interrupted.IsAtLeisure())) return false;
    who = one.number;
  }
  return admits(door, who, doing.IsAtLeisure());
}

CallbackScheduler::Next CallbackScheduler::NextAt(std::list<Entrance>::const_iterator entrance,
                                                  const Doing& doing) const {
  const std::deque<Outside>& line = entrance->line;
  // Programs whose answers are awaited: by the innermost wait, and by the waits around it as long
  // as all code that runs inside them only waits.
  std::vector<std::string_view> awaited;
  const Doing* one = &doing;
  for (auto inner = inside_.rbegin();; one = &inner++->interrupted) {
    if (!one->answerOf.empty()) awaited.push_back(one->answerOf);
    if (!one->IsAtLeisure() || inner == inside_.rend()) break;
  }
  if (!awaited.empty()) {
    const auto found = std::ranges::find_if(line, [&](const Outside& callback) {
      return std::ranges::find(awaited, callback.from) != awaited.end();
    });
    if (found != line.end())
      return {entrance, static_cast<size_t>(found - line.begin()), found->since, true};
  }
  Next next{entrance, 0, line.front().since};
  if (inside_.size() >= kMostInside) next.at = INT64_MAX;
  for (const Inside& one : inside_)
    if (one.keepsDoor && one.door == entrance->door)
      next.at = std::max(next.at, std::max(line.front().since, one.since) + kPatience);
  if (next.at < line.front().since + kPatience && !IsAdmitted(entrance->door, doing))
    next.at = line.front().since + kPatience;
  return next;
}

int64_t CallbackScheduler::NextAt(const Doing& doing) const {
  int64_t first = INT64_MAX;
  for (auto entrance = entrances_.begin(); entrance != entrances_.end(); ++entrance)
    first = std::min(first, NextAt(entrance, doing).at);
  return first;
}

bool CallbackScheduler::MayCome(const CallbackSource& door, const Doing& doing, int64_t now) const {
  const auto entrance = std::ranges::find(entrances_, door, &Entrance::door);
  return entrance != entrances_.end() && NextAt(entrance, doing).at <= now;
}

void CallbackScheduler::LetIn(const Doing& doing, const std::function<int64_t()>& now) {
  for (const int newest = last_; !entrances_.empty();) {
    const int64_t time = now();
    Next first;
    int order = newest + 1;
    for (auto entrance = entrances_.cbegin(); entrance != entrances_.cend(); ++entrance) {
      const Next next = NextAt(entrance, doing);
      if (next.at > time || entrance->line[next.place].order >= order) continue;
      first = next;
      order = entrance->line[next.place].order;
    }
    if (order > newest) return;
    Receive(first, doing, time);
  }
}

void CallbackScheduler::Receive(const Next& next, const Doing& doing, int64_t now) {
  const auto entrance = entrances_.erase(next.entrance, next.entrance);  // makes it non-const
  const auto place = entrance->line.begin() + static_cast<ptrdiff_t>(next.place);
  const Outside callback = std::move(*place);
  const CallbackSource door = entrance->door;
  entrance->line.erase(place);
  if (entrance->line.empty()) entrances_.erase(entrance);

  if (!next.isAwaited) {
    for (Inside& one : inside_) one.keepsDoor &= one.door != door;
    if (onPatienceEnds && !IsAdmitted(door, doing)) onPatienceEnds();
  }
  inside_.push_back({callback.order, door, now, doing, door.isForOthers && !next.isAwaited});
  CheckState();
  const struct Leaving {
    std::vector<Inside>& inside;
    ~Leaving() { inside.pop_back(); }
  } leaving{inside_};
  callback.handler();
}

}  // namespace vlt
