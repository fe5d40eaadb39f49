#include "window/window_wait.h"

#include <algorithm>
#include <climits>
#include <vector>

namespace vlt {

// Pseudo descriptor that is ready when the window system has recorded events.
static constexpr int kEvents = INT_MAX;

int WindowWait::OnEvents(Handler handler) {
  return OnReadable(kEvents, std::move(handler));
}

bool WindowWait::NextEvent(ui::Event& next) {
  if (events_.empty()) return false;
  next = std::move(events_.front());
  events_.pop_front();
  return true;
}

// Sleeps and collects events. Returns true if anything has happened.
bool WindowWait::CollectEvents(std::vector<Watched>& outside, int milliseconds) {
  system_.Sleep(outside, milliseconds);
  for (ui::Event event; system_.NextEvent(event);) events_.push_back(std::move(event));
  return !events_.empty() ||
         std::any_of(outside.begin(), outside.end(), [](const Watched& w) { return w.ready; });
}

// Holds typed input until the program waits for the user, so that it goes to the field that the program then
// activates. A program that only polls its fields never waits for input, so after four seconds of timed waits
// it gets the input anyway. Returns how long to sleep.
int WindowWait::HoldKeys(int milliseconds) {
  constexpr int kPatience = 4000;
  if (AwaitsUsers()) idle_ = 0;
  const bool isIdle = awaited() == Awaited::kTime;
  const bool isAsked = AwaitsUsers() || (isIdle && idle_ >= kPatience);
  const bool holds = !isAsked || !events_.empty();  // earlier events come first
  system_.HoldKeys(holds);
  if (!holds || !isIdle) return milliseconds;
  const int left = static_cast<int>(kPatience - idle_);
  return milliseconds < 0 ? left : std::min(milliseconds, left);
}

void WindowWait::Sleep(std::span<Watched> watched, int milliseconds) {
  std::vector<Watched> outside;  // all except kEvents
  for (const Watched& w : watched)
    if (w.descriptor != kEvents) outside.push_back(w);
  milliseconds = HoldKeys(events_.empty() ? milliseconds : 0);
  const int64_t begin = Now();
  const bool isPlayed = onIdle && AwaitsUsers() && milliseconds != 0;
  if (!isPlayed || !CollectEvents(outside, 0))
    CollectEvents(outside, isPlayed && onIdle() ? 0 : milliseconds);
  if (awaited() == Awaited::kTime) idle_ += Now() - begin;
  auto next = outside.begin();
  for (Watched& w : watched) w.ready = w.descriptor == kEvents ? !events_.empty() : next++->ready;
}

}  // namespace vlt
