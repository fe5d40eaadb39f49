// Where keys lead from one cell of a sheet to the next. Hidden columns and rows are passed over, and a joined
// block counts as one cell.
#pragma once

#include <optional>

#include "controls/kinds/grid/sheet.h"

namespace vlt::gui {

// What 'TabMode and 'EnterMode say.
enum StopMode { kNoStops, kRowOnly, kRowByRow, kDownwards, kRowStarts };

// The next cell in which somebody can do something; nothing where the key leads out of the grid.
// `skipsLocked` leaves out locked cells that are no buttons.
std::optional<Spot> NextStop(const Sheet& sheet, Spot from, StopMode mode, bool back,
                             bool skipsLocked);

// One cell further for an arrow key, or `from` when there is none.
Spot Beside(const Sheet& sheet, Spot from, int across, int down, bool skipsLocked);
// The first or last cell of a row.
Spot EndOfRow(const Sheet& sheet, Spot from, bool last, bool skipsLocked);

}  // namespace vlt::gui
