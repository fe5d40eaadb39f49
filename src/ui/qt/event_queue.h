// Event queue: what the user and the desktop did, until the interpreter takes it. The callbacks of all views
// only add events here and run nothing else.
#pragma once

#include <deque>

#include "ui/system.h"

namespace vlt::ui::qt {

// Name of the widget property that contains the id of its view, menu or dialog.
inline constexpr const char* kViewId = "vltId";
// True for a menu that is a text to read (MenuItem::isNote).
inline constexpr const char* kIsNote = "vltIsNote";

class EventQueue {
 public:
  Id NewId() { return ++lastId_; }

  void Add(Event event) {
    // Consecutive moves or resizes are merged: only the latest one counts.
    bool replaces = event.kind == Event::kMove || event.kind == Event::kResized;
    if (replaces && !events_.empty() && events_.back().kind == event.kind &&
        events_.back().source == event.source && events_.back().code == event.code) {
      events_.back() = std::move(event);
    } else {
      events_.push_back(std::move(event));
    }
  }
  bool Next(Event& next) {
    if (events_.empty()) return false;
    next = std::move(events_.front());
    events_.pop_front();
    return true;
  }
  bool IsEmpty() const { return events_.empty(); }
  void Forget(Id source) {
    std::erase_if(events_, [&](const Event& event) { return event.source == source; });
  }

 private:
  std::deque<Event> events_;
  Id lastId_ = 0;
};

}  // namespace vlt::ui::qt
