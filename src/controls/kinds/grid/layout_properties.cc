// Properties of the whole grid: columns and rows, the current cell, and the effect of keys, clicks and
// sorting.
#include <algorithm>

#include "base/text.h"
#include "controls/kinds/grid/properties.h"

namespace vlt::gui {
namespace {

// Value gets the field itself, so one call serves reading and writing, within kLow to kHigh. After
// a write, ChangeSheet is called only because it marks the grid stale; the sheet it returns isn't
// needed. The three templates named Setting differ in the type of member they take, and that type
// picks the right one in the table below.
template <int GridSettings::*kSetting, int kLow, int kHigh>
void Setting(PropertyCall& c) {
  c.Value(GridOf(c).settings.*kSetting, kLow, kHigh);
  if (c.writes) GridOf(c).ChangeSheet();
}

template <bool GridSettings::*kSetting>
void Setting(PropertyCall& c) {
  c.Value(GridOf(c).settings.*kSetting);
  if (c.writes) GridOf(c).ChangeSheet();
}

// The field is optional, so a colour can also be unset, which differs from any colour value.
template <std::optional<Rgb> GridSettings::*kColour>
void Setting(PropertyCall& c) {
  c.Value(GridOf(c).settings.*kColour, true);
  if (c.writes) GridOf(c).ChangeSheet();
}

template <int Grid::*kValue, int kLow, int kHigh>
void Field(PropertyCall& c) {
  c.Value(GridOf(c).*kValue, kLow, kHigh);
}

void Highlight(PropertyCall& c) {
  // Checked before Setting sees the number, so that anything outside 0 to 3 fails with
  // Error::Component and leaves the setting as it was.
  if (c.writes && (c.Integer() < 0 || c.Integer() > 3)) Fail(Error::Component);
  Setting<&GridSettings::highlight, 0, 3>(c);
}

// 1: columns and rows, 2: only columns, 3: only rows.
void Resizable(PropertyCall& c) {
  GridSettings& settings = GridOf(c).settings;
  if (!c.writes) {
    // If neither can be sized, this yields 3, which is why the next line tests both flags again
    // and gives 0 instead.
    const int what = settings.columnsCanSize ? (settings.rowsCanSize ? 1 : 2) : 3;
    return c.Give(Number(settings.columnsCanSize || settings.rowsCanSize ? what : 0));
  }
  // Any number other than 1, 2 or 3 turns sizing off for both columns and rows.
  const int what = c.Integer();
  settings.columnsCanSize = what == 1 || what == 2;
  settings.rowsCanSize = what == 1 || what == 3;
}

void MultiSelect(PropertyCall& c) {
  Grid& grid = GridOf(c);
  if (!c.writes) return c.Give(Number(grid.CanSelect()));
  // The mode is set as a pair, so the present wholeRows is passed on to keep it.
  grid.SetSelectionMode(c.Integer() != 0, grid.settings.wholeRows);
}

void RowHighlight(PropertyCall& c) {
  Grid& grid = GridOf(c);
  if (!c.writes) return c.Give(Number(grid.settings.wholeRows));
  const bool rows = c.Integer() != 0;
  // Whole rows need selection, so turning them on turns selection on too. Turning them off passes
  // on what CanSelect says now, and doesn't bring back an earlier mode.
  grid.SetSelectionMode(rows || grid.CanSelect(), rows);
}

void TabMode(PropertyCall& c) {
  Setting<&GridSettings::tabMode, INT32_MIN, INT32_MAX>(c);
  // Copied after Setting has stored the new tabMode. A value written to enterMode on its own
  // therefore lasts only until the next write of tabMode while enterFollowsTab is set.
  if (c.writes && GridOf(c).enterFollowsTab)
    GridOf(c).settings.enterMode = GridOf(c).settings.tabMode;
}

// --- The current cell ---

void CurrentColumn(PropertyCall& c) {
  Grid& grid = GridOf(c);
  if (!c.writes) return GiveColumn(c, grid.current().column + 1);
  // current() counts from 0 and GoTo from 1, hence the + 1 that keeps the row. With the current
  // cell at {2, 4}, writing column 5 goes to {5, 5}.
  if (!grid.GoTo({TakeColumn(c), grid.current().row + 1})) Fail(Error::Component);
}

void CurrentRow(PropertyCall& c) {
  Grid& grid = GridOf(c);
  if (!c.writes) return c.Give(Number(grid.current().row + 1));
  if (!grid.GoTo({grid.current().column + 1, c.Integer()})) Fail(Error::Component);
}

// --- Sizes ---

void ColumnsWide(PropertyCall& c) {
  Grid& grid = GridOf(c);
  if (!c.writes) return c.Give(Number(grid.sheet().columnCount()));
  // A negative size means unchanged, so -1 leaves the rows alone.
  grid.SetSize(c.Integer(), -1);
}

void RowsHigh(PropertyCall& c) {
  Grid& grid = GridOf(c);
  if (!c.writes) return c.Give(Number(grid.sheet().rowCount()));
  grid.SetSize(-1, c.Integer());
}

void ColumnPixels(PropertyCall& c) {
  Grid& grid = GridOf(c);
  // Row 0 stands for the whole column, as column 0 does for the whole row in RowPixels.
  if (!c.writes) return c.Give(Number(grid.SizeOf({grid.cell.column, 0}).width));
  grid.SetSizeOf({grid.cell.column, 0}, c.Integer(), -1);
}

void RowPixels(PropertyCall& c) {
  Grid& grid = GridOf(c);
  if (!c.writes) return c.Give(Number(grid.SizeOf({0, grid.cell.row}).height));
  grid.SetSizeOf({0, grid.cell.row}, -1, c.Integer());
}

// Converts pixels to hundredths of a character, rounding down. With a cell of 8, 35 pixels give
// 3500 / 8 = 437, and Points turns that back into (3496 + 50) / 100 = 35. For cells of up to 50
// pixels, a size that is read and written back stays the same.
int Hundredths(int points, int cell) {
  return points * 100 / std::max(cell, 1);
}
int Points(int hundredths, int cell) {
  // Negative sizes are refused here, since SetSizeOf would take them as unchanged. The upper
  // limit, 8192 characters, also keeps the product below within an int for any cell up to 2621
  // pixels.
  if (hundredths < 0 || hundredths > 819'200) Fail(Error::Length);
  return (cell * hundredths + 50) / 100;
}

void ColumnWidth(PropertyCall& c) {
  Grid& grid = GridOf(c);
  const int cell = c.controls.cell().width;
  int width = c.writes ? 0 : Hundredths(grid.SizeOf({grid.cell.column, 0}).width, cell);
  // Gives the width when reading and fills it when writing, so the size can only be set after this
  // call.
  c.Hundredths(width);
  if (c.writes) grid.SetSizeOf({grid.cell.column, 0}, Points(width, cell), -1);
}

void RowHeight(PropertyCall& c) {
  Grid& grid = GridOf(c);
  const int cell = c.controls.cell().height;
  int height = c.writes ? 0 : Hundredths(grid.SizeOf({0, grid.cell.row}).height, cell);
  c.Hundredths(height);
  if (c.writes) grid.SetSizeOf({0, grid.cell.row}, -1, Points(height, cell));
}

void ColumnSizeLock(PropertyCall& c) {
  Grid& grid = GridOf(c);
  const int column = grid.cell.column;
  // The column becomes an index from 0 below, so 0, which names no single column, must not get
  // through.
  if (column < 1 || column > grid.sheet().columnCount()) Fail(Error::Component);
  c.Value(grid.ChangeSheet().HasFixedWidth(column - 1));
}

void LockColumns(PropertyCall& c) {
  if (!c.writes) return c.Give(Number(GridOf(c).viewport().lockedColumns));
  GridOf(c).LockFirst(c.Integer(), -1);
}

void LockRows(PropertyCall& c) {
  if (!c.writes) return c.Give(Number(GridOf(c).viewport().lockedRows));
  GridOf(c).LockFirst(-1, c.Integer());
}

// --- Joined cells ---

// Separates existing joined cells first. Fewer than 2 cells aren't joined.
void JoinCells(PropertyCall& c, bool columns) {
  Grid& grid = GridOf(c);
  // Must be read before Part, which ends the join: the size in the other direction is kept from
  // here. In an area of 3 columns by 2 rows, writing 4 columns joins 4 by 2.
  Size size = grid.JoinedSize(grid.cell);
  int& count = columns ? size.width : size.height;
  if (!c.writes) return c.Give(Number(count));
  const int wish = c.Integer();
  grid.Part(grid.cell);
  // The cells are already separated in both directions by now, so writing 0 or 1 column also ends
  // a join of rows.
  if (wish < 2) return;
  count = wish;
  grid.Join({grid.cell.column, grid.cell.row, std::max(size.width, 1), std::max(size.height, 1)});
}

// --- Sorting ---

void Sort(PropertyCall& c) {
  // Negative if the order is descending, because sortColumn holds what was passed to Sort.
  if (!c.writes) return GiveColumn(c, GridOf(c).sortColumn);
  GridOf(c).Sort(TakeColumn(c));
}

// Setting of the grid, or of one column, where -1 means the grid's setting.
void SortOnClick(PropertyCall& c) {
  Grid& grid = GridOf(c);
  // Row -1 is the heading. Row 0 would make Set change the default of the whole column instead of
  // the heading's own style.
  const GridCells heading{grid.cell.column, -1};
  if (!c.writes) {
    if (heading.column == 0) return c.Give(Number(grid.settings.sortsOnClick));
    const bool* sorts = grid.Get(heading, &CellStyle::sortsOnClick);
    return c.Give(Number(sorts ? *sorts : -1));
  }
  const int wish = c.Integer();
  // -1 is refused for the grid itself, which has no wider setting to fall back on.
  if (wish < -1 || wish > 1 || (wish < 0 && heading.column == 0)) Fail(Error::Range);
  if (heading.column == 0) {
    grid.settings.sortsOnClick = wish;
  } else {
    // An empty optional removes the column's own setting, so that reading gives -1 again.
    grid.Set<bool>(heading, &CellStyle::sortsOnClick,
                   wish < 0 ? std::nullopt : std::optional<bool>(wish));
  }
}

void SortDates(PropertyCall& c) {
  Grid& grid = GridOf(c);
  const GridCells column{grid.cell.column, 0};
  if (!c.writes) {
    const std::string* order =
        column.column > 0 ? grid.Get(column, &CellStyle::dateOrder) : nullptr;
    return c.Give(order ? std::string_view(*order) : "");
  }
  // Without a column, a write does nothing and a read gives an empty text. An empty text removes
  // the column's date order.
  if (column.column > 0)
    grid.Set<std::string>(column, &CellStyle::dateOrder,
                          c.text.empty() ? std::nullopt : std::optional(c.text));
}

void ScrollWheel(PropertyCall& c) {
  Setting<&GridSettings::wheel, INT32_MIN, INT32_MAX>(c);
}

void Format(PropertyCall& c) {
  std::string format = c.writes ? "" : GridOf(c).Format();
  c.Value(format, 8192);
  if (c.writes) GridOf(c).SetFormat(format);
}

void SignalOnExit(PropertyCall& c) {
  Grid& grid = GridOf(c);
  if (!c.writes) return c.Give(Number(grid.signalsExit));
  // Keeps the number within the values of Grid::Exit: 4 becomes 0 and 5 becomes 1.
  grid.signalsExit = c.Integer() & 3;
}

}  // namespace

void AddGridLayoutProperties(PropertyEntries& entries) {
  using Settings = GridSettings;
  // Properties with the full int range accept any number; the others state their limits here or
  // check them in their function.
  const PropertyEntry own[] = {
      {Property::kAuto, [](PropertyCall& c) { c.Value(GridOf(c).reportsAll); }},
      {Property::kAutoSequence, Setting<&Settings::sequenceColumn, INT32_MIN, INT32_MAX>},
      {Property::kAutoTrack, Setting<&Settings::tracking, 0, 5>},
      {Property::kCellHiLight, Highlight},
      {Property::kCellLeft,
       [](PropertyCall& c) { c.Give(Number(GridOf(c).PlaceOf(GridOf(c).cell).x)); }},
      {Property::kCellTop,
       [](PropertyCall& c) { c.Give(Number(GridOf(c).PlaceOf(GridOf(c).cell).y)); }},
      {Property::kColumnPixels, ColumnPixels},
      {Property::kColumnSizeLock, ColumnSizeLock},
      {Property::kColumnsWide, ColumnsWide},
      {Property::kColumnWidth, ColumnWidth},
      {Property::kCurrentCellColour, Setting<&Settings::currentCell>},
      {Property::kCurrentColumn, CurrentColumn},
      {Property::kCurrentRow, CurrentRow},
      {Property::kEnterMode, Setting<&Settings::enterMode, INT32_MIN, INT32_MAX>},
      {Property::kExcelStyle, Setting<&Settings::hasLines>},
      {Property::kFillColour, Setting<&Settings::fill>},
      {Property::kFmt, Format},
      {Property::kImpliedDecimal, [](PropertyCall& c) { c.Value(GridOf(c).impliesDecimals); }},
      {Property::kInsDelEnabled, Setting<&Settings::insertsAndDeletes>},
      {Property::kJoinColumns, [](PropertyCall& c) { JoinCells(c, true); }},
      {Property::kJoinRows, [](PropertyCall& c) { JoinCells(c, false); }},
      {Property::kLockColumns, LockColumns},
      {Property::kLockRows, LockRows},
      {Property::kMultiSelect, MultiSelect},
      {Property::kOverlapEnabled, Setting<&Settings::textRunsOn>},
      {Property::kResizable, Resizable},
      {Property::kRowHeight, RowHeight},
      {Property::kRowHiLight, RowHighlight},
      {Property::kRowPixels, RowPixels},
      {Property::kRowsHigh, RowsHigh},
      {Property::kScrollWheel, ScrollWheel},
      {Property::kSep, [](PropertyCall& c) { c.Value(GridOf(c).separator, false); }},
      {Property::kSepLoad, [](PropertyCall& c) { c.Value(GridOf(c).recordSeparator, false); }},
      {Property::kSignalOnExit, SignalOnExit},
      {Property::kSkipLockedCells, Setting<&Settings::skipLocked, 0, 3>},
      {Property::kSort, Sort},
      {Property::kSortCaseSensitive, Setting<&Settings::sortsByCase>},
      {Property::kSortColFmt, SortDates},
      {Property::kSortOnHdrClick, SortOnClick},
      {Property::kSortStyle, Setting<&Settings::emptyLast>},
      {Property::kSwapEnabled, Setting<&Settings::columnsCanMove>},
      {Property::kTabMode, TabMode},
      {Property::kTickPerUnit, Setting<&Settings::rulerUnit, INT32_MIN, INT32_MAX>},
      {Property::kTickPixels, Setting<&Settings::ruler, INT32_MIN, INT32_MAX>},
      {Property::kTrackColour, Setting<&Settings::track>},
  };
  entries.insert(entries.end(), std::begin(own), std::end(own));
}

void AddGridProperties(PropertyEntries& entries) {
  constexpr uint32_t kGridBit = 0x0400;
  AddGridCellProperties(entries);
  AddGridLayoutProperties(entries);
  // Assigns the class to all entries in the list, including those that were there before the call,
  // so it must run after both functions above and on a list that holds only properties of grids.
  for (PropertyEntry& entry : entries) entry.classes = kGridBit;
}

}  // namespace vlt::gui
