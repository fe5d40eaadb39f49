// Finds the next cell for a key. Hidden columns and rows are skipped, and a joined block counts as one cell.
#pragma once

#include <optional>

#include "controls/kinds/grid/sheet.h"

namespace vlt::gui {

// Values of 'TabMode and 'EnterMode.
enum StopMode { kNoStops, kRowOnly, kRowByRow, kDownwards, kRowStarts };

// Returns the next cell that the user can change, or nothing if the key leaves the grid. `skipsLocked`: skips
// locked cells, except buttons.
std::optional<CellPosition> NextStop(const Sheet& sheet, CellPosition from, StopMode mode,
                                     bool back, bool skipsLocked);

// Returns the next cell for an arrow key, or `from` if there is none.
CellPosition Beside(const Sheet& sheet, CellPosition from, int across, int down, bool skipsLocked);
// Returns the first or last cell of a row.
CellPosition EndOfRow(const Sheet& sheet, CellPosition from, bool last, bool skipsLocked);

}  // namespace vlt::gui
