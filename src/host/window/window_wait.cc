/*
 * Makes the events of the window system look like one more descriptor to wait for: Sleep collects
 * them in events_, and Take hands them out in order of arrival.
 */
#include "host/window/window_wait.h"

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

void WindowWait::Sleep(std::span<Watched> watched, int milliseconds) {
  std::vector<Watched> outside;  // all but that one
  for (const Watched& w : watched)
    if (w.descriptor != kEvents) outside.push_back(w);
  // Events still queued must not wait for new ones, so then the time is 0.
  system_.Sleep(outside, events_.empty() ? milliseconds : 0);
  for (ui::Event event; system_.Take(event);) events_.push_back(std::move(event));
  auto next = outside.begin();
  // outside kept the order of watched, so next steps along with it.
  for (Watched& w : watched) w.ready = w.descriptor == kEvents ? !events_.empty() : next++->ready;
}

}  // namespace vlt
