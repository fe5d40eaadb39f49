// Mouse actions in a grid: selecting, opening lists, toggling check boxes, sorting by headings, and resizing
// or moving columns and rows.
#include <algorithm>

#include "controls/kinds/grid/editor.h"
#include "terminal/forms.h"

namespace vlt::gui {

constexpr int kGrip = 3;        // maximum distance at which an edge can be dragged
constexpr int kDragBegins = 5;  // minimum movement that begins dragging
constexpr int kRowsToFit = 20;  // rows measured after a double click on an edge

// Index 0 becomes 1 and headings stay -1. No index gives 0, which NamedAt uses for places after
// the last column or row.
static int Named(int index) {  // converts an index to the number in programs
  return index < 0 ? -1 : index + 1;
}

// --- Parts of cells ---

bool Grid::HasButton(CellPosition at) const {
  const CellType& type = sheet_.TypeOf(at);
  const bool isKind = type.kind == CellType::kChoices || type.kind == CellType::kLookup;
  return isKind && (at == current_ || !type.Has(CellType::kHidesButton));
}

// A lookup with a picture gets a button 6 wider than the picture: a width of 32 at scale 2 gives
// 22. Other buttons are as wide as a scroll bar. The cell's width is the limit, so that the button
// doesn't cover the neighbour.
Box Grid::ButtonOf(CellPosition at) const {
  const Box box = view_.WholeBox(at);
  int width = view_.scrollBar;
  if (const auto* face = sheet_.Get(&CellStyle::picture, at);
      face && sheet_.TypeOf(at).kind == CellType::kLookup)
    width = static_cast<int>((*face)->picture.width / (*face)->picture.scale) + 6;
  width = std::min(width, box.width);
  return {box.right() - width, box.y, width, box.height - 1};
}

// The check box is centred if it has no text and the column is centred.
Box Grid::BoxOf(CellPosition at) const {
  const Box cell = view_.WholeBox(at);
  // The box grows with the cell up to a limit: for a cell 20 high and a cell_.height of 16, 14 is
  // cut to 13. Cells up to 6 high get a side of 0.
  const int side = std::clamp(cell.height - 6, 0, std::max(12, cell_.height - 3));
  const std::string* text = sheet_.Get(&CellStyle::text, at);
  const bool isCentred =
      sheet_.Get(&CellStyle::align, at, uint8_t{0}) & kCentre && (!text || text->empty());
  return {isCentred ? cell.x + (cell.width - side) / 2 : cell.x + 3,
          cell.y + (cell.height - 1 - side) / 2, side, side};
}

// --- Mouse buttons ---

void Grid::Press(const ui::Event& event) {
  const Point place{event.x, event.y};
  hasLostCell_ = false;
  if (event.code != ui::kLeftButton) return;
  LayOut();
  // Move and Release act on what is noted here, so a path below that leaves something to do for
  // them must set the part before it returns.
  pressed_ = {.place = place};
  if (const std::optional<Edge> edge = EdgeAt(place)) {
    EndEdit(true, 0);
    if (event.twice && edge->isColumns && edge->index >= 0) return FitColumn(edge->index);
    pressed_.what = PressedPart::kEdge;
    pressed_.at = edge->isColumns ? CellPosition{edge->index, -1} : CellPosition{-1, edge->index};
    pressed_.isColumns = edge->isColumns;
    const int index = Named(edge->index);
    // Keeps the difference between mouse and size, so that the edge doesn't jump. A column 80 wide
    // pressed at x = 200 gives 120, and DragEdge then turns x = 230 into a width of 110.
    pressed_.from =
        edge->isColumns ? place.x - SizeOf({index, 0}).width : place.y - SizeOf({0, index}).height;
    return;
  }
  const CellPosition at = view_.At(place);
  if (!sheet_.Has(at)) return EndEdit(true, 0);
  if (at.column < 0 || at.row < 0) {
    EndEdit(true, 0);
    pressed_.what = PressedPart::kHeading;
    pressed_.at = sheet_.FirstOf(at);
    pressed_.box = view_.SeenBox(at);
    return MarkStale();
  }
  // The previous cell must be read before MoveTo changes current_. PressCell uses it to tell
  // whether a hidden button was already visible.
  const CellPosition cell = sheet_.FirstOf(at), before = current_;
  EndEdit(true, 0);
  // Ignores a double click if another record has moved under the mouse since the first click.
  if (event.twice && !(clicked_.Find(sheet_, true) && clicked_.at() == cell && cell == current_))
    return;
  // Tracks the record and not just the position, because rows can move before the button is
  // released. Release looks for it again.
  clicked_ = TrackedCell(sheet_, cell);
  pressed_.box = view_.SeenBox(cell);
  const bool isPlain = !(event.modifiers & (ui::kShift | ui::kControl)) && !event.twice;
  // A plain press in the selection leaves it unchanged so that it can be dragged. If no drag
  // follows, Release moves to the cell.
  if (canBeDragged_ && isPlain && selection_.Holds(cell)) {
    pressed_.what = PressedPart::kSelected;
    return;
  }
  MoveTo(cell, By::kMouse, event.modifiers);
  pressed_.what =
      canBeDragged_ && isPlain && !CanSelect() ? PressedPart::kSelected : PressedPart::kCells;
  PressCell(cell, place, event.twice, before == cell);
}

// Check boxes and lists act at once, while buttons and lookups only note the press for Release. A
// button that is hidden outside the current cell counts only if the cell was current before, so
// the first click merely shows it.
void Grid::PressCell(CellPosition at, Point place, bool twice, bool wasCurrent) {
  const CellType& type = sheet_.TypeOf(at);
  const bool isButton = HasButton(at) && ButtonOf(at).Holds(place) &&
                        (wasCurrent || !type.Has(CellType::kHidesButton));
  switch (type.kind) {
    case CellType::kCheck:
      if (BoxOf(at).Holds(place)) Toggle(at, twice ? 2 : 1);
      return;
    case CellType::kButton:
      pressed_.what = PressedPart::kButton;
      return MarkStale();
    case CellType::kChoices:
      if (isButton) OpenChoices();
      if (isButton) pressed_.what = PressedPart::kNothing;
      break;
    case CellType::kLookup:
      if (isButton && !sheet_.IsLocked(at)) pressed_.what = PressedPart::kButton;
      break;
    case CellType::kText:
      break;
  }
  // A double click on a list or lookup button opens no editor. Elsewhere in the cell it does, and
  // kNothing then keeps later movements from selecting cells.
  if (twice && !isButton) {
    pressed_.what = PressedPart::kNothing;
    Edit(Begin::kMarked);
  }
}

void Grid::Release(const ui::Event& event) {
  if (event.code != ui::kLeftButton) return;
  // Clears the press first, so that nothing called below finds a button still held. Cells and
  // edges need no branch, as Move has already applied them.
  const PressedPart held = std::exchange(pressed_, {});
  const bool isThere = held.box.Holds({event.x, event.y});  // even if other rows are there now
  const auto hasRecord = [&] { return clicked_.Find(sheet_, true); };
  MarkStale();
  if (held.what == PressedPart::kButton && isThere && hasRecord()) {
    const bool asks = sheet_.TypeOf(clicked_.at()).kind == CellType::kLookup;
    ReportCell(clicked_.at(), asks ? '\xFF' : '\0');
  } else if (held.what == PressedPart::kHeading && held.drop.column >= 0) {
    DropColumn(held.at.column, held.drop.column);
  } else if (held.what == PressedPart::kHeading && isThere) {
    PressHeading(held.at);
  } else if (held.what == PressedPart::kDragged) {
    drawn_->Drop({event.x, event.y});
  } else if (held.what == PressedPart::kSelected && hasRecord()) {  // only a click, not dragging
    MoveTo(clicked_.at(), By::kMouse);
  }
}

// A click on a heading sorts, and the next one reverses the order. Each click is reported to the program.
void Grid::PressHeading(CellPosition at) {
  if (at.column >= 0 && sheet_.Get(&CellStyle::sortsOnClick, at, settings.sortsOnClick != 0)) {
    const bool sortsOnClick = settings.sortsOnClick;
    // The sign reverses the order: if sortColumn is 3, a click on the heading with index 2 sorts
    // by -3, otherwise by 3.
    Sort(sortColumn == at.column + 1 ? -(at.column + 1) : at.column + 1, MovedBy::kMouse);
    settings.sortsOnClick = sortsOnClick;
  }
  Report(Named(at.column), Named(at.row), "", 1);
}

// Returns the cell at that point, with 0 for a column or row after the last one.
GridCells Grid::NamedAt(Point place) const {
  const CellPosition at = sheet_.FirstOf(view_.At(place));
  return {at.column < sheet_.columnCount() ? Named(at.column) : 0,
          at.row < sheet_.rowCount() ? Named(at.row) : 0};
}

void Grid::Dropped(Point place) {
  LayOut();
  droppedOn = NamedAt(place);
}

void Grid::OnContextMenu(const ui::Event& click) {
  const Point place{click.x, click.y};
  EndEdit(true, 0);
  LayOut();
  // Noted before MoveTo, which can scroll and so put another cell at this place. Headings are
  // noted too, but they don't become current.
  menuCell = NamedAt(place);
  const CellPosition at = view_.At(place);
  if (sheet_.IsBody(at)) MoveTo(sheet_.FirstOf(at), By::kRightButton);
}

// --- Mouse movements ---

void Grid::Move(const ui::Event& event) {
  const Point place{event.x, event.y};
  // Adds both directions: 3 across and 2 down still count as a click, while 3 and 3 begin a drag.
  const bool isFar =
      std::abs(place.x - pressed_.place.x) + std::abs(place.y - pressed_.place.y) > kDragBegins;
  switch (event.code ? pressed_.what : PressedPart::kNothing) {
    case PressedPart::kNothing:
      return PointAt(place);
    case PressedPart::kCells:
      return DragSelection(place);
    case PressedPart::kEdge:
      return DragEdge(place);
    case PressedPart::kHeading:
      if (isFar && settings.columnsCanMove && pressed_.at.row < 0 &&
          pressed_.at.column >= view_.lockedColumns)
        AimColumn(place);
      return;
    case PressedPart::kSelected:
      if (!isFar || !clicked_.Find(sheet_, true)) return;
      dragged = {clicked_.at().column + 1, clicked_.at().row + 1};
      pressed_.what = PressedPart::kDragged;
      return drawn_->pane().SetPointer(ui::Pointer::kHand);
    case PressedPart::kDragged:
    case PressedPart::kButton:
      return;
  }
}

// Outside the visible cells, the grid scrolls. The further away the mouse is, the faster.
void Grid::DragSelection(Point place) {
  const Box body = view_.Body();
  // Counts the steps beyond the body, at least one as soon as the mouse is outside. With a size of
  // 20 and an end at 300, 300 gives 1 and 345 gives 3.
  auto step = [](int at, int from, int to, int size) {
    if (at < from) return (at - from) / std::max(size, 1) - 1;
    return at < to ? 0 : (at - to) / std::max(size, 1) + 1;
  };
  const Size standard = sheet_.standardSize();
  const int across = step(place.x, body.x, body.right(), standard.width);
  const int down = step(place.y, body.y, body.bottom(), standard.height);
  // Takes the visible cell nearest to the mouse, then adds the steps. The inner std::max is needed
  // for an empty body or sheet, since std::clamp requires an upper limit that isn't below the
  // lower one.
  CellPosition to = view_.At({std::clamp(place.x, body.x, std::max(body.x, body.right() - 1)),
                              std::clamp(place.y, body.y, std::max(body.y, body.bottom() - 1))});
  to.column = std::clamp(to.column + across, 0, std::max(0, sheet_.columnCount() - 1));
  to.row = std::clamp(to.row + down, 0, std::max(0, sheet_.rowCount() - 1));
  if (to != target_) MoveTo(to, By::kDrag);
}

void Grid::PointAt(Point place) {
  const std::optional<Edge> edge = EdgeAt(place);
  // Set before the return below, because the pointer also changes within a cell, between its edge
  // and its inside.
  drawn_->pane().SetPointer(!edge             ? ui::Pointer::kArrow
                            : edge->isColumns ? ui::Pointer::kSizeAcross
                                              : ui::Pointer::kSizeDown);
  const CellPosition at = sheet_.FirstOf(view_.At(place));
  if (at == pointed_) return;
  pointed_ = at;
  const std::string* own = sheet_.Has(at) ? sheet_.Get(&CellStyle::tip, at) : nullptr;
  drawn_->SetTip(own && !own->empty() ? *own : tip);
}

void Grid::Wheel(const ui::Event& event) {
  if (settings.wheel == 0) return;
  LayOut();
  const bool pages = event.modifiers & ui::kShift;
  const ui::System* system = owner_.terminal().forms()->system();
  if (event.kind == ui::Event::kWheelAcross) {
    view_.ScrollTo(view_.left + event.code * (pages ? view_.ColumnsPerPage() : 1), view_.top);
  } else {
    // The sign is opposite to that of the rows: event.code 1 with 3 wheelRows scrolls from top 10
    // to 7.
    const int rows = pages ? view_.RowsPerPage() : system ? system->desktop().wheelRows : 1;
    view_.ScrollTo(view_.left, view_.top - event.code * rows);
  }
  // Unlike ScrollTo, the wheel doesn't end editing, so an open editor has to move with its cell.
  PlaceEditor();
  MarkStale();
}

// 'AutoTrack determines which cells follow a moved thumb immediately. With 4 and 5, the thumb for the rows
// stays in the middle.
void Grid::ScrollTo(const ui::Event& event) {
  const int tracking = settings.tracking;
  const bool isRows = rightBar_ && event.source == rightBar_->id();
  const bool follows =
      isRows ? tracking == 1 || tracking == 3 : tracking == 2 || tracking == 3 || tracking == 5;
  if (event.x == ui::kThumbMoves && !follows) return;
  EndEdit(true, 0);
  if (owner_.focus().now() == this) drawn_->Change({.focused = ui::ViewState::kOn});
  if (!isRows) {
    view_.ScrollTo(event.code, view_.top);
  } else if (tracking < 4) {
    view_.ScrollTo(view_.left, event.code);
  } else if (event.x != ui::kThumbLeft) {
    // Rows move by steps here: event.code gives only the direction, back if it is below 1. Neither
    // moving nor releasing the thumb scrolls them.
    const bool pages = event.x == ui::kPageBack || event.x == ui::kPageOn;
    const int step = pages ? view_.RowsPerPage() : 1;
    view_.ScrollTo(view_.left, view_.top + (event.code < 1 ? -step : step));
  }
  MarkStale();
}

// --- Resizing and moving ---

// Returns the edge after a column or row, in its heading. Index -1 is the edge of the headings themselves.
std::optional<Grid::Edge> Grid::EdgeAt(Point place) const {
  auto find = [&](const std::vector<Lane>& lanes, int at, int start, auto canSize) {
    // -2 means no edge. If several lanes end within reach, the last one that can be sized wins.
    int found = std::abs(at - start) < kGrip ? -1 : -2;
    for (const Lane& lane : lanes)
      if (std::abs(at - lane.end()) <= kGrip && canSize(lane.index)) found = lane.index;
    return found;
  };
  const bool isLow = std::abs(place.y - view_.headingHeight) < kGrip;
  const bool isRight = std::abs(place.x - view_.start()) < kGrip;
  // Tested before the columns, so close to the lower edge of the headings, dragging changes their
  // height and not a column's width.
  if (settings.rowsCanSize && isLow && place.y < view_.headingHeight) return Edge{false, -1};
  if (settings.columnsCanSize && isRight && view_.IsRowHeading(place.x)) return Edge{true, -1};
  if (settings.columnsCanSize && place.y < view_.headingHeight) {
    int index = find(view_.columns(), place.x, view_.start(),
                     [&](int column) { return !const_cast<Sheet&>(sheet_).HasFixedWidth(column); });
    // Dragging from the right of the edge opens a hidden column.
    if (index >= 0 && index + 1 < sheet_.columnCount() && sheet_.WidthOf(index + 1) == 0 &&
        place.x > view_.WholeBox({index, -1}).right())
      ++index;
    if (index >= -1) return Edge{true, index};
  }
  if (settings.rowsCanSize && view_.IsRowHeading(place.x)) {
    int index = find(view_.rows(), place.y, view_.headingHeight, [](int) { return true; });
    if (index >= 0 && index + 1 < sheet_.rowCount() && sheet_.HeightOf(index + 1) == 0 &&
        place.y > view_.WholeBox({-1, index}).bottom())
      ++index;
    if (index >= -1) return Edge{false, index};
  }
  return std::nullopt;
}

void Grid::DragEdge(Point place) {
  const bool isColumns = pressed_.isColumns;
  const int index = isColumns ? pressed_.at.column : pressed_.at.row;
  const int named = Named(index);
  const Box body = view_.Body();
  if (isColumns) {
    // Headings can take up to half the grid: 200 with a body of 300 and headings of 100. They keep
    // at least 1, whereas a column can shrink to 0, which hides it.
    const int most = index < 0 ? (body.width + view_.start()) / 2 : body.width;
    SetSizeOf({named, 0}, std::clamp(place.x - pressed_.from, index < 0 ? 1 : 0, std::max(most, 1)),
              -1);
  } else {
    const int most = index < 0 ? (body.height + view_.headingHeight) / 2 : body.height;
    SetSizeOf({0, named}, -1,
              std::clamp(place.y - pressed_.from, index < 0 ? 1 : 0, std::max(most, 1)));
  }
}

// Adjusts the width to the first rows and the visible ones.
void Grid::FitColumn(int column) {
  int width = 3;
  Canvas& canvas = drawn_->pane().canvas();
  // Joined cells are left out, because their text can extend over several columns. A text 74 wide
  // with a button of 16 needs 74 + 16 + 10 = 100.
  const auto fit = [&](int row) {
    const CellPosition at{column, row};
    if (sheet_.JoinedAt(at)) return;
    const int more = HasButton(at) ? view_.scrollBar : 0;
    width = std::max(width, canvas.Measure(ShownText(at), FontOf(at)).width + more + 10);
  };
  // Other rows stay unmeasured, which limits the work in long sheets. Rows in both groups are
  // measured twice without effect, since the maximum counts.
  for (int row = 0; row < std::min(kRowsToFit, sheet_.rowCount()); ++row) fit(row);
  for (const Lane& row : view_.rows()) fit(row.index);
  SetSizeOf({column + 1, 0}, width, -1);
}

void Grid::AimColumn(Point place) {
  const Box body = view_.Body();
  if (place.x < body.x || place.x >= body.right()) {
    view_.ScrollTo(view_.left + (place.x < body.x ? -1 : 1), view_.top);
    return MarkStale();
  }
  // Looks for the first visible column whose middle is to the right of the mouse. For a column
  // that starts at 100 and is 60 wide, x = 129 drops before it and x = 130 behind it.
  int before = sheet_.columnCount();
  for (const Lane& column : view_.columns()) {
    if (place.x >= column.from + column.size / 2) continue;
    before = column.index;
    break;
  }
  pressed_.drop.column = std::max(before, view_.lockedColumns);
  MarkStale();
}

void Grid::DropColumn(int from, int before) {
  // `before` still counts the moved column at its old place. Moving 1 before 4 therefore ends at
  // 3, and moving 1 before 1 or 2 changes nothing.
  const int to = before > from ? before - 1 : before;
  if (to == from) return;
  // Gives the new index for each old one. The sequence column, which counts from 1, and the
  // positions passed by Follow must be converted with it, or they would refer to other columns.
  const std::vector<int> next = sheet_.MoveColumn(from, to);
  int& sequence = settings.sequenceColumn;
  if (sequence > 0 && sequence <= sheet_.columnCount())
    sequence = next[static_cast<size_t>(sequence - 1)] + 1;
  Follow(
      [&](CellPosition at) {
        if (at.column >= 0 && at.column < sheet_.columnCount())
          at.column = next[static_cast<size_t>(at.column)];
        return at;
      },
      MovedBy::kMouse);
  current_ = sheet_.FirstOf(current_);
  MarkStale();
}

}  // namespace vlt::gui
