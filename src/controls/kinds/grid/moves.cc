#include "controls/kinds/grid/moves.h"

namespace vlt::gui {
namespace {

bool CanEnter(const Sheet& sheet, Spot at, bool skipsLocked) {
  const bool isOpen =
      !skipsLocked || !sheet.IsLocked(at) || sheet.TypeOf(at).kind == CellType::kButton;
  return isOpen && sheet.WidthOf(at.column) > 0 && sheet.HeightOf(at.row) > 0;
}

// Searches a row for a usable cell, from that column on.
std::optional<Spot> Along(const Sheet& sheet, Spot at, int step, bool skipsLocked) {
  for (; at.column >= 0 && at.column < sheet.columnCount(); at.column += step)
    if (CanEnter(sheet, at, skipsLocked)) return at;
  return std::nullopt;
}

std::optional<Spot> InRowsBehind(const Sheet& sheet, Spot from, int step, int column, int direction,
                                 bool skipsLocked) {
  for (int row = from.row + step; row >= 0 && row < sheet.rowCount(); row += step)
    if (auto found = Along(sheet, {column, row}, direction, skipsLocked)) return found;
  return std::nullopt;
}

}  // namespace

std::optional<Spot> NextStop(const Sheet& sheet, Spot from, StopMode mode, bool back,
                             bool skipsLocked) {
  const Block block = sheet.BlockOf(from);
  const int step = back ? -1 : 1;
  switch (mode) {
    case kNoStops:
      return std::nullopt;
    case kRowOnly:
    case kRowByRow: {
      const int column = (back ? block.first : block.last).column + step;
      if (auto found = Along(sheet, {column, from.row}, step, skipsLocked)) return found;
      if (mode == kRowOnly) return std::nullopt;
      return InRowsBehind(sheet, from, step, back ? sheet.columnCount() - 1 : 0, step, skipsLocked);
    }
    case kDownwards:
      return Beside(sheet, from, 0, step, false);
    case kRowStarts: {
      const auto found = InRowsBehind(sheet, from, step, 0, 1, skipsLocked);
      return found ? found : Spot{0, from.row};
    }
  }
  return std::nullopt;
}

Spot Beside(const Sheet& sheet, Spot from, int across, int down, bool skipsLocked) {
  const Block block = sheet.BlockOf(from);
  Spot at = from;
  if (across) at.column = (across < 0 ? block.first : block.last).column + across;
  if (down) at.row = (down < 0 ? block.first : block.last).row + down;
  for (; sheet.IsBody(at); at.column += across, at.row += down)
    if (CanEnter(sheet, at, skipsLocked)) return at;
  return from;
}

Spot EndOfRow(const Sheet& sheet, Spot from, bool last, bool skipsLocked) {
  const Spot end{last ? sheet.columnCount() - 1 : 0, from.row};
  return Along(sheet, end, last ? -1 : 1, skipsLocked).value_or(from);
}

}  // namespace vlt::gui
