/*
 * Asks questions in boxes and menus and waits for the answers while other events are still
 * handled. The system gives each question an id; HandleEvent stores the answer under it, and Await
 * waits until it is there. Await returns a pointer into answers_, so Ask, Chosen and Choose erase
 * the entry only after they have read it. The ids keep the answers apart when an event handler
 * asks a question during another.
 */
#include "window/window_dialogs.h"

#include "platform/signals.h"
#include "terminal/input_ring.h"

namespace vlt {

bool WindowDialogs::HandleEvent(const ui::Event& event) {
  if (event.kind != ui::Event::kAnswered && event.kind != ui::Event::kChosen) return false;
  // A choice with a frame as its source comes from a menu bar. No Await expects it, so it goes to
  // onChosen.
  if (view_.HasFrame(event.source)) {
    if (onChosen) onChosen(event.code);
  } else {
    // If a second answer arrives for the same id, the first one stays.
    answers_.try_emplace(event.source, event);
  }
  return true;
}

const ui::Event* WindowDialogs::Await(ui::Id asked, int milliseconds) {
  const bool before = std::exchange(isWaiting, true);  // a method for an event may ask too
  ++opened;
  const auto done = [&] {
    terminal_.Flush();  // output of event handlers
    // A pending signal or the end of input also stops the wait, as does the timeout; the caller
    // then gets nullptr.
    return answers_.contains(asked) || SignalPending() || terminal_.ring().ended;
  };
  wait_.Until(done, milliseconds, Awaited::kUsers);
  // After an inner question this stays true, because the outer one is still waiting.
  isWaiting = before;
  // Without an answer the box may still be open, so it is closed here in every case.
  system_.Close(asked);
  const auto answer = answers_.find(asked);
  return answer == answers_.end() ? nullptr : &answer->second;
}

Dialogs::Answer WindowDialogs::Ask(const ui::Question& question, int milliseconds) {
  terminal_.Flush();  // pending output may open a window
  if (!view_.IsVisible()) return Dialogs::Ask(question, milliseconds);
  // A negative value suppresses boxes: the question is answered at once as if by Escape.
  if (boxesOnTop_ < 0) return {question.atEscape};
  ui::Question asked = question;
  if (boxesOnTop_ > 0) asked.onTop = true;
  const ui::Id id = system_.Ask(asked, view_.currentFrame().id());
  const ui::Event* event = Await(id, milliseconds);
  // Without an answer, the result is the button for Escape, and its second value is false if a
  // signal is pending.
  const Answer answer = event ? Answer{event->code} : Answer{question.atEscape, !SignalPending()};
  answers_.erase(id);
  return answer;
}

std::string WindowDialogs::Chosen(const ui::AnyQuestion& question) {
  terminal_.Flush();
  if (!view_.IsVisible()) return {};
  const ui::Id id = system_.Ask(question, view_.currentFrame().id());
  const ui::Event* event = Await(id, -1);
  // Only the code 1 delivers the text; other codes and a missing answer give an empty string.
  std::string chosen = event && event->code == 1 ? event->text : std::string();
  answers_.erase(id);
  return chosen;
}

std::string WindowDialogs::AskFile(const ui::FileQuestion& question) {
  ui::FileQuestion asked = question;
  for (;;) {
    std::string chosen = Chosen(asked);
    // MayTake gets the original question, not the copy whose name changes with each attempt.
    if (chosen.empty() || MayTake(question, chosen)) return chosen;
    if (SignalPending()) return {};
    // The choice may hold several names separated by line feeds. Only the first is proposed again;
    // a single name is taken whole.
    asked.name = chosen.substr(0, chosen.find('\n'));
  }
}

int WindowDialogs::Choose(const ui::Menu& menu, const Point* cell) {
  WindowPane& pane = view_.current();
  const Rectangle& window = pane.place();
  // The mouse position counts from the screen, so the window's origin is subtracted: column 15 in
  // a window at column 10 gives 5, or 40 points with cells 8 points wide.
  const Point at =
      cell ? *cell
           : Point{terminal_.mouse().column - window.column, terminal_.mouse().line - window.line};
  const Size size = pane.lettering().cell;
  const ui::Id id = system_.Open(menu, pane.pane(), {at.x * size.width, at.y * size.height});
  const ui::Event* event = Await(id, -1);
  const int code = event ? event->code : 0;
  answers_.erase(id);
  return code;
}

// A window that stands alone has its own menu bar. All others share that of the main window.
void WindowDialogs::SetMenuBar(const ui::Menu& menu, const TextWindow* owner) {
  (owner && owner->standsAlone ? view_.FrameOf(*owner) : view_.frame()).SetMenuBar(menu);
}

// Works like the key that opens the menu bar.
void WindowDialogs::OpenMenuBar() {
  view_.currentFrame().OpenMenuBar();
}

}  // namespace vlt
