// The current cell: how keys, clicks and programs move it, and the events for the cell that was left.
#include "controls/kinds/grid/editor.h"

namespace vlt::gui {

// Column 0 marks an exit, because real cells are counted from 1. Each kind of event stores
// owner_.actions as its stamp, and ReportLeftCell and ReportExit drop an event whose stamp still
// equals that counter, so one action doesn't report the same departure twice.
void Grid::Report(int column, int row, std::string text, char code) {
  events_.push_back({column, row, std::move(text), code});
  (column ? cellReportedIn_ : exitReportedIn_) = owner_.actions;
  owner_.Queue(number);
}

void Grid::ReportLeftCell(CellPosition cell, char code) {
  if (cellReportedIn_ != owner_.actions) ReportCell(cell, code);
}

void Grid::ReportExit(CellPosition cell, char code) {
  if (exitReportedIn_ == owner_.actions) return;
  // The row is 0 if only leaving the whole grid is signalled. Otherwise it counts from 1, so row
  // index 4 is reported as 5.
  Report(0, signalsExit == kExitOfGrid ? 0 : cell.row + 1, Read(cell), code);
}

GridEvent Grid::NextEvent(bool takes) {
  // An empty queue still gives an answer: the current cell, counted from 1, with code 0. If
  // `takes` is false, the event stays in front and the next call returns it again.
  if (events_.empty())
    return {current_.column + 1, current_.row + 1, sheet_.IsBody(current_) ? Read(current_) : "",
            0};
  GridEvent event = events_.front();
  if (takes) events_.pop_front();
  return event;
}

// --- Moves ---

void Grid::MoveTo(CellPosition to, By by, int modifiers) {
  if (!sheet_.IsBody(to)) return;
  const bool adds = modifiers & ui::kControl;
  // A drag extends the selection without any modifier. Shift extends it for keys and clicks, but
  // not for the right button, nor for a mouse click with Control held as well.
  const bool extends = by == By::kDrag || (modifiers & ui::kShift && by != By::kRightButton &&
                                           !(adds && by == By::kMouse));
  if (extends) {
    if (selection_.IsEmpty()) selection_.Begin(current_);
    selection_.ExtendSeen(sheet_, to);
  } else if (by != By::kRightButton || !selection_.Holds(to)) {
    if (!adds || by == By::kRightButton) selection_.Clear();
    selection_.Begin(to);
  }
  lastSelected_.reset();
  target_ = to;
  LayOut();
  // Doesn't scroll after a click, so that a second click hits the same cell, and a button is released where
  // it was pressed.
  if (by == By::kKeys || by == By::kDrag) view_.Show(to);
  const CellPosition before = current_;
  // The current cell follows the selection's anchor, while target_ keeps the cell that was
  // reached. That is why MoveByKey starts from target_: repeated Shift+Down would otherwise start
  // from the anchor each time. FirstOf turns a cell of a joined block into the block's first cell.
  current_ = sheet_.FirstOf(selection_.Anchor().value_or(to));
  MarkStale();
  if (current_ != before) CurrentChanged(before);
}

void Grid::CurrentChanged(CellPosition before) {
  if (reportsAll && sheet_.IsBody(before)) {
    if (isRetried_ || signalsExit == kExitOfCell) ReportLeftCell(before, 0);
    if (signalsExit == kExitOfRow && before.row != current_.row) ReportExit(before, 0);
  }
  isRetried_ = false;
  // Cleared after the reports above, which still need the stamps to detect duplicates. From here
  // on, the newly entered cell can be reported within the same action.
  cellReportedIn_ = exitReportedIn_ = -1;
  if (reportsAll && focusValue) owner_.Queue(focusValue);
  if (drawn_) drawn_->CurrentChanged();
}

bool Grid::GoTo(const GridCells& cell) {
  if (cell.column < 1 || cell.row < 1 || cell.column > sheet_.columnCount() ||
      cell.row > sheet_.rowCount())
    return false;
  // Callers count cells from 1, so {1, 1} becomes {0, 0}. The check above has already refused
  // headings and cells beyond the last column or row.
  const CellPosition to{cell.column - 1, cell.row - 1};
  if (IsEntered()) {  // the user may not have seen the change yet
    if (FindEdited() && edited_.at() == to) return true;
    EndEdit(true, 0);
    CloseChoices(false, 0);
    // The next TakeTab then acts as if the editor or list were still open, and returns true even
    // if Stop finds no further cell.
    hasLostCell_ = true;
  }
  MoveTo(to, By::kKeys);
  return true;
}

bool Grid::MoveByKey(const ui::Event& event) {
  const bool control = event.modifiers & ui::kControl;
  // Bit 1 skips locked cells for Left and Right, bit 2 for Up and Down. Home, End, Tab and Enter
  // skip them as soon as either bit is set.
  const bool across = settings.skipLocked & 1, down = settings.skipLocked & 2;
  const CellPosition from = target_;
  CellPosition to = from;
  switch (event.code) {
    case ui::kKeyLeft:
      to = Beside(sheet_, from, -1, 0, across);
      break;
    case ui::kKeyRight:
      to = Beside(sheet_, from, 1, 0, across);
      break;
    case ui::kKeyUp:
      to = Beside(sheet_, from, 0, -1, down);
      break;
    case ui::kKeyDown:
      to = Beside(sheet_, from, 0, 1, down);
      break;
    case ui::kKeyPageUp:
    case ui::kKeyPageDown:
      LayOut();
      to.row = view_.PageFrom(from.row, event.code == ui::kKeyPageUp);
      break;
    case ui::kKeyHome:
    case ui::kKeyEnd: {
      const bool last = event.code == ui::kKeyEnd;
      if (control) {
        to.row = last ? sheet_.rowCount() - 1 : 0;
      } else {
        to = EndOfRow(sheet_, from, last, settings.skipLocked != 0);
      }
      break;
    }
    default:
      return false;
  }
  if (to != from) MoveTo(to, By::kKeys, event.modifiers);
  return true;
}

// Handles Tab and Enter. Returns false if they leave the grid.
bool Grid::Stop(int pressed, bool back) {
  const int mode = pressed == ui::kKeyTab ? settings.tabMode : settings.enterMode;
  // A mode outside the enumeration, such as 7 or -1, is treated as kNoStops.
  const bool isKnown = mode > kNoStops && mode <= kRowStarts;
  const StopMode stops = isKnown ? static_cast<StopMode>(mode) : kNoStops;
  const auto next = NextStop(sheet_, current_, stops, back, settings.skipLocked != 0);
  if (next && *next != current_) MoveTo(*next, By::kKeys);
  return next.has_value();
}

// If an editor or a list is open, Tab moves within the grid or stays. Only the next Tab leaves it.
bool Grid::TakeTab(bool back) {
  if (!sheet_.IsBody(current_)) return false;
  // Must be read before EndEdit and CloseChoices run. The exchange stands first, so that the mark
  // is used up even if an editor is open.
  const bool wasOpen = std::exchange(hasLostCell_, false) || editor_ || choices_;
  EndEdit(true, '\t');
  CloseChoices(true, '\t');
  // If the focus is lost during this same action, FocusLost recognises the stamp and passes the
  // tab character to Leave.
  tabIn_ = owner_.actions;
  return Stop(ui::kKeyTab, back) || wasOpen;
}

// --- Gaining and losing the focus ---

void Grid::FocusGained(bool) {
  MarkStale();
}

void Grid::FocusLost() {
  // The editor and the list are closed before Leave, because ReportExit reads the cell's value at
  // that moment.
  EndEdit(true, 0);
  CloseChoices(false, 0);
  hasLostCell_ = false;
  Leave(tabIn_ == owner_.actions ? '\t' : '\0');
  MarkStale();
}

void Grid::LeaveByKey(const ui::Event& pressed) {
  const char code = CodeOfKey(pressed);
  EndEdit(true, code);
  CloseChoices(true, code);
  Leave(code);
}

void Grid::Leave(char code) {
  const bool wasRetried = std::exchange(isRetried_, false);
  if (!sheet_.IsBody(current_)) return;
  if (wasRetried || signalsExit == kExitOfCell) ReportLeftCell(current_, code);
  if (signalsExit > kExitOfCell) ReportExit(current_, code);
}

bool Grid::HandleEvent(const ui::Event& event) {
  if (IsEntered() && !FindEdited()) LoseEdited();
  LayOut();
  if (editor_ && editor_->Owns(event.source)) return TakeInEditor(event);
  const bool isTyped = event.kind == ui::Event::kKey || event.kind == ui::Event::kText;
  // An open list takes keys and typed text whatever their source, but other events only if they
  // come from its own view. The editor's events have been handed over before this.
  if (choices_ && (isTyped || choices_->view->id() == event.source)) return TakeInChoices(event);
  if (event.kind == ui::Event::kScrolled) {
    ScrollTo(event);
    return true;
  }
  switch (event.kind) {
    case ui::Event::kPress:
      Press(event);
      return true;
    case ui::Event::kMove:
      Move(event);
      return true;
    case ui::Event::kRelease:
      Release(event);
      return true;
    case ui::Event::kWheel:
    case ui::Event::kWheelAcross:
      Wheel(event);
      return true;
    case ui::Event::kRescaled:
      Place();
      return true;
    case ui::Event::kEdited:  // typed text that reached the editor before it was closed
      TakeBehindLost(event);
      return true;
    case ui::Event::kText:
    case ui::Event::kKey:
      return TakeInCell(event);
    default:
      MarkStale();  // after moving to another screen, the picture is lost
      return true;
  }
}

}  // namespace vlt::gui
