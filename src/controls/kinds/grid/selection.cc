/*
 * Keeps the selected cells of a grid as a list of rectangles and walks through them row by row.
 * Begin sets the anchor and starts a block; Extend and ExtendSeen replace everything from last_
 * onwards, so one selection may consist of several blocks. Follow rebuilds the list after columns
 * or rows have moved. Blocks may reach beyond the sheet, so At, Count and Next cut them with
 * Inside. At and Count use arithmetic if InOrder succeeds, and go cell by cell otherwise.
 */
#include "controls/kinds/grid/selection.h"

#include <algorithm>
#include <utility>

namespace vlt::gui {

Block Selection::Area(CellPosition from, CellPosition to) const {
  Block area = Block{from, from}.Around({to, to});
  // Not tied to the present column count, so that columns added later are covered too.
  if (mode_ == kRows) area.first.column = 0, area.last.column = Sheet::kMostColumns;
  return area;
}

void Selection::Begin(CellPosition at) {
  if (mode_ == kNone) return;
  // Taken before the block is added, so that Extend drops this block but keeps the earlier ones.
  last_ = blocks_.size();
  anchor_ = at;
  blocks_.push_back(Area(at, at));
}

void Selection::Extend(CellPosition to) {
  if (!anchor_) return;
  blocks_.resize(last_);
  blocks_.push_back(Area(*anchor_, to));
}

bool Selection::Holds(CellPosition at) const {
  return std::any_of(blocks_.begin(), blocks_.end(),
                     [&](const Block& block) { return block.Holds(at); });
}

// Maps columns and rows to their new places, gathers these into runs, and adds a block for each
// pair of a column run and a row run. Negative indexes are headings and stay where they are.
void Selection::AddParts(const Block& block, const Place& column, const Place& row) {
  struct Run {
    int first, last;
  };
  const auto runs = [](int from, int to, const Place& place) {
    std::vector<Run> runs;
    for (int i = from; i <= to; ++i) {
      const std::optional<int> now = i < 0 ? i : place(i);
      if (!now) continue;
      // A new run starts one short, because the next line adds 1 in either case. If column 1 of 0
      // to 3 moves to 3, the places 0, 3, 1, 2 give the runs 0-0, 3-3 and 1-2.
      if (runs.empty() || runs.back().last + 1 != *now) runs.push_back({*now, *now - 1});
      ++runs.back().last;
    }
    // Sorting brings neighbours together that were found out of order: 0-0, 1-2 and 3-3 become the
    // single run 0-3.
    std::sort(runs.begin(), runs.end(), [](Run a, Run b) { return a.first < b.first; });
    size_t kept = 0;
    for (const Run& run : runs) {
      if (kept > 0 && runs[kept - 1].last + 1 == run.first)
        runs[kept - 1].last = run.last;
      else
        runs[kept++] = run;
    }
    runs.resize(kept);
    return runs;
  };
  // Blocks of whole rows keep their columns, as their last column is no index that could be looked
  // up.
  const std::vector<Run> columns = mode_ == kRows
                                       ? std::vector<Run>{{block.first.column, block.last.column}}
                                       : runs(block.first.column, block.last.column, column);
  for (const Run& down : runs(block.first.row, block.last.row, row))
    for (const Run& across : columns)
      blocks_.push_back({{across.first, down.first}, {across.last, down.last}});
}

void Selection::ExtendSeen(const Sheet& sheet, CellPosition to) {
  if (!anchor_) return;
  blocks_.resize(last_);
  const auto seen = [](int size, int index) {
    return size > 0 ? std::optional(index) : std::nullopt;
  };
  AddParts(
      Area(*anchor_, to), [&](int column) { return seen(sheet.WidthOf(column), column); },
      [&](int row) { return seen(sheet.HeightOf(row), row); });
}

void Selection::Follow(const Moved& moved) {
  const std::vector<Block> before = std::exchange(blocks_, {});
  const size_t last = last_;
  for (size_t i = 0; i < before.size(); ++i) {
    // Earlier blocks may have split or vanished, so last_ must be set to the first part of the
    // same block again.
    if (i == last) last_ = blocks_.size();
    AddParts(
        before[i],
        [&](int column) -> std::optional<int> {
          const auto to = moved({column, -1});
          return to ? std::optional(to->column) : std::nullopt;
        },
        [&](int row) -> std::optional<int> {
          const auto to = moved({-1, row});
          return to ? std::optional(to->row) : std::nullopt;
        });
  }
  // If the anchor's cell was deleted, Extend does nothing until the next Begin.
  if (anchor_) anchor_ = moved(*anchor_);
}

// Width or height is 0 or less if the block lies outside the sheet, so callers must check. Whole
// rows shrink to column 0.
Block Selection::Inside(const Sheet& sheet, const Block& block) const {
  const int width = mode_ == kRows ? 1 : sheet.columnCount();
  return {{std::max(block.first.column, 0), std::max(block.first.row, 0)},
          {std::min(block.last.column, width - 1), std::min(block.last.row, sheet.rowCount() - 1)}};
}

std::optional<std::vector<Block>> Selection::InOrder(const Sheet& sheet) const {
  std::vector<Block> parts;
  for (const Block& block : blocks_)
    if (const Block part = Inside(sheet, block); part.width() > 0 && part.height() > 0)
      parts.push_back(part);
  std::sort(parts.begin(), parts.end(),
            [](const Block& a, const Block& b) { return a.first.row < b.first.row; });
  // Comparing neighbours is enough: if each block ends above the next one, no two share a row.
  const auto shared =
      std::adjacent_find(parts.begin(), parts.end(),
                         [](const Block& a, const Block& b) { return a.last.row >= b.first.row; });
  if (shared != parts.end()) return std::nullopt;
  return parts;
}

std::optional<CellPosition> Selection::First(const Sheet& sheet, CellPosition current) const {
  if (blocks_.empty()) return current;
  return Next(sheet, {sheet.columnCount(), -1});
}

// Returns the next selected cell row by row, without the cells between the blocks.
std::optional<CellPosition> Selection::Next(const Sheet& sheet, CellPosition behind) const {
  std::optional<CellPosition> next;
  for (const Block& block : blocks_) {
    const Block area = Inside(sheet, block);
    if (area.width() <= 0) continue;
    // With columns 1 to 4, rows 2 to 5 and `behind` at column 4, row 2, column 5 is too far, so
    // the candidate is column 1, row 3.
    CellPosition at{std::max(behind.column + 1, area.first.column),
                    std::max(behind.row, area.first.row)};
    if (behind.row < area.first.row) at.column = area.first.column;
    if (at.column > area.last.column) at = {area.first.column, at.row + 1};
    if (at.row > area.last.row) continue;
    // Taking the nearest candidate returns a cell only once, even if several blocks hold it.
    if (!next || at.row < next->row || (at.row == next->row && at.column < next->column)) next = at;
  }
  return next;
}

// Fast if no blocks share a row, because programs read thousands of cells one by one.
CellPosition Selection::At(const Sheet& sheet, CellPosition current, int index) const {
  if (blocks_.empty()) return index > 1 ? CellPosition() : current;
  int before = std::max(index, 1) - 1;
  if (const auto parts = InOrder(sheet)) {
    for (const Block& part : *parts) {
      // With columns 1 to 3 from row 2, index 5 gives before = 4: column 1 + 4 % 3 = 2, row 2 + 4
      // / 3 = 3.
      if (before / part.width() < part.height())
        return {part.first.column + before % part.width(), part.first.row + before / part.width()};
      before -= part.width() * part.height();
    }
    return {};
  }
  std::optional<CellPosition> at = First(sheet, current);
  for (; at && before > 0; --before) at = Next(sheet, *at);
  return at.value_or(CellPosition());
}

int Selection::Count(const Sheet& sheet) const {
  if (blocks_.empty()) return 1;
  int count = 0;
  if (const auto parts = InOrder(sheet)) {
    for (const Block& part : *parts) count += part.width() * part.height();
  } else {
    // Blocks that share a row may overlap, so their sizes can't simply be added.
    for (auto at = First(sheet, {}); at; at = Next(sheet, *at)) ++count;
  }
  return count;
}

}  // namespace vlt::gui
