/*
 * Stores the cells, headings, sizes and joined blocks of a grid and keeps them in step when
 * columns or rows change. A row holds cells only up to the last one needed so far, so column
 * operations skip rows that are too short, Find may return null, and Make fills the gap before a
 * write. Changes that shift or remove columns or rows also pass through ChangeJoined, which
 * adjusts or removes the blocks. The list of blocks must stay sorted by first row, because
 * JoinedAt searches it by bisection.
 */
#include "controls/kinds/grid/sheet.h"

#include <algorithm>
#include <numeric>

namespace vlt::gui {

Block Block::Around(Block other) const {
  return {{std::min(first.column, other.first.column), std::min(first.row, other.first.row)},
          {std::max(last.column, other.last.column), std::max(last.row, other.last.row)}};
}

// --- Column and row counts ---

void Sheet::SetColumnCount(int count) {
  const auto wanted = static_cast<size_t>(count);
  const size_t before = columns_.size();
  columns_.resize(wanted);
  for (size_t i = before; i < wanted; ++i) columns_[i].width = standard_.width;
  if (wanted >= before) return;
  // Cells beyond the new last column must go, or they would reappear when the count grows again.
  for (Row& row : rows_)
    if (row.cells.size() > wanted) row.cells.resize(wanted);
  ChangeJoined([&](Block& block) {
    block.last.column = std::min(block.last.column, count - 1);
    return block.first.column < count;
  });
}

void Sheet::SetRowCount(int count) {
  const auto wanted = static_cast<size_t>(count);
  const size_t before = rows_.size();
  // Makes room for at least twice the old count, so that adding rows one by one doesn't move all
  // rows each time: with no room left, going from 100 to 101 rows reserves 200.
  if (wanted > rows_.capacity()) rows_.reserve(std::max(wanted, before * 2));
  rows_.resize(wanted);
  for (size_t i = before; i < wanted; ++i) rows_[i].height = standard_.height;
  if (wanted >= before) return;
  ChangeJoined([&](Block& block) {
    block.last.row = std::min(block.last.row, count - 1);
    return block.first.row < count;
  });
}

// A joined block around the new column, or ending directly before it, is extended.
void Sheet::InsertColumn(int at) {
  columns_.insert(columns_.begin() + at, Column{.width = standard_.width});
  for (Row& row : rows_)
    if (row.cells.size() > static_cast<size_t>(at))
      row.cells.insert(row.cells.begin() + at, Cell());
  // With a block over columns 2 to 4, inserting at 2 shifts it to 3 to 5, and inserting at 5
  // extends it to 2 to 5. A block one column wide is never widened.
  ChangeJoined([&](Block& block) {
    if (block.first.column >= at)
      ++block.first.column, ++block.last.column;
    else if (block.last.column >= at - 1 && block.width() > 1)
      ++block.last.column;
    return true;
  });
}

void Sheet::InsertRow(int at) {
  rows_.insert(rows_.begin() + at, Row{.height = standard_.height});
  ChangeJoined([&](Block& block) {
    if (block.first.row >= at)
      ++block.first.row, ++block.last.row;
    else if (block.last.row >= at - 1 && block.height() > 1)
      ++block.last.row;
    return true;
  });
}

void Sheet::DeleteColumn(int at) {
  columns_.erase(columns_.begin() + at);
  for (Row& row : rows_)
    if (row.cells.size() > static_cast<size_t>(at)) row.cells.erase(row.cells.begin() + at);
  // A block over columns 2 to 4 becomes 2 to 3, whichever of its columns is deleted. If it had
  // only the deleted column, its last column now lies before its first, and it is removed.
  ChangeJoined([&](Block& block) {
    if (block.first.column > at) --block.first.column;
    if (block.last.column >= at) --block.last.column;
    return block.last.column >= block.first.column;
  });
}

void Sheet::DeleteRow(int at) {
  rows_.erase(rows_.begin() + at);
  ChangeJoined([&](Block& block) {
    if (block.first.row > at) --block.first.row;
    if (block.last.row >= at) --block.last.row;
    return block.last.row >= block.first.row;
  });
}

// Converts a list of old positions into the new position of each element.
static std::vector<int> Next(const std::vector<size_t>& places) {
  std::vector<int> next(places.size());
  // Places 2, 0, 1 mean that old element 2 now comes first, so the result is 1, 2, 0.
  for (size_t i = 0; i < places.size(); ++i) next[places[i]] = static_cast<int>(i);
  return next;
}

std::vector<int> Sheet::MoveColumn(int from, int to) {
  auto move = [&](auto& list) {
    const auto begin = list.begin();
    // Moving 1 to 3 turns A B C D into A C D B; moving 3 to 1 turns it into A D B C.
    if (from < to) {
      std::rotate(begin + from, begin + from + 1, begin + to + 1);
    } else {
      std::rotate(begin + to, begin + from, begin + from + 1);
    }
  };
  move(columns_);
  const auto needed = static_cast<size_t>(std::max(from, to)) + 1;
  for (Row& row : rows_) {
    // Such a row has no cells in the moved range, so nothing changes. Other short rows are first
    // filled up to the end of the range, because the rotation needs all its places.
    if (row.cells.size() <= static_cast<size_t>(std::min(from, to))) continue;
    if (row.cells.size() < needed) row.cells.resize(needed);
    move(row.cells);
  }
  // Rotating the numbers 0, 1, 2 and so on in the same way shows where each column came from. Next
  // turns this into where each one went.
  std::vector<size_t> places(columns_.size());
  std::iota(places.begin(), places.end(), 0);
  move(places);
  const std::vector<int> next = Next(places);
  ChangeJoined([&](Block& block) {
    // A wider block survives only if it lies wholly outside the moved range, since its columns
    // might otherwise no longer be adjacent.
    if (block.width() > 1)
      return block.last.column < std::min(from, to) || block.first.column > std::max(from, to);
    if (block.first.column >= 0)
      block.first.column = block.last.column = next[static_cast<size_t>(block.first.column)];
    return true;
  });
  return next;
}

// --- Cells ---

const Cell* Sheet::Find(CellPosition at) const {
  // Negative indexes lead to the headings. Other indexes must exist and aren't checked, except
  // that a column beyond the stored cells of its row gives null.
  if (at.row < 0)
    return at.column < 0 ? &corner_ : &columns_[static_cast<size_t>(at.column)].heading;
  const Row& row = rows_[static_cast<size_t>(at.row)];
  if (at.column < 0) return row.heading.get();
  const auto column = static_cast<size_t>(at.column);
  return column < row.cells.size() ? &row.cells[column] : nullptr;
}

Cell& Sheet::Make(CellPosition at) {
  if (at.row < 0) return at.column < 0 ? corner_ : columns_[static_cast<size_t>(at.column)].heading;
  Row& row = rows_[static_cast<size_t>(at.row)];
  if (at.column < 0) {
    if (!row.heading) row.heading = std::make_unique<Cell>();
    return *row.heading;
  }
  const auto column = static_cast<size_t>(at.column);
  if (column >= row.cells.size()) {
    // Room for the whole row at its first write avoids moving the cells again as further columns
    // are written.
    if (row.cells.empty()) row.cells.reserve(columns_.size());
    row.cells.resize(column + 1);
  }
  return row.cells[column];
}

const std::string& Sheet::ValueOf(CellPosition at) const {
  // Static, because a reference to it is returned.
  static const std::string kNothing;
  const Cell* cell = Find(at);
  return cell ? cell->value : kNothing;
}

void Sheet::Clear(CellPosition at) {
  // Find is asked first so that clearing doesn't create cells. The cell's own style goes too, so
  // the standard of its column applies again.
  if (Find(at)) Make(at) = Cell();
}

CellStyle& Sheet::OwnStyle(CellPosition at) {
  Cell& cell = Make(at);
  if (!cell.style) cell.style = std::make_unique<CellStyle>();
  return *cell.style;
}

void Sheet::Scale(Size from, Size to) {
  // Adding half the divisor rounds to the nearest point: from 8 to 10, a width of 50 becomes (500
  // + 4) / 8 = 63. Hidden sizes stay 0. The old character size must not be 0.
  auto across = [&](int& width) { width = (width * to.width + from.width / 2) / from.width; };
  auto down = [&](int& height) { height = (height * to.height + from.height / 2) / from.height; };
  across(standard_.width);
  down(standard_.height);
  for (Column& column : columns_) across(column.width);
  for (Row& row : rows_) down(row.height);
}

// --- Joined cells ---

template <typename Change>
void Sheet::ChangeJoined(Change change) {
  // The change is applied before the size is tested, so a block that has just shrunk to one cell
  // is dropped as well. The order of the list isn't restored here.
  std::erase_if(joined_, [&](Block& block) {
    return !change(block) || (block.width() == 1 && block.height() == 1);
  });
}

const Block* Sheet::JoinedAt(CellPosition at) const {
  // With tallest_ at 3 and the cell in row 10, the search begins with blocks that start in row 8
  // and ends after those that start in row 10.
  const auto from =
      std::lower_bound(joined_.begin(), joined_.end(), at.row - tallest_ + 1,
                       [](const Block& block, int row) { return block.first.row < row; });
  for (auto block = from; block != joined_.end() && block->first.row <= at.row; ++block)
    if (block->Holds(at)) return &*block;
  return nullptr;
}

Block Sheet::BlockOf(CellPosition at) const {
  const Block* block = JoinedAt(at);
  return block ? *block : Block{at, at};
}

CellPosition Sheet::FirstOf(CellPosition at) const {
  return BlockOf(at).first;
}

void Sheet::Join(Block block) {
  // Removes the blocks that share a cell with the new one, so that a cell belongs to one block at
  // most.
  std::erase_if(joined_, [&](const Block& other) {
    return other.first.column <= block.last.column && other.last.column >= block.first.column &&
           other.first.row <= block.last.row && other.last.row >= block.first.row;
  });
  // Joining a single cell therefore only separates the block it was in.
  if (block.width() == 1 && block.height() == 1) return;
  const auto place =
      std::upper_bound(joined_.begin(), joined_.end(), block,
                       [](const Block& a, const Block& b) { return a.first.row < b.first.row; });
  joined_.insert(place, block);
  // Not lowered when blocks are removed, which only makes JoinedAt begin its search earlier than
  // needed.
  tallest_ = std::max(tallest_, block.height());
}

void Sheet::Part(CellPosition at) {
  std::erase_if(joined_, [&](const Block& block) { return block.Holds(at); });
}

// --- Sorting ---

SortKey Sheet::KeyOf(CellPosition at, const SortOptions& options) const {
  const std::string& own = ValueOf(at);
  const std::string value = options.textOf && !own.empty() ? options.textOf(at) : own;
  // Covers empty values, for which textOf isn't called, and empty results of textOf. The rank is
  // -1 only when sorting upwards without emptyLast.
  if (value.empty()) return {.rank = options.emptyLast || options.downwards ? 1 : -1};
  return SortKeyOf(value, options.order);
}

bool Sheet::IsSorted(int column, const SortOptions& options) const {
  SortKey before;
  for (int row = 0; row < rowCount(); ++row) {
    SortKey key = KeyOf({column, row}, options);
    if (row > 0 && ComesBefore(key, before, options.downwards)) return false;
    before = std::move(key);
  }
  return true;
}

// Joined blocks move with their row. Blocks of several rows are separated.
std::vector<int> Sheet::Sort(int column, const SortOptions& options) {
  // All keys are built before any row moves, because KeyOf reads cells by their row.
  std::vector<SortKey> keys;
  keys.reserve(rows_.size());
  for (int row = 0; row < rowCount(); ++row) keys.push_back(KeyOf({column, row}, options));
  const std::vector<size_t> places = InOrder(keys, options.downwards);
  Rearrange(rows_, places);

  const std::vector<int> next = Next(places);
  ChangeJoined([&](Block& block) {
    // The rows of a taller block may end up apart. Blocks within the column headings, in row -1,
    // stay where they are.
    if (block.height() > 1) return false;
    if (block.first.row >= 0)
      block.first.row = block.last.row = next[static_cast<size_t>(block.first.row)];
    return true;
  });
  // The new row numbers may break the order that JoinedAt relies on.
  std::stable_sort(joined_.begin(), joined_.end(),
                   [](const Block& a, const Block& b) { return a.first.row < b.first.row; });
  return next;
}

}  // namespace vlt::gui
