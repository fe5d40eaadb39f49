/*
 * Holds together the parts of a grid: a sheet with the cells, a view that lays them out, a
 * selection, and the input in progress. Programs name cells by numbers from 1, where 0 mostly
 * means all or the standard and -1 the heading; Resolve and One turn these into positions from 0
 * with -1 for headings. Operations that move or cut off cells change the sheet first and then pass
 * a function from old to new positions to Follow or FollowInHand, which carry along the edited
 * cell, the sort column and, in Follow, waiting events. KeepCurrent then brings the current cell
 * back inside. Places are reliable only after LayOut, which also adapts sizes to a changed
 * character cell.
 */
#include "controls/kinds/grid/grid.h"

#include <algorithm>

#include "builtins/state.h"
#include "controls/kinds/grid/editor.h"
#include "controls/kinds/kinds.h"
#include "controls/requests.h"
#include "terminal/forms.h"
#include "terminal/mnemonics.h"
#include "terminal/text_window.h"

namespace vlt::gui {

// SetSizeOf treats the two limits differently: a larger heading is ignored and the old size stays,
// whereas a larger cell is cut down to kLargestCell.
constexpr int kLargestHeading = 1024;
constexpr int kLargestCell = 32'767;

// By default, a cell is as wide as five characters, and a quarter higher than one.
static Size StandardSize(Size cell) {
  // A character of 8 by 16 gives a cell of 40 by 20.
  return {cell.width * 5, cell.height * 5 / 4};
}

// headings_ is calculated from cell_, so cell_ has to be declared before it in the class; members
// are initialized in the order of their declaration.
Grid::Grid(Controls& owner, const ControlKind& k, const ListRequest& request)
    : Control(owner, k, request),
      separator(request.separator.value_or(owner.separator)),
      signalsExit(HasOption('X')),
      reportsAll(HasOption('A')),
      enterFollowsTab((window->switches & kWindowE) != 0),
      sheet_(StandardSize(owner.cell())),
      cell_(owner.cell()),
      headings_(StandardSize(cell_)) {
  key = request.key;
  settings.wheel = owner.wheel;
  view_.headingWidth = headings_.width;
  view_.headingHeight = headings_.height;
  SetSize(1, 1);
  SetFormat(request.format);
  // SetSize locks only the columns that it adds. This call covers all that exist after the format
  // is set.
  if (HasOption('L')) LockColumnsFrom(0);
  owner.usedLast = this;
}

// Defined here because the grid owns its editor and its list through unique_ptr, and their types
// are complete only with editor.h.
Grid::~Grid() = default;

// A grid that can never be enabled stays disabled.
void Grid::Activate(const GridCells& cell) {
  // A hidden grid is an error even if it has the option d. The cell is optional: if either number
  // is 0, the current one stays. A cell that can't be reached fails before the grid is enabled or
  // gets the focus.
  if (IsHidden()) Fail(Error::NotAllowed);
  if (HasOption('d')) return;
  if (cell.column && cell.row && !GoTo(cell)) Fail(Error::Subscript);
  Disable(false);
  owner_.focus().Give(this, MovedBy::kProgram);
}

// --- Naming cells ---

static std::pair<int, int> Resolve(Interpreter& in, std::string_view what, int first, int count,
                                   int all) {
  // Turns a number from 1 and a count into the first and last index. 0 stands for all, -1 for the
  // heading; 3 with a count of 2 gives {2, 3}, and a count of 0 is taken as 1. For all of an empty
  // grid the result is {0, -1}, over which a loop runs zero times.
  if (first == 0) return {0, all - 1};
  if (first == -1) return {-1, -1};
  // The message names the first number that doesn't exist. With 5 rows, 3 rows from row 4 complain
  // about row 6, and row 8 complains about row 8. The count is compared with the remainder, so a
  // very large count can't overflow a sum.
  if (first < -1 || first > all || count > all - first + 1)
    RaiseErrorSaying(in, Error::Component,
                     "The grid has no " + std::string(what) + " " +
                         std::to_string(first < -1 ? first : std::max(first, all + 1)));
  return {first - 1, first - 1 + std::max(count, 1) - 1};
}

Block Grid::Resolve(const GridCells& cells) const {
  Interpreter& in = *owner_.interpreter;
  // The prefix is needed because the member function of the same name hides the one above.
  const auto [left, right] =
      gui::Resolve(in, "column", cells.column, cells.columns, sheet_.columnCount());
  const auto [top, bottom] = gui::Resolve(in, "row", cells.row, cells.rows, sheet_.rowCount());
  return {{left, top}, {right, bottom}};
}

// Zero is refused, since it would mean all columns or rows. -1 is allowed and gives a heading.
CellPosition Grid::One(const GridCells& cells) const {
  if (cells.column == 0 || cells.row == 0) Fail(Error::Component);
  return Resolve({cells.column, cells.row}).first;
}

// Returns a number from 1, as programs use it. A heading's text in its style takes precedence over
// its value, and the first match from the left wins. If there is none, the call ends in an error
// and doesn't return.
int Grid::FindColumn(std::string_view name) const {
  for (int column = 0; column < sheet_.columnCount(); ++column) {
    const std::string* text = sheet_.Get(&CellStyle::text, {column, -1});
    const bool isNamed = text && !text->empty();
    if (EqualIgnoringCase(isNamed ? *text : sheet_.ValueOf({column, -1}), name)) return column + 1;
  }
  RaiseErrorSaying(*owner_.interpreter, Error::Component,
                   "The grid has no column \"" + std::string(name) + '"');
}

// Takes a column number from 1. The name ends before the first colon: "Price:net" gives "Price",
// and without a colon the whole heading is used.
std::string Grid::ColumnName(int column) const {
  const CellPosition heading = One({column, -1});
  const std::string* text = sheet_.Get(&CellStyle::text, heading);
  const std::string& name = text && !text->empty() ? *text : sheet_.ValueOf(heading);
  return name.substr(0, name.find(':'));
}

// --- Columns and rows ---

// Keeps the current cell inside the grid, without an event.
void Grid::KeepCurrent() {
  // With 5 columns the range is 0 to 4. Without columns both limits become -1, so the position of
  // an empty grid is -1, which FirstSelected tests for.
  auto keep = [&](CellPosition& at) {
    at.column =
        std::clamp(at.column, std::min(0, sheet_.columnCount() - 1), sheet_.columnCount() - 1);
    at.row = std::clamp(at.row, std::min(0, sheet_.rowCount() - 1), sheet_.rowCount() - 1);
  };
  keep(current_);
  keep(target_);
  // A selection that started in a cell that is now gone is dropped as a whole.
  if (const auto anchor = selection_.Anchor(); anchor && !sheet_.IsBody(*anchor))
    selection_.Clear();
  if (!sheet_.Has(pressed_.at)) pressed_ = {};
  MarkStale();
}

// Has to run before the cells are changed, as in Clear. The edited cell matters only while an
// input is open, the clicked one at any time.
void Grid::WillBeWritten(const Block& cells) {
  if (IsEntered()) edited_.WillBeWritten(sheet_, cells);
  clicked_.WillBeWritten(sheet_, cells);
}

// Carries along what the user has in hand, after the sheet has changed. The function moved gets an
// old position and returns the new one, or nothing if the cell is gone; it must also accept
// headings, whose row is -1. An input whose cell is gone is discarded, otherwise FindEdited makes
// its cell the current one.
void Grid::FollowInHand(const Moved& moved) {
  edited_.Follow(sheet_, moved);
  clicked_.Follow(sheet_, moved);
  if (const std::optional<CellPosition> at = moved(pressed_.at)) {
    pressed_.at = *at;
    pressed_.drop = {};
  } else {
    pressed_ = {};
  }
  if (IsEntered() && !sheet_.IsBody(edited_.at())) LoseEdited();
  // Asked again because LoseEdited has ended the input.
  if (IsEntered()) FindEdited();
  if (sortColumn == 0) return;
  // sortColumn counts from 1 and is negative for descending order. If a column is inserted before
  // the third, -3 becomes the heading {2, -1}, is moved to {3, -1} and ends as -4. If the sorted
  // column is deleted, the result is 0.
  const std::optional<CellPosition> sorted = moved({std::abs(sortColumn) - 1, -1});
  sortColumn = !sorted ? 0 : sortColumn < 0 ? -(sorted->column + 1) : sorted->column + 1;
}

void Grid::Follow(const Moved& moved, MovedBy who) {
  FollowInHand(moved);
  // Waiting events count from 1, so they are converted both ways. Those of cells that no longer
  // exist are dropped, because their numbers would now name other cells.
  std::erase_if(events_, [&](GridEvent& event) {
    const std::optional<CellPosition> to = moved({event.column - 1, event.row - 1});
    if (to) event.column = to->column + 1, event.row = to->row + 1;
    return !to;
  });
  // After a move by the program, selection and current cell keep their places in the grid.
  // Otherwise they follow their records; a current cell that is gone keeps its old position.
  if (who == MovedBy::kProgram) return;
  selection_.Follow(moved);
  lastSelected_.reset();
  current_ = moved(current_).value_or(current_);
  target_ = moved(target_).value_or(target_);
  drawn_->CurrentChanged();
}

// A negative number leaves that direction unchanged, as Insert uses it. There must be at least one
// column, whereas 0 rows are allowed.
void Grid::SetSize(int columns, int rows) {
  if (columns == 0 || columns > Sheet::kMostColumns || rows > Sheet::kMostRows)
    Fail(Error::Component);
  // Read before the change, so that with the option L only the added columns are locked and those
  // that the program has unlocked stay so.
  const int before = sheet_.columnCount();
  if (columns > 0) sheet_.SetColumnCount(columns);
  if (HasOption('L')) LockColumnsFrom(before);
  if (rows >= 0) sheet_.SetRowCount(rows);
  // Cells don't move here. Those beyond the new size are reported as gone, which ends an input in
  // them.
  FollowInHand([&](CellPosition at) -> std::optional<CellPosition> {
    if ((columns > 0 && at.column >= columns) || (rows >= 0 && at.row >= rows)) return {};
    return at;
  });
  KeepCurrent();
}

// With the option L, cells are read-only until the program unlocks them.
void Grid::LockColumnsFrom(int first) {
  // Sets the column's standard, so single cells needn't be touched.
  for (int column = first; column < sheet_.columnCount(); ++column)
    sheet_.Standard(column).isLocked = true;
}

// Inserts before the given column and row, counted from 1. A number behind the last one extends
// the grid up to it instead: with 5 rows, row 3 pushes the old row 3 down, while row 8 makes 8
// rows.
void Grid::Insert(int column, int row) {
  if (column < 0 || row < 0 || column > Sheet::kMostColumns || row > Sheet::kMostRows ||
      (column && sheet_.columnCount() == Sheet::kMostColumns))
    Fail(Error::Component);
  SelectNone();
  // Both are determined before the sheet changes, because its counts are different by the time the
  // function at the end uses them.
  const bool movesColumns = column > 0 && column <= sheet_.columnCount();
  const bool movesRows = row > 0 && row <= sheet_.rowCount();
  if (column == 0) {
    view_.headingWidth = headings_.width;
  } else if (!movesColumns) {
    SetSize(column, -1);
  } else {
    sheet_.InsertColumn(column - 1);
    if (HasOption('L')) sheet_.Standard(column - 1).isLocked = true;
  }
  if (row == 0) {
    view_.headingHeight = headings_.height;
  } else if (!movesRows) {
    sheet_.SetRowCount(row);
  } else {
    sheet_.InsertRow(row - 1);
    // The row counts from 1 and current_ from 0. After an insertion at row 3, a current index of 3
    // becomes 4, but an index of 2 stays and so lies in the new row.
    if (current_.row >= row) ++current_.row, ++target_.row;
  }
  // With an insertion at row 3, index 1 stays and index 2 becomes 3. The conditions count as 0 or
  // 1.
  Follow([&](CellPosition at) {
    return CellPosition{at.column + (movesColumns && at.column >= column - 1),
                        at.row + (movesRows && at.row >= row - 1)};
  });
  KeepCurrent();
}

// Removes a column, a row or both, counted from 1. Two zeros empty the whole grid, and -1 removes
// a heading by giving it the size 0.
void Grid::Delete(int column, int row) {
  SelectNone();
  if (column == 0 && row == 0) {
    sheet_.SetRowCount(0);
    sheet_.SetColumnCount(0);
    FollowInHand([](CellPosition) { return std::nullopt; });
    return KeepCurrent();
  }
  if (column < -1 || row < -1 || column > sheet_.columnCount() || row > sheet_.rowCount())
    Fail(Error::Component);
  if (column > 0) {
    sheet_.DeleteColumn(column - 1);
  } else if (column < 0) {
    view_.headingWidth = headings_.width = 0;
  }
  if (row > 0) {
    sheet_.DeleteRow(row - 1);
    // After deleting row 3, a current index of 3 becomes 2 and stays on its record. An index of 2
    // is kept, so the next record becomes current; if it was the last row, KeepCurrent steps back.
    if (current_.row >= row) --current_.row, --target_.row;
    if (view_.top >= row) --view_.top;
  } else if (row < 0) {
    view_.headingHeight = headings_.height = 0;
  }
  // For row 3, index 2 is gone, index 3 becomes 2 and index 1 stays.
  Follow([&](CellPosition at) -> std::optional<CellPosition> {
    if ((column > 0 && at.column == column - 1) || (row > 0 && at.row == row - 1)) return {};
    return CellPosition{at.column - (column > 0 && at.column >= column),
                        at.row - (row > 0 && at.row >= row)};
  });
  KeepCurrent();
}

void Grid::Clear(const GridCells& cells) {
  const Block block = Resolve(cells);
  // Resolve has already refused cells that don't exist, so nothing is touched in case of an error.
  WillBeWritten(block);
  for (int row = block.first.row; row <= block.last.row; ++row)
    for (int column = block.first.column; column <= block.last.column; ++column)
      sheet_.Clear({column, row});
  MarkStale();
}

// --- Selection ---

void Grid::Select(const GridCells& cells) {
  const Block block = Resolve(cells);
  selection_.Begin(block.first);
  selection_.Extend(block.last);
  lastSelected_.reset();
  MarkStale();
}

void Grid::SelectNone() {
  // The target is where an extended selection ends, so it returns to the current cell.
  selection_.Clear();
  target_ = current_;
  lastSelected_.reset();
  MarkStale();
}

std::optional<CellPosition> Grid::FirstSelected() {
  lastSelected_.reset();
  if (current_.column < 0 || current_.row < 0) return std::nullopt;
  const std::optional<CellPosition> first = selection_.First(sheet_, current_);
  // Without a selection the current cell counts as the only one. lastSelected_ then stays unset,
  // so that NextSelected ends the loop at once.
  if (!selection_.IsEmpty()) lastSelected_ = first;
  return first;
}

// Continues from the cell returned last. It returns nothing if FirstSelected wasn't called, or if
// the selection was set anew by the program since then.
std::optional<CellPosition> Grid::NextSelected() {
  if (lastSelected_) lastSelected_ = selection_.Next(sheet_, *lastSelected_);
  return lastSelected_;
}

CellPosition Grid::SelectedAt(int index) const {
  return selection_.At(sheet_, current_, index);
}

void Grid::SetSelectionMode(bool several, bool wholeRows) {
  // The setting for whole rows is kept even if several is false, although the selection itself is
  // then switched off.
  settings.wholeRows = wholeRows;
  selection_.SetMode(!several    ? Selection::kNone
                     : wholeRows ? Selection::kRows
                                 : Selection::kCells);
  lastSelected_.reset();
  MarkStale();
}

// --- Sizes ---

static void CheckSized(const Sheet& sheet, const GridCells& cell) {
  if (cell.column < -1 || cell.row < -1 || cell.column > sheet.columnCount() ||
      cell.row > sheet.rowCount())
    Fail(Error::Component);
}

// 0 asks for the standard size and -1 for the heading. Width and height are looked up
// independently, so one call can mix them.
Size Grid::SizeOf(const GridCells& cell) const {
  CheckSized(sheet_, cell);
  const Size standard = sheet_.standardSize();
  return {cell.column < 0    ? view_.headingWidth
          : cell.column == 0 ? standard.width
                             : sheet_.WidthOf(cell.column - 1),
          cell.row < 0    ? view_.headingHeight
          : cell.row == 0 ? standard.height
                          : sheet_.HeightOf(cell.row - 1)};
}

// A negative width or height leaves that direction alone, but one of them must be given. -1
// addresses the heading, a positive number a single column or row, and 0 all of them together with
// the standard.
void Grid::SetSizeOf(const GridCells& cell, int width, int height) {
  CheckSized(sheet_, cell);
  if (width < 0 && height < 0) Fail(Error::Component);
  width = std::min(width, kLargestCell);
  height = std::min(height, kLargestCell);
  Size standard = sheet_.standardSize();
  if (width >= 0 && cell.column < 0) {
    if (width <= kLargestHeading) view_.headingWidth = headings_.width = width;
  } else if (width >= 0 && cell.column > 0) {
    sheet_.SetWidth(cell.column - 1, width);
  } else if (width >= 0) {
    // A size of 0 hides all existing columns but isn't taken over as the standard, which keeps its
    // last usable value.
    if (width > 0) standard.width = width;
    for (int i = 0; i < sheet_.columnCount(); ++i) sheet_.SetWidth(i, width);
  }
  if (height >= 0 && cell.row < 0) {
    if (height <= kLargestHeading) view_.headingHeight = headings_.height = height;
  } else if (height >= 0 && cell.row > 0) {
    sheet_.SetHeight(cell.row - 1, height);
  } else if (height >= 0) {
    if (height > 0) standard.height = height;
    for (int i = 0; i < sheet_.rowCount(); ++i) sheet_.SetHeight(i, height);
  }
  sheet_.SetStandardSize(standard);
  MarkStale();
}

void Grid::LockFirst(int columns, int rows) {
  // Numbers outside the grid are ignored without an error, for columns and rows separately.
  if (columns >= 0 && columns <= sheet_.columnCount()) view_.lockedColumns = columns;
  if (rows >= 0 && rows <= sheet_.rowCount()) view_.lockedRows = rows;
  MarkStale();
}

// Returns 0 in a direction in which a heading is meant, and -1 if the cell isn't visible. For a
// heading, the first column or row lends its box, so that the other direction can be calculated.
Point Grid::PlaceOf(const GridCells& cell) {
  const CellPosition at = One(cell);
  LayOut();
  const Box box = view_.SeenBox({std::max(at.column, 0), std::max(at.row, 0)});
  return {at.column < 0 ? 0
          : box.width   ? box.x - view_.frame
                        : -1,
          at.row < 0   ? 0
          : box.height ? box.y
                       : -1};
}

// --- Joined cells ---

void Grid::Join(const GridCells& cells) {
  sheet_.Join(Resolve(cells));
  // The current cell may now lie inside the block, which is represented by its first cell.
  current_ = sheet_.FirstOf(current_);
  MarkStale();
}

void Grid::Part(const GridCells& cell) {
  sheet_.Part(One(cell));
  MarkStale();
}

// The first cell of a block gets its size, the others the distance back to it. In a block of 2 by
// 3 from column 1 and row 1, the first cell gives {2, 3} and the cell at column 2, row 3 gives
// {-1, -2}. A cell that isn't joined gives zeros.
Size Grid::JoinedSize(const GridCells& cell) const {
  const CellPosition at = One(cell);
  const Block* block = sheet_.JoinedAt(at);
  if (!block) return {};
  if (block->first == at) return {block->width(), block->height()};
  return {block->first.column - at.column, block->first.row - at.row};
}

// --- Sorting ---

void Grid::Sort(int by, MovedBy who) {
  // Both 3 and -3 give the index 2; the sign only decides the direction. 0 gives -1, which is why
  // the next line tests for it separately: it switches sorting off and leaves the rows as they
  // are.
  const int column = by < 0 ? -(by + 1) : by - 1;
  if (by != 0 && (column >= sheet_.columnCount() || sheet_.rowCount() == 0)) return;
  settings.sortsOnClick = by != 0;
  sortColumn = by;
  isSorted_ = true;
  MarkStale();
  if (by == 0) return;
  CellStyle& standard = sheet_.Standard(column);
  const std::string months = MonthNames(DateNames(*owner_.interpreter));
  Sheet::SortOptions options{.downwards = by < 0, .emptyLast = settings.emptyLast};
  options.order = {.ignoresCase = !settings.sortsByCase, .monthNames = months};
  // The column's standard decides how values are compared: a number mask first, then a date order,
  // and otherwise as text.
  if (standard.mask && IsNumberMask(*standard.mask)) {
    options.order.point = owner_.arithmetic->point;
  } else if (standard.dateOrder) {
    options.order.date = *standard.dateOrder;
    // Compares the displayed texts, in which the mask separates day and year. The placeholder of an empty
    // date doesn't count.
    options.textOf = [this](CellPosition at) {
      return EmptyTextAt(at) ? std::string() : ShownText(at);
    };
  }
  const std::vector<int> next = sheet_.Sort(column, options);
  // Kept for SortMark, which checks with the same rules whether the rows are still in order. Has
  // to follow the sorting, as the options are moved away.
  sortedBy_ = std::move(options);
  // next gives the new row for each old one. Headings aren't part of it and keep their place.
  const auto moved = [&](CellPosition at) {
    if (at.row >= 0 && at.row < sheet_.rowCount()) at.row = next[static_cast<size_t>(at.row)];
    return at;
  };
  Follow(moved, who);
}

// Rows that a program loads aren't sorted, but they may be in order anyway.
int Grid::SortMark() {
  // Gives 0 if there is no sort column or the rows aren't in its order, otherwise the signed
  // column. The check goes through the rows only if isSorted_ is unset, and its result is kept.
  const int column = std::abs(sortColumn) - 1;
  if (column < 0 || column >= sheet_.columnCount()) return 0;
  if (!isSorted_) isSorted_ = sheet_.IsSorted(column, sortedBy_);
  return *isSorted_ ? sortColumn : 0;
}

// --- Display ---

void Grid::NewView(ui::ControlMaker& maker, Box place) {
  // Without a view nothing else is prepared, and drawn_ stays empty; Edit tests for this.
  drawn_ = maker.NewDrawn(place);
  if (!drawn_) return;
  maker_ = drawn_->MakerInside();
  drawn_->SetCells(this);
  PlaceViews(place);
  MarkStale();
}

// With the option B the grid fills the whole place. Otherwise the pane is what PlaceAround leaves
// inside it.
void Grid::PlaceViews(Box place) {
  if (HasOption('B')) {
    drawn_->Place(place);
    pane_ = place;
  } else {
    pane_ = drawn_->PlaceAround(place);
  }
}

void Grid::ShowState() {
  Control::ShowState();
  MarkStale();
}

// The grid consists of several views, so an event may carry the number of a scroll bar, the editor
// or the open list.
bool Grid::Owns(ui::Id id) {
  auto is = [&](const ui::View* view) { return view && view->id() == id; };
  return is(drawn_.get()) || is(rightBar_.get()) || is(lowerBar_.get()) ||
         (editor_ && editor_->Owns(id)) || (choices_ && is(choices_->view.get()));
}

// While a cell is edited, the keyboard belongs to the editor and not to the drawn grid.
ui::View* Grid::focusView() {
  return editor_ ? static_cast<ui::View*>(editor_->view()) : drawn_.get();
}

// Must run before boxes are asked for, as it passes the current pane, frame and scroll bar to the
// view.
void Grid::LayOut() {
  if (const Size cell = owner_.cell(); cell != cell_) {
    auto scaled = [&](Size size) {
      // Multiplies before dividing to lose less in whole numbers: a width of 40 becomes 40 * 10 /
      // 8 = 50 when the character grows from 8 to 10.
      return Size{size.width * cell.width / cell_.width, size.height * cell.height / cell_.height};
    };
    sheet_.Scale(cell_, cell);
    headings_ = scaled(headings_);
    const Size shown = scaled({view_.headingWidth, view_.headingHeight});
    view_.headingWidth = shown.width;
    view_.headingHeight = shown.height;
    // Comes last in this block, because all sizes above are scaled from the old value.
    cell_ = cell;
  }
  view_.size = {pane_.width, pane_.height};
  view_.frame = PlaceInPoints().x - pane_.x;
  if (ui::System* system = owner_.terminal().forms()->system())
    view_.scrollBar = system->desktop().scrollBar;
  view_.LayOut();
}

// Gives the centre of a cell or, if part is true, of its check box or button. Headings have no
// such part, so their whole box is used.
Point Grid::PointOn(CellPosition at, bool part) {
  LayOut();
  Box box = view_.SeenBox(at);
  if (part && sheet_.IsBody(at))
    box = sheet_.TypeOf(at).kind == CellType::kCheck ? BoxOf(at) : ButtonOf(at);
  return {box.x + box.width / 2, box.y + box.height / 2};
}

void AddGrids(Kinds& kinds) {
  kinds.push_back({kGrid, "GRID", 0x0400, MakeControl<Grid, GridRequest>});
}

// Name and text of a cell for screen readers.
std::string Grid::Name(Point cell) const {
  // The cell counts from 0 and the name from 1: {1, 2} in the column "Price" gives "Price:Row3",
  // and "Col2:Row3" if the column has no name. A heading gives just its column's name, which may
  // be empty.
  const std::string name = ColumnName(cell.x + 1);
  if (cell.y < 0) return name;
  return (name.empty() ? "Col" + std::to_string(cell.x + 1) : name) + ":Row" +
         std::to_string(cell.y + 1);
}

std::string Grid::Text(Point cell) const {
  return ShownText({cell.x, cell.y});
}

}  // namespace vlt::gui
