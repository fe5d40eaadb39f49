#include "host/window/window_mouse.h"

#include "host/terminal/input_ring.h"

namespace vlt {

bool WindowMouse::Take(const ui::Event& event) {
  const int section = view_.bar().SectionAt(event.source, event.x);
  if (section < 0) return TakeTitleBar(event);
  constexpr int kLeft = -1400, kRight = -1410;
  if (event.kind == ui::Event::kRelease && event.code != ui::kMiddleButton)
    terminal_.ring().PutControlEvent((event.code == ui::kLeftButton ? kLeft : kRight) - section);
  return true;
}

// Places are those that were shown when the events came about: a window that has moved is shown behind
// the last of them.
bool WindowMouse::TakeTitleBar(const ui::Event& event) {
  int column, line;
  if (!view_.CellAt(event.source, {event.x, event.y}, column, line)) return false;
  if (event.kind == ui::Event::kPress && event.code == ui::kLeftButton) {
    const TextWindow* window = view_.WindowOf(terminal_.screen(), event.source);
    if (!window || !window->HasFrame() || line != window->place.line) return false;
    moved_ = {window->number, column - window->place.column};
    return true;
  }
  if (!moved_) return false;
  if (event.kind == ui::Event::kMove)
    terminal_.screen().Move(moved_->number, column - moved_->grip, line);
  if (event.kind == ui::Event::kRelease) moved_.reset();
  return true;
}

}  // namespace vlt
