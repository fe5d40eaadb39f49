/*
 * Puts questions and menus to the person and waits for the answer. Ask and Choose open one and
 * pass its id to Await; Take files each answer in answers_ under the id it came from, which ends
 * the wait. The caller copies what it needs and then erases the entry.
 */
#include "host/window/window_dialogs.h"

#include "platform/signals.h"

namespace vlt {

bool WindowDialogs::Take(const ui::Event& event) {
  if (event.kind != ui::Event::kAnswered && event.kind != ui::Event::kChosen) return false;
  if (event.source == view_.frame().id()) {
    if (onChosen) onChosen(event.code);
  } else {
    answers_[event.source] = event;
  }
  return true;
}

const ui::Event* WindowDialogs::Await(ui::Id asked, int milliseconds) {
  isWaiting = true;
  wait_.Until([&] { return answers_.contains(asked) || SignalWaits() || ring_.ended; },
              milliseconds);
  isWaiting = false;
  system_.Close(asked);
  const auto answer = answers_.find(asked);
  // Null when a signal, the end of the ring or the time limit came first. Otherwise it points into
  // answers_, so it is good only until the entry is erased.
  return answer == answers_.end() ? nullptr : &answer->second;
}

Dialogs::Answer WindowDialogs::Ask(const ui::Question& question, int milliseconds) {
  ui::Question asked = question;
  asked.owner = view_.frame().id();
  const ui::Id id = system_.Ask(asked);
  const ui::Event* event = Await(id, milliseconds);
  const Answer answer =
      event ? Answer{event->code, event->text} : Answer{question.atEscape, "", !SignalWaits()};
  answers_.erase(id);
  return answer;
}

int WindowDialogs::Choose(const ui::Menu& menu, const Point* cell) {
  ui::View& pane = view_.current();
  const Point at = cell ? *cell : Point{ring_.mouse.column, ring_.mouse.line};
  const Point place{at.x * view_.cell().width, at.y * view_.cell().height};
  const ui::Id id = system_.Open(menu, pane, place);
  const ui::Event* event = Await(id, -1);
  const int code = event ? event->code : 0;
  answers_.erase(id);
  return code;
}

// As if somebody had pressed the key that opens it.
void WindowDialogs::OpenMenuBar() {
  view_.frame().OpenMenuBar();
}

}  // namespace vlt
