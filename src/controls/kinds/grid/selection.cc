#include "controls/kinds/grid/selection.h"

#include <algorithm>
#include <utility>

namespace vlt::gui {

Block Selection::Area(Spot from, Spot to) const {
  Block area = Block{from, from}.Around({to, to});
  if (mode_ == kRows) area.first.column = 0, area.last.column = Sheet::kMostColumns;
  return area;
}

void Selection::Begin(Spot at) {
  if (mode_ == kNone) return;
  last_ = blocks_.size();
  anchor_ = at;
  blocks_.push_back(Area(at, at));
}

void Selection::Extend(Spot to) {
  if (!anchor_) return;
  blocks_.resize(last_);
  blocks_.push_back(Area(*anchor_, to));
}

bool Selection::Holds(Spot at) const {
  return std::any_of(blocks_.begin(), blocks_.end(),
                     [&](const Block& block) { return block.Holds(at); });
}

// Rows that still stand together stay one block.
void Selection::Follow(const std::vector<int>& next) {
  const int count = static_cast<int>(next.size());
  const std::vector<Block> before = std::exchange(blocks_, {});
  const size_t last = last_;
  for (size_t i = 0; i < before.size(); ++i) {
    if (i == last) last_ = blocks_.size();
    Block part = before[i];
    if (part.first.row < 0) {  // headings
      blocks_.push_back(part);
      continue;
    }
    std::vector<int> rows;
    for (int row = part.first.row; row <= std::min(part.last.row, count - 1); ++row)
      rows.push_back(next[static_cast<size_t>(row)]);
    std::sort(rows.begin(), rows.end());
    for (size_t from = 0, to; from < rows.size(); from = to) {
      for (to = from + 1; to < rows.size() && rows[to] == rows[to - 1] + 1;) ++to;
      part.first.row = rows[from];
      part.last.row = rows[to - 1];
      blocks_.push_back(part);
    }
  }
  if (anchor_ && anchor_->row >= 0 && anchor_->row < count)
    anchor_->row = next[static_cast<size_t>(anchor_->row)];
}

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
  const auto shared =
      std::adjacent_find(parts.begin(), parts.end(),
                         [](const Block& a, const Block& b) { return a.last.row >= b.first.row; });
  if (shared != parts.end()) return std::nullopt;
  return parts;
}

std::optional<Spot> Selection::First(const Sheet& sheet, Spot current) const {
  if (blocks_.empty()) return current;
  return Next(sheet, {sheet.columnCount(), -1});
}

// Row by row, but never through what lies between the blocks.
std::optional<Spot> Selection::Next(const Sheet& sheet, Spot behind) const {
  std::optional<Spot> next;
  for (const Block& block : blocks_) {
    const Block area = Inside(sheet, block);
    if (area.width() <= 0) continue;
    Spot at{std::max(behind.column + 1, area.first.column), std::max(behind.row, area.first.row)};
    if (behind.row < area.first.row) at.column = area.first.column;
    if (at.column > area.last.column) at = {area.first.column, at.row + 1};
    if (at.row > area.last.row) continue;
    if (!next || at.row < next->row || (at.row == next->row && at.column < next->column)) next = at;
  }
  return next;
}

// Programs ask for one after the other of thousands.
Spot Selection::At(const Sheet& sheet, Spot current, int index) const {
  if (blocks_.empty()) return index > 1 ? Spot() : current;
  int before = std::max(index, 1) - 1;
  if (const auto parts = InOrder(sheet)) {
    for (const Block& part : *parts) {
      if (before / part.width() < part.height())
        return {part.first.column + before % part.width(), part.first.row + before / part.width()};
      before -= part.width() * part.height();
    }
    return {};
  }
  std::optional<Spot> at = First(sheet, current);
  for (; at && before > 0; --before) at = Next(sheet, *at);
  return at.value_or(Spot());
}

int Selection::Count(const Sheet& sheet) const {
  if (blocks_.empty()) return 1;
  int count = 0;
  if (const auto parts = InOrder(sheet)) {
    for (const Block& part : *parts) count += part.width() * part.height();
  } else {
    for (auto at = First(sheet, {}); at; at = Next(sheet, *at)) ++count;
  }
  return count;
}

}  // namespace vlt::gui
