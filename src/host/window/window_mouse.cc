/*
 * Offers a mouse event to the message bar, then to the title bars, then to marking, and returns
 * false when none of them takes it. A drag spans several events, so moved_ holds the window being
 * moved and markedFrom_ the cell where a mark began, both until the release.
 */
#include "host/window/window_mouse.h"

#include "host/terminal/input_ring.h"

namespace vlt {

bool WindowMouse::Take(const ui::Event& event) {
  const int section = view_.BarSectionAt(event.source, event.x);
  if (section >= 0) {
    constexpr int kLeft = -1400, kRight = -1410;
    // Sections count down from the base: a left click on section 3 gives -1403, a right one -1413.
    if (event.kind == ui::Event::kRelease && event.code != ui::kMiddleButton)
      terminal_.ring().PutControlEvent((event.code == ui::kLeftButton ? kLeft : kRight) - section);
    return true;
  }
  Point cell;
  return view_.CellAt(event.source, {event.x, event.y}, cell) &&
         (TakeTitleBar(event, cell) || TakeMark(event, cell));
}

// Places are those that were shown when the events came about: a window that has moved is shown behind
// the last of them.
bool WindowMouse::TakeTitleBar(const ui::Event& event, Point cell) {
  if (event.kind == ui::Event::kPress && event.code == ui::kLeftButton) {
    const TextWindow* window = view_.WindowOf(terminal_.screen(), event.source);
    const bool hasBar = window && window->HasFrame() && !window->standsAlone;
    if (!hasBar || cell.y != window->place.line) return false;
    // The grip keeps the window under the mouse: held at column 14 with its place at 10, it is 4,
    // and a move to 20 puts the window at 16.
    moved_ = {window->number, cell.x - window->place.column};
    return true;
  }
  if (!moved_) return false;
  if (event.kind == ui::Event::kMove)
    terminal_.screen().Move(moved_->number, cell.x - moved_->grip, cell.y);
  if (event.kind == ui::Event::kRelease) moved_.reset();
  return true;
}

bool WindowMouse::TakeMark(const ui::Event& event, Point cell) {
  const bool isPress = event.kind == ui::Event::kPress;
  const bool isRead =
      terminal_.keys().MouseWanted() || terminal_.screen().window().keys.MouseWanted();
  // Shift takes the mouse from a program that reads it; once a mark has begun, it goes on without
  // Shift.
  if (isRead && !(event.modifiers & ui::kShift) && !markedFrom_) return false;
  if (isPress && event.code == ui::kMiddleButton) {
    const std::string marked = view_.mark.Text(terminal_.screen());
    if (!marked.empty()) commands_.Paste(marked);
    return true;
  }
  if (event.code == ui::kRightButton && event.kind != ui::Event::kMove) {
    terminal_.ring().mouse.column = cell.x;
    terminal_.ring().mouse.line = cell.y;
    if (event.kind == ui::Event::kRelease) commands_.OpenMenu(std::nullopt);
    return true;
  }
  if (isPress && event.code == ui::kLeftButton) {
    markedFrom_ = cell;
    view_.mark.Set(event.twice ? view_.WordAt(terminal_.screen(), event.source, cell) : Box());
    return false;  // menus open where somebody has clicked last
  }
  if (!markedFrom_) return false;
  if (event.kind == ui::Event::kRelease) markedFrom_.reset();
  if (event.kind != ui::Event::kMove) return false;
  const Point from = *markedFrom_;
  view_.mark.Set(Box{from.x, from.y, 1, 1}.Around({cell.x, cell.y, 1, 1}));
  return true;
}

}  // namespace vlt
