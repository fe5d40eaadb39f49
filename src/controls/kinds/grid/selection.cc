#include "controls/kinds/grid/selection.h"

#include <algorithm>

namespace vlt::gui {

Block Selection::Area(Spot from, Spot to) const {
  Block area = Block{from, from}.Around({to, to});
  if (mode_ == kRows) area.first.column = 0, area.last.column = Sheet::kMostColumns;
  return area;
}

void Selection::Begin(Spot at) {
  if (mode_ != kNone) blocks_.push_back({at, at, Area(at, at)});
}

void Selection::Extend(Spot to) {
  if (blocks_.empty()) return;
  Begun& last = blocks_.back();
  last.to = to;
  last.area = Area(last.from, to);
}

bool Selection::Holds(Spot at) const {
  return std::any_of(blocks_.begin(), blocks_.end(),
                     [&](const Begun& block) { return block.area.Holds(at); });
}

std::optional<Spot> Selection::Anchor() const {
  if (blocks_.empty()) return std::nullopt;
  return blocks_.back().from;
}

std::optional<Spot> Selection::First(const Sheet& sheet, Spot current) const {
  if (blocks_.empty()) return current;
  return Next(sheet, {sheet.columnCount(), -1});
}

// Row by row, but never through what lies between the blocks.
std::optional<Spot> Selection::Next(const Sheet& sheet, Spot behind) const {
  const int width = mode_ == kRows ? 1 : sheet.columnCount();
  std::optional<Spot> next;
  for (const Begun& block : blocks_) {
    const Block area{{std::max(block.area.first.column, 0), std::max(block.area.first.row, 0)},
                     {std::min(block.area.last.column, width - 1),
                      std::min(block.area.last.row, sheet.rowCount() - 1)}};
    if (area.width() <= 0) continue;
    Spot at{std::max(behind.column + 1, area.first.column), std::max(behind.row, area.first.row)};
    if (behind.row < area.first.row) at.column = area.first.column;
    if (at.column > area.last.column) at = {area.first.column, at.row + 1};
    if (at.row > area.last.row) continue;
    if (!next || at.row < next->row || (at.row == next->row && at.column < next->column)) next = at;
  }
  return next;
}

Spot Selection::At(const Sheet& sheet, Spot current, int index) const {
  std::optional<Spot> at = First(sheet, current);
  if (at && index > 1 && blocks_.size() == 1) {  // programs go through thousands of rows
    const int columns = mode_ == kRows ? 1 : sheet.columnCount();
    const int width = std::min(blocks_[0].area.last.column, columns - 1) - at->column + 1;
    const Spot found{at->column + (index - 1) % width, at->row + (index - 1) / width};
    const int last = std::min(blocks_[0].area.last.row, sheet.rowCount() - 1);
    return found.row <= last ? found : Spot();
  }
  for (; at && index > 1; --index) at = blocks_.empty() ? std::nullopt : Next(sheet, *at);
  return at.value_or(Spot());
}

int Selection::Count(const Sheet& sheet) const {
  if (blocks_.empty()) return 1;
  if (blocks_.size() == 1) {
    const Block& area = blocks_[0].area;
    const int width = mode_ == kRows ? 1
                                     : std::min(area.last.column, sheet.columnCount() - 1) -
                                           std::max(area.first.column, 0) + 1;
    const int height =
        std::min(area.last.row, sheet.rowCount() - 1) - std::max(area.first.row, 0) + 1;
    return std::max(width, 0) * std::max(height, 0);
  }
  int count = 0;
  for (auto at = Next(sheet, {sheet.columnCount(), -1}); at; at = Next(sheet, *at)) ++count;
  return count;
}

}  // namespace vlt::gui
