/*
 * Calculates where a move from a cell ends, without changing the sheet. Searches start outside the
 * cell's block, so joined cells are left as a whole, and CanEnter decides which cells are usable.
 * NextStop can return nothing, whereas Beside and EndOfRow return the starting cell if they find
 * none.
 */
#include "controls/kinds/grid/moves.h"

namespace vlt::gui {
namespace {

// Locked buttons stay reachable even if locked cells are skipped. Hidden columns and rows never
// are.
bool CanEnter(const Sheet& sheet, CellPosition at, bool skipsLocked) {
  const bool isOpen =
      !skipsLocked || !sheet.IsLocked(at) || sheet.TypeOf(at).kind == CellType::kButton;
  return isOpen && sheet.WidthOf(at.column) > 0 && sheet.HeightOf(at.row) > 0;
}

// Searches a row for a usable cell, from that column on.
std::optional<CellPosition> Along(const Sheet& sheet, CellPosition at, int step, bool skipsLocked) {
  for (; at.column >= 0 && at.column < sheet.columnCount(); at.column += step)
    if (CanEnter(sheet, at, skipsLocked)) return at;
  return std::nullopt;
}

std::optional<CellPosition> InRowsBehind(const Sheet& sheet, CellPosition from, int step,
                                         int column, int direction, bool skipsLocked) {
  for (int row = from.row + step; row >= 0 && row < sheet.rowCount(); row += step)
    if (auto found = Along(sheet, {column, row}, direction, skipsLocked)) return found;
  return std::nullopt;
}

}  // namespace

std::optional<CellPosition> NextStop(const Sheet& sheet, CellPosition from, StopMode mode,
                                     bool back, bool skipsLocked) {
  const Block block = sheet.BlockOf(from);
  const int step = back ? -1 : 1;
  switch (mode) {
    case kNoStops:
      return std::nullopt;
    case kRowOnly:
    case kRowByRow: {
      // This column may be outside the sheet; Along then finds nothing. With 4 columns, going on
      // from column 3 starts at 4, so kRowByRow continues at column 0 of the next row.
      const int column = (back ? block.first : block.last).column + step;
      if (auto found = Along(sheet, {column, from.row}, step, skipsLocked)) return found;
      if (mode == kRowOnly) return std::nullopt;
      return InRowsBehind(sheet, from, step, back ? sheet.columnCount() - 1 : 0, step, skipsLocked);
    }
    case kDownwards:
      // Stops at locked cells too, and returns `from` if no usable cell follows.
      return Beside(sheet, from, 0, step, false);
    case kRowStarts: {
      const auto found = InRowsBehind(sheet, from, step, 0, 1, skipsLocked);
      return found ? found : CellPosition{0, from.row};
    }
  }
  return std::nullopt;
}

// `across` or `down` must be nonzero, otherwise the loop can't advance. From a block over columns
// 2 to 4, 1 starts at column 5 and -1 at column 1.
CellPosition Beside(const Sheet& sheet, CellPosition from, int across, int down, bool skipsLocked) {
  const Block block = sheet.BlockOf(from);
  CellPosition at = from;
  if (across) at.column = (across < 0 ? block.first : block.last).column + across;
  if (down) at.row = (down < 0 ? block.first : block.last).row + down;
  for (; sheet.IsBody(at); at.column += across, at.row += down)
    if (CanEnter(sheet, at, skipsLocked)) return at;
  return from;
}

CellPosition EndOfRow(const Sheet& sheet, CellPosition from, bool last, bool skipsLocked) {
  // Searches inwards from the end, past hidden cells.
  const CellPosition end{last ? sheet.columnCount() - 1 : 0, from.row};
  return Along(sheet, end, last ? -1 : 1, skipsLocked).value_or(from);
}

}  // namespace vlt::gui
