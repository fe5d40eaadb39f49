/*
 * Decides whether the terminal uses a mouse event itself or leaves it to the program. HandleEvent
 * tries help, the ground, the message bar, inner frames, title bars and marks in this order, and
 * the first that takes the event ends the search. Drags span several events, so their start is
 * kept in held_ and grip_ for inner frames, in moved_ for title bars and in markedFrom_ for marks.
 * New positions go to the screen, new sizes to the frame, and the commands are told about the
 * latter.
 */
#include "window/window_mouse.h"

#include "terminal/input_ring.h"

namespace vlt {

static constexpr int kHelpWished = -1200, kGroundClickedTwice = -1409, kGroundClickedRight = -1419;

bool WindowMouse::HandleEvent(const ui::Event& event) {
  InputRing& ring = terminal_.ring();
  // If a window vanishes while the button is held, its release is never reported.
  if (event.kind == ui::Event::kMove && !(event.code & ui::kLeftButton))
    moved_.reset(), markedFrom_.reset();
  Point cell;
  const bool isOnCells = view_.CellAt(event.source, {event.x, event.y}, cell);
  if (event.kind == ui::Event::kHelpWished) {
    // Away from the cells, the ring keeps the last position, but the help event is still sent.
    if (isOnCells) ring.mouse.column = cell.x, ring.mouse.line = cell.y;
    ring.PutControlEvent(kHelpWished);
    return true;
  }
  if (view_.IsGround(event.source)) {
    if (event.kind == ui::Event::kPress && event.code != ui::kMiddleButton)
      ring.PutControlEvent(kGroundClickedTwice);
    if (event.kind == ui::Event::kRelease && event.code == ui::kRightButton)
      ring.PutControlEvent(kGroundClickedRight);
    return true;
  }
  const int section = view_.BarSectionAt(event.source, event.x);
  if (section >= 0) {
    constexpr int kLeft = -1400, kRight = -1410;
    // Sections count downwards from the base: a left click on section 2 sends -1402, a right click
    // -1412. Other events on the bar are swallowed.
    if (event.kind == ui::Event::kRelease && event.code != ui::kMiddleButton)
      ring.PutControlEvent((event.code == ui::kLeftButton ? kLeft : kRight) - section);
    return true;
  }
  // Inner frames calculate with points of their own view, so they are tried even if the pointer is
  // on no cell. The other two need a valid cell.
  return TakeInnerFrame(event) ||
         (isOnCells && (TakeTitleBar(event, cell) || TakeMark(event, cell)));
}

void WindowMouse::Drag(InnerFrame& frame, const TextWindow& window, Point to) {
  const Size size = frame.visible();
  // The pointer's position is relative to the pane as displayed, so the move starts from the
  // displayed place. Several moves before the next display therefore don't add up. With the pane
  // at column 10, the grip at 3 and the pointer at 5, the window goes to column 12.
  const Rectangle& shown = view_.PaneOf(window).place();
  const bool isCorner = held_ == InnerFrame::kCorner;
  if (held_ == InnerFrame::kTitle)
    terminal_.screen().Move(window.number, shown.column + to.x - grip_.x,
                            shown.line + to.y - grip_.y);
  // The cell under the pointer becomes the last one: at column 39 the width is 40. An edge changes
  // one dimension, the corner both.
  if (isCorner || held_ == InnerFrame::kRightEdge || held_ == InnerFrame::kLowerEdge)
    frame.Resize({held_ == InnerFrame::kLowerEdge ? size.width : to.x + 1,
                  held_ == InnerFrame::kRightEdge ? size.height : to.y + 1});
}

// Minimise and maximise buttons also restore the window.
void WindowMouse::Use(InnerFrame& frame, InnerFrame::Part part, TextWindow& window) {
  const bool isNormal = frame.state() == ui::kNormal;
  if (part == InnerFrame::kClose) commands_.HandleEvent({.kind = ui::Event::kCloseWished});
  if (part == InnerFrame::kMinimise) frame.SetState(isNormal ? ui::kMinimised : ui::kNormal);
  if (part == InnerFrame::kMaximise && isNormal) {
    // Must be saved before Resize and Move change these values. The visible size is kept, as it
    // can be smaller than the window's full size, which is what maximising shows.
    frame.restored = {window.place.column, window.place.line, frame.visible().width,
                      frame.visible().height};
    frame.Resize({window.place.width, window.place.height});
    frame.SetState(ui::kMaximised);
    // A maximised window goes to the corner of the window that contains it.
    const Rectangle around = window.inside ? window.inside->place : Rectangle();
    terminal_.screen().Move(window.number, around.column, around.line);
  } else if (part == InnerFrame::kMaximise) {
    // Only maximising fills `restored`, so a minimised window returns to normal without being
    // moved or resized.
    if (frame.state() == ui::kMaximised) {
      frame.Resize({frame.restored.width, frame.restored.height});
      terminal_.screen().Move(window.number, frame.restored.column, frame.restored.line);
    }
    frame.SetState(ui::kNormal);
  }
  // Also reached when an edge or the corner is released. No branch above applies then, and only
  // the final size is told.
  commands_.TellSize(window, frame.state());
}

bool WindowMouse::TakeInnerFrame(const ui::Event& event) {
  InnerFrame* frame = view_.InnerFrameOf(event.source);
  TextWindow* window = frame ? view_.WindowOf(terminal_.screen(), event.source) : nullptr;
  if (!window) return false;
  // If the current window belongs to another group, this window can only be moved.
  const bool isUsable = window->group == terminal_.screen().window().group;
  const InnerFrame::Part at = frame->PartAt({event.x, event.y});
  // Relies on the order of Part: whatever comes after kTitle, such as buttons and edges, counts as
  // the title.
  const InnerFrame::Part part = isUsable ? at : std::min(at, InnerFrame::kTitle);
  const bool isLeft = event.code == ui::kLeftButton;
  const Size cell = view_.PaneOf(*window).lettering().cell;
  switch (event.kind) {
    case ui::Event::kPress:
      if (!isLeft) break;
      held_ = part;
      // Drag subtracts this cell, so that the window keeps its position under the pointer.
      grip_ = {event.x / cell.width, event.y / cell.height};
      if (part == InnerFrame::kTitle && event.twice && frame->Has(InnerFrame::kMaximise))
        Use(*frame, InnerFrame::kMaximise, *window);
      break;
    case ui::Event::kMove:
      if (!isLeft) {
        frame->pane().SetPointer(part == InnerFrame::kCorner      ? ui::Pointer::kSizeFalling
                                 : part == InnerFrame::kRightEdge ? ui::Pointer::kSizeAcross
                                 : part == InnerFrame::kLowerEdge ? ui::Pointer::kSizeDown
                                                                  : ui::Pointer::kArrow);
      } else {
        Drag(*frame, *window, {event.x / cell.width, event.y / cell.height});
        commands_.TellSize(*window, frame->state());
      }
      break;
    case ui::Event::kRelease:
      // A button works only if it was pressed and released on the same part. The exchange ends the
      // drag in either case.
      if (isLeft && std::exchange(held_, InnerFrame::kNothing) == part) Use(*frame, part, *window);
      break;
    default:
      return false;
  }
  return true;
}

// Positions refer to the displayed windows: a moved window is displayed only after the last pending event.
bool WindowMouse::TakeTitleBar(const ui::Event& event, Point cell) {
  if (event.kind == ui::Event::kPress && event.code == ui::kLeftButton) {
    const TextWindow* window = view_.WindowOf(terminal_.screen(), event.source);
    const bool hasBar = window && window->HasFrame() && !window->standsAlone;
    // Only the top line of the window is its title bar; a press elsewhere may still start a mark.
    if (!hasBar || cell.y != window->place.line) return false;
    // For a window at column 10 pressed at 14, the grip is 4. Moving to column 20 then puts the
    // window at 16.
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
  // Once a mark is begun, its events stay here even if Shift is let go before the button.
  if (isRead && !(event.modifiers & ui::kShift) && !markedFrom_) return false;
  if (isPress && event.code == ui::kMiddleButton) {
    const std::string marked = view_.mark.Text(terminal_.screen());
    if (!marked.empty()) commands_.Paste(marked);
    return true;
  }
  if (event.code == ui::kRightButton && event.kind != ui::Event::kMove) {
    // The event doesn't reach the program's input, so the position is stored here. The press is
    // swallowed too, and the menu opens on release.
    terminal_.ring().mouse.column = cell.x;
    terminal_.ring().mouse.line = cell.y;
    if (event.kind == ui::Event::kRelease) commands_.OpenMenu(std::nullopt);
    return true;
  }
  if (isPress && event.code == ui::kLeftButton) {
    markedFrom_ = cell;
    // A double click marks the word, a single one removes the old mark.
    view_.mark.Set(event.twice ? view_.WordAt(terminal_.screen(), event.source, cell) : Box());
    return false;  // menus open at the last clicked cell
  }
  if (!markedFrom_) return false;
  if (event.kind == ui::Event::kRelease) markedFrom_.reset();
  if (event.kind != ui::Event::kMove) return false;
  const Point from = *markedFrom_;
  // Both end cells belong to the mark, whatever the direction: from (10, 5) to (4, 7) it starts at
  // (4, 5) and is 7 wide and 3 high.
  view_.mark.Set(Box{from.x, from.y, 1, 1}.Around({cell.x, cell.y, 1, 1}));
  return true;
}

}  // namespace vlt
