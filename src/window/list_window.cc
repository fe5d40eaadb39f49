/*
 * Shows text lines in a list control and serves as the source of its rows. The lines stay with the
 * caller: line_ fetches them by index, and ShowLines announces a new state. HandleEvent passes
 * events of the list on to the selection and the callbacks, and events of the frame to resizing,
 * closing and the menu.
 */
#include "window/list_window.h"

#include <algorithm>

namespace vlt {

using State = ui::ViewState;

ListWindow::ListWindow(ui::System& system, const ui::FrameLook& look, ui::Frame* owner)
    : frame_(system.NewFrame(look, owner)),
      rows_(system.NewMaker(*frame_)->NewRows({0, 0, look.place.width, look.place.height})) {
  rows_->SetFont(system.desktop().fixedFont);
  // The control gets a pointer to this object, so the object must stay at its address.
  rows_->SetRows(this);
  rows_->Change({.shown = State::kOn, .focused = State::kOn});
}

std::string ListWindow::Text(int row, int) const {
  constexpr size_t kMostInSight = 1000;  // a watched string may have millions of characters
  // A negative row becomes a huge number and fails the same test. While count_ is 0, line_ may be
  // empty and isn't called.
  const size_t at = static_cast<size_t>(row);
  return at < count_ ? line_(at).substr(0, kMostInSight) : std::string();
}

ListWindow::Place ListWindow::place() const {
  const int first = rows_->FirstVisible();
  // With 100 lines and 10 visible, this is true from row 90 on. It is also true for a list that
  // fits into the window.
  return {first, selected, first + rows_->VisibleCount() >= Count()};
}

void ListWindow::GoTo(const Place& place) {
  if (place.selected >= 0 && place.selected < Count()) Select(place.selected);
  // Select scrolls too, so the saved position must be restored after it.
  if (!place.isAtEnd) rows_->ScrollTo(place.first);
}

void ListWindow::ShowLines(std::function<const std::string&(size_t)> line, size_t count) {
  // This must be read before count_ changes: at row 90 of 100 with 10 visible the end is in sight,
  // but with 105 lines it would seem not to be.
  const bool isAtEnd = place().isAtEnd;
  line_ = std::move(line);
  count_ = count;
  // An empty list gives -1, which means no selection.
  selected = std::min(selected, Count() - 1);
  rows_->Changed();
  if (isAtEnd) rows_->ScrollTo(std::max(Count() - rows_->VisibleCount(), 0));
}

void ListWindow::Select(int row) {
  selected = row;
  rows_->SetCurrent(row);
  rows_->Changed();
}

// Writes one digit for each action, followed by those of its submenu: a checked action with one
// unchecked item, then an unchecked action, give "100".
static std::string ChecksIn(const std::vector<MenuAction>& menu) {
  std::string checks;
  for (const MenuAction& action : menu) {
    checks += action.checked ? '1' : '0';
    checks += ChecksIn(action.items);
  }
  return checks;
}

// Replaces the menu bar only if check marks have changed, because the user may have a menu open.
void ListWindow::SetMenu(std::vector<MenuAction> menu) {
  // The actions are replaced even if the bar stays, so that a choice runs the new functions.
  menu_ = std::move(menu);
  std::string checks = ChecksIn(menu_);
  if (std::exchange(shownChecks_, checks) == checks) return;
  int number = 0;
  frame_->SetMenuBar(MenuOf(menu_, number));
}

void ListWindow::MoveBy(const ui::Event& key) {
  // A page is one row less than what is visible, so one row stays in sight.
  const int page = std::max(rows_->VisibleCount() - 1, 1), last = Count() - 1;
  const int to = key.code == ui::kKeyUp         ? selected - 1
                 : key.code == ui::kKeyDown     ? selected + 1
                 : key.code == ui::kKeyPageUp   ? selected - page
                 : key.code == ui::kKeyPageDown ? selected + page
                 : key.code == ui::kKeyHome     ? 0
                 : key.code == ui::kKeyEnd      ? last
                                                : selected;
  // Without a selection, Down leads from -1 to row 0. The test of `last` keeps the bounds of the
  // clamp valid when the list is empty.
  if (to != selected && last >= 0) Select(std::clamp(to, 0, last));
}

bool ListWindow::HandleEvent(const ui::Event& event) {
  if (event.source == rows_->id()) {
    if (event.kind == ui::Event::kPicked) {
      // The row is selected first, so onPicked finds it in `selected`.
      Select(event.code);
      if (event.twice && onPicked) onPicked();
    }
    // onKey goes first, and if it returns true, the key neither picks nor moves.
    if (event.kind != ui::Event::kKey || (onKey && onKey(event))) return true;
    if (event.code == ui::kKeyEnter && onPicked) onPicked();
    MoveBy(event);
    return true;
  }
  if (event.source != frame_->id()) return false;
  switch (event.kind) {
    case ui::Event::kResized:
      rows_->Place({0, 0, event.x, event.y});
      break;
    case ui::Event::kCloseWished:
      if (onClose) onClose();
      break;
    case ui::Event::kChosen: {
      int number = event.code;
      const MenuAction* action = FindAction(menu_, number);
      // The action may replace the menu, so its function is copied.
      const std::function<void()> run = action ? action->run : nullptr;
      if (run) run();
      break;
    }
    default:
      break;
  }
  return true;
}

}  // namespace vlt
