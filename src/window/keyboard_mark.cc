/*
 * Moves a caret over the cells of the current window and spans a rectangular selection from it.
 * view_.markCaret is both the caret and the switch of the mode: Begin sets it, End clears it, and
 * without it HandleEvent refuses all events. from_ is the fixed cell of the selection, and Extend
 * spans the box from there to the caret, so the caret must be moved first.
 */
#include "window/keyboard_mark.h"

#include "terminal/screen.h"

namespace vlt {

void KeyboardMark::Begin() {
  const Rectangle& place = terminal_.screen().window().place;
  view_.mark.Set({});
  view_.markCaret = {place.column, place.line};
  from_.reset();
}

void KeyboardMark::End(bool copies) {
  // The text must be read before the mark is cleared. An empty mark leaves the clipboard as it is.
  if (copies && !view_.mark.IsEmpty()) system_.SetClipboard(view_.mark.Text(terminal_.screen()));
  view_.mark.Set({});
  view_.markCaret.reset();
  from_.reset();
}

void KeyboardMark::Extend(Point from) {
  from_ = from;
  const Point to = *view_.markCaret;
  view_.mark.Set(Box{from.x, from.y, 1, 1}.Around({to.x, to.y, 1, 1}));
}

void KeyboardMark::Move(int key, const Rectangle& inside) {
  Point& at = *view_.markCaret;
  const int lastColumn = inside.right() - 1, lastLine = inside.bottom() - 1;
  switch (key) {
    case ui::kKeyHome:
      // The column is tested before it changes, so a second Home goes on to the first line. End
      // works likewise.
      if (at.x == inside.column) at.y = inside.line;
      at.x = inside.column;
      break;
    case ui::kKeyEnd:
      if (at.x == lastColumn) at.y = lastLine;
      at.x = lastColumn;
      break;
    case ui::kKeyLeft:
      at.x = std::max(at.x - 1, inside.column);
      break;
    case ui::kKeyRight:
      at.x = std::min(at.x + 1, lastColumn);
      break;
    case ui::kKeyUp:
      at.y = std::max(at.y - 1, inside.line);
      break;
    case ui::kKeyDown:
      at.y = std::min(at.y + 1, lastLine);
      break;
  }
}

bool KeyboardMark::HandleEvent(const ui::Event& event) {
  if (!view_.markCaret) return false;
  Point cell;
  switch (event.kind) {
    case ui::Event::kKey: {
      if (event.code == ui::kKeyEnter || event.code == ui::kKeyEscape) {
        End(event.code == ui::kKeyEnter);
        return true;
      }
      const Point before = *view_.markCaret;
      Move(event.code, terminal_.screen().window().place);
      // The first Shift movement starts the selection at the cell where the caret was before it.
      // Later ones keep that cell.
      if (event.modifiers & ui::kShift) Extend(from_.value_or(before));
      return true;
    }
    case ui::Event::kPress:
      if (event.code == ui::kLeftButton && view_.CellAt(event.source, {event.x, event.y}, cell)) {
        view_.markCaret = cell;
        Extend(cell);
      }
      return true;
    case ui::Event::kMove:
      if (event.code == ui::kLeftButton && from_ &&
          view_.CellAt(event.source, {event.x, event.y}, cell)) {
        view_.markCaret = cell;
        Extend(*from_);
      }
      return true;
    case ui::Event::kRelease:
      if (event.code == ui::kRightButton) End(false);
      return true;
    case ui::Event::kText:
    case ui::Event::kWheel:
      return true;
    default:
      return false;
  }
}

}  // namespace vlt
