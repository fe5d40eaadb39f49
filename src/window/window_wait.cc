#include "window/window_wait.h"

#include <algorithm>
#include <climits>
#include <vector>

namespace vlt {

// Stands among the descriptors for what the window system has noted.
static constexpr int kEvents = INT_MAX;

int WindowWait::OnEvents(Handler handler) {
  return OnReadable(kEvents, std::move(handler));
}

bool WindowWait::Take(ui::Event& next) {
  if (events_.empty()) return false;
  next = std::move(events_.front());
  events_.pop_front();
  return true;
}

// Whether anything has happened.
bool WindowWait::Look(std::vector<Watched>& outside, int milliseconds) {
  system_.Sleep(outside, milliseconds);
  for (ui::Event event; system_.Take(event);) events_.push_back(std::move(event));
  return !events_.empty() ||
         std::any_of(outside.begin(), outside.end(), [](const Watched& w) { return w.ready; });
}

void WindowWait::Sleep(std::span<Watched> watched, int milliseconds) {
  std::vector<Watched> outside;  // all but that one
  for (const Watched& w : watched)
    if (w.descriptor != kEvents) outside.push_back(w);
  if (!events_.empty()) milliseconds = 0;
  if (onIdle && milliseconds != 0 && (Look(outside, 0) || onIdle())) milliseconds = 0;
  Look(outside, milliseconds);
  auto next = outside.begin();
  for (Watched& w : watched) w.ready = w.descriptor == kEvents ? !events_.empty() : next++->ready;
}

}  // namespace vlt
