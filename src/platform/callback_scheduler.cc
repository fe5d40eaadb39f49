#include "platform/callback_scheduler.h"

#include <algorithm>
#include <cassert>
#include <string_view>
#include <utility>
#include <vector>

namespace vlt {
namespace {

constexpr int64_t kMostDelay = 5000;  // milliseconds
constexpr size_t kMostRunning = 64;   // then only callbacks run whose programs' answers are awaited

}  // namespace

void CallbackScheduler::CheckState() const {
  for ([[maybe_unused]] const Queue& queue : queues_) {
    assert(!queue.callbacks.empty());
    assert(std::ranges::is_sorted(queue.callbacks, {}, &Queued::order));
    assert(std::ranges::count(queues_, queue.source, &Queue::source) == 1);
  }
  for ([[maybe_unused]] const Running& one : running_)
    assert(one.number <= last_ && std::ranges::count(running_, one.number, &Running::number) == 1);
}

void CallbackScheduler::Add(int number, CallbackSource source, Handler handler, std::string from,
                            int64_t now) {
  auto queue = std::ranges::find(queues_, source, &Queue::source);
  if (queue == queues_.end()) queue = queues_.insert(queue, Queue{std::move(source), {}});
  queue->callbacks.push_back({number, ++last_, std::move(handler), std::move(from), now});
  CheckState();
}

void CallbackScheduler::Forget(int number) {
  for (Queue& queue : queues_)
    std::erase_if(queue.callbacks, [&](const Queued& one) { return one.number == number; });
  std::erase_if(queues_, [](const Queue& queue) { return queue.callbacks.empty(); });
  CheckState();
}

bool CallbackScheduler::IsRunning(int who) const {
  return who == 0 || std::ranges::find(running_, who, &Running::number) != running_.end();
}

bool CallbackScheduler::IsRunning(const CallbackSource& source) const {
  return std::ranges::find(running_, source, &Running::source) != running_.end();
}

bool CallbackScheduler::IsPending(const CallbackSource& source) const {
  return IsRunning(source) || std::ranges::find(queues_, source, &Queue::source) != queues_.end();
}

// Asks for the program and for each running callback: each of them was interrupted in the middle of
// some work, or while it only waited.
bool CallbackScheduler::IsAllowed(const CallbackSource& source,
                                  const Interrupted& interrupted) const {
  if (!allows) return true;
  int who = 0;
  for (const Running& one : running_) {
    if (!allows(source, who, one.interrupted.IsIdle())) return false;
    who = one.number;
  }
  return allows(source, who, interrupted.IsIdle());
}

CallbackScheduler::Next CallbackScheduler::NextAt(std::list<Queue>::const_iterator queue,
                                                  const Interrupted& interrupted) const {
  const std::deque<Queued>& callbacks = queue->callbacks;
  // Programs whose answers are awaited: by the innermost wait, and by the waits around it as long
  // as all code that runs inside them only waits.
  std::vector<std::string_view> awaited;
  const Interrupted* one = &interrupted;
  for (auto inner = running_.rbegin();; one = &inner++->interrupted) {
    if (!one->answerOf.empty()) awaited.push_back(one->answerOf);
    if (!one->IsIdle() || inner == running_.rend()) break;
  }
  if (!awaited.empty()) {
    const auto found = std::ranges::find_if(callbacks, [&](const Queued& callback) {
      return std::ranges::find(awaited, callback.from) != awaited.end();
    });
    if (found != callbacks.end())
      return {queue, static_cast<size_t>(found - callbacks.begin()), found->since, true};
  }
  Next next{queue, 0, callbacks.front().since};
  if (running_.size() >= kMostRunning) next.at = INT64_MAX;
  for (const Running& one : running_)
    if (one.blocksSource && one.source == queue->source)
      next.at = std::max(next.at, std::max(callbacks.front().since, one.since) + kMostDelay);
  if (next.at < callbacks.front().since + kMostDelay && !IsAllowed(queue->source, interrupted))
    next.at = callbacks.front().since + kMostDelay;
  return next;
}

int64_t CallbackScheduler::NextAt(const Interrupted& interrupted) const {
  int64_t first = INT64_MAX;
  for (auto queue = queues_.begin(); queue != queues_.end(); ++queue)
    first = std::min(first, NextAt(queue, interrupted).at);
  return first;
}

bool CallbackScheduler::MayRun(const CallbackSource& source, const Interrupted& interrupted,
                               int64_t now) const {
  const auto queue = std::ranges::find(queues_, source, &Queue::source);
  return queue != queues_.end() && NextAt(queue, interrupted).at <= now;
}

void CallbackScheduler::RunQueued(const Interrupted& interrupted,
                                  const std::function<int64_t()>& now) {
  for (const int newest = last_; !queues_.empty();) {
    const int64_t time = now();
    Next first;
    int order = newest + 1;
    for (auto queue = queues_.cbegin(); queue != queues_.cend(); ++queue) {
      const Next next = NextAt(queue, interrupted);
      if (next.at > time || queue->callbacks[next.place].order >= order) continue;
      first = next;
      order = queue->callbacks[next.place].order;
    }
    if (order > newest) return;
    RunNext(first, interrupted, time);
  }
}

void CallbackScheduler::RunNext(const Next& next, const Interrupted& interrupted, int64_t now) {
  const auto queue = queues_.erase(next.queue, next.queue);  // makes it non-const
  const auto place = queue->callbacks.begin() + static_cast<ptrdiff_t>(next.place);
  const Queued callback = std::move(*place);
  const CallbackSource source = queue->source;
  queue->callbacks.erase(place);
  if (queue->callbacks.empty()) queues_.erase(queue);

  if (!next.isAwaited) {
    for (Running& one : running_) one.blocksSource &= one.source != source;
    if (onBlockedTooLong && !IsAllowed(source, interrupted)) onBlockedTooLong();
  }
  running_.push_back(
      {callback.order, source, now, interrupted, source.isForOthers && !next.isAwaited});
  CheckState();
  const struct Leaving {
    std::vector<Running>& running;
    ~Leaving() { running.pop_back(); }
  } leaving{running_};
  callback.handler();
}

}  // namespace vlt
