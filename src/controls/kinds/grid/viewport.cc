/*
 * Works out which columns and rows of a sheet are visible, where they lie, and how far the grid
 * can scroll. LayOut decides on the scroll bars, limits the scroll position and stores the visible
 * columns and rows as lanes. Hit testing, cell boxes and page sizes are then read from these
 * lanes, so they are right only if LayOut ran after the last change. Show and ScrollTo change just
 * the scroll position, and LayOut must follow them before the lanes match again.
 */
#include "controls/kinds/grid/viewport.h"

#include <algorithm>

namespace vlt::gui {
namespace {

// Both directions use the same functions. `sizeOf` returns the width of a column or the height of a row.

template <typename SizeOf>
int SumUp(int from, int to, int limit, SizeOf sizeOf) {  // stops when the sum exceeds the limit
  // The sum is exact only up to the limit. Beyond it, the result only tells that the limit is
  // exceeded, which saves measuring all rows of a long sheet.
  int sum = 0;
  for (int i = from; i < to && sum <= limit; ++i) sum += sizeOf(i);
  return sum;
}

// Returns the first index from which everything up to `last` fits into the room.
template <typename SizeOf>
int FirstBefore(int last, int room, SizeOf sizeOf) {
  // With sizes of 30, a room of 100 and `last` 9, the room shrinks to 70, 40 and 10, so the result
  // is 7. If not even `last` fits, it is returned anyway. For an empty sheet `last` is -1, and so
  // is the result.
  int first = last;
  for (int i = last; i >= 0 && (room -= sizeOf(i)) >= 0; --i) first = i;
  return first;
}

template <typename SizeOf>
std::vector<Lane> Lanes(int locked, int scrolled, int count, int from, int end, SizeOf sizeOf) {
  std::vector<Lane> lanes;
  for (int i = 0; i < count && from < end; ++i) {
    // After the locked part, the loop jumps to the scroll position: with 2 locked and 5 scrolled,
    // the indexes are 0, 1, 5, 6 and so on. The maximum prevents locked lanes from appearing
    // twice.
    if (i == locked) i = std::max(scrolled, locked);
    if (i >= count) break;
    const int size = sizeOf(i);
    // Hidden columns and rows have no size and get no lane, so no point can hit them. The last
    // lane may reach beyond `end`.
    if (size > 0) lanes.push_back({i, from, size});
    from += size;
  }
  return lanes;
}

int IndexAt(const std::vector<Lane>& lanes, int at, int start, int beyond) {
  if (at < start) return -1;
  for (const Lane& lane : lanes)
    if (at < lane.end()) return lane.index;
  return beyond;
}

struct Reach {
  int from = 0, size = 0;
};

// Returns the range from the first to the last index, including parts that are scrolled out at the start.
template <typename SizeOf>
Reach Whole(const std::vector<Lane>& lanes, int first, int last, SizeOf sizeOf) {
  // The first visible lane of the range serves as the anchor. Example: for the range 3 to 5 with
  // sizes of 20 and lane 4 at 100, the result begins at 80 and has the size 60. If no part is
  // visible, the result is empty.
  for (const Lane& lane : lanes) {
    if (lane.index < first || lane.index > last) continue;
    Reach whole{lane.from, 0};
    for (int i = first; i <= last; ++i) {
      if (i < lane.index) whole.from -= sizeOf(i);
      whole.size += sizeOf(i);
    }
    return whole;
  }
  return {};
}

Reach Seen(const std::vector<Lane>& lanes, int first, int last) {
  Reach seen;
  for (const Lane& lane : lanes) {
    if (lane.index < first || lane.index > last) continue;
    // Lanes are never empty, so a size of 0 means that none has been found yet.
    if (seen.size == 0) seen.from = lane.from;
    seen.size = lane.end() - seen.from;
  }
  return seen;
}

}  // namespace

// Each scroll bar takes room, which may make the other one necessary. The lower one is measured first,
// without the right one.
void Viewport::LayOut() {
  auto width = [&](int i) { return sheet_.WidthOf(i); };
  auto height = [&](int i) { return sheet_.HeightOf(i); };
  const int columns = sheet_.columnCount(), rows = sheet_.rowCount();
  const int across = size.width - start(), down = size.height - headingHeight;
  const int wide = SumUp(0, columns, across, width);
  const int taken = wide > across ? scrollBar : 0;
  hasRightBar_ = SumUp(0, rows, down - taken, height) > down - taken;
  // Example: columns of 95 fit into 100, but not beside a right bar of 16. A lower bar that is
  // added only here requires a right bar, so the right one needn't be measured again.
  hasLowerBar_ = wide + (hasRightBar_ ? scrollBar : 0) > across;

  // The order matters from here on: RoomAcross and RoomDown need the final bars and valid locked
  // counts, and the highest positions must not be below the locked counts, because clamp needs
  // ordered limits.
  lockedColumns = std::clamp(lockedColumns, 0, columns);
  lockedRows = std::clamp(lockedRows, 0, rows);
  lastLeft_ = std::max(lockedColumns, FirstBefore(columns - 1, RoomAcross(), width));
  lastTop_ = std::max(lockedRows, FirstBefore(rows - 1, RoomDown(), height));
  left = std::clamp(left, lockedColumns, lastLeft_);
  top = std::clamp(top, lockedRows, lastTop_);
  const Box body = Body();
  columns_ = Lanes(lockedColumns, left, columns, body.x, body.right(), width);
  rows_ = Lanes(lockedRows, top, rows, body.y, body.bottom(), height);
}

Box Viewport::Body() const {
  return {start(), headingHeight,
          std::max(0, size.width - start() - (hasRightBar_ ? scrollBar : 0)),
          std::max(0, size.height - headingHeight - (hasLowerBar_ ? scrollBar : 0))};
}

// May be negative if the locked columns are wider than the body. FirstBefore then returns its last
// index.
int Viewport::RoomAcross() const {
  int room = Body().width;
  for (int i = 0; i < lockedColumns; ++i) room -= sheet_.WidthOf(i);
  return room;
}

int Viewport::RoomDown() const {
  int room = Body().height;
  for (int i = 0; i < lockedRows; ++i) room -= sheet_.HeightOf(i);
  return room;
}

CellPosition Viewport::At(Point place) const {
  // Without row headings, a point on the frame counts as the first visible column and not as a
  // heading.
  return {IndexAt(columns_, headingWidth ? place.x : std::max(place.x, start()), start(),
                  sheet_.columnCount()),
          IndexAt(rows_, place.y, headingHeight, sheet_.rowCount())};
}

Box Viewport::WholeBox(CellPosition at) const {
  const Block block = sheet_.BlockOf(at);
  Reach across{0, start()}, down{0, headingHeight};
  if (at.column >= 0)
    across = Whole(columns_, std::max(block.first.column, 0), block.last.column,
                   [&](int i) { return sheet_.WidthOf(i); });
  if (at.row >= 0)
    down = Whole(rows_, std::max(block.first.row, 0), block.last.row,
                 [&](int i) { return sheet_.HeightOf(i); });
  return {across.from, down.from, across.size, down.size};
}

Box Viewport::SeenBox(CellPosition at) const {
  const Block block = sheet_.BlockOf(at);
  Reach across{0, start()}, down{0, headingHeight};
  if (at.column >= 0) across = Seen(columns_, block.first.column, block.last.column);
  if (at.row >= 0) down = Seen(rows_, block.first.row, block.last.row);
  const Box body = Body();
  // The last lane may extend below a scroll bar or out of the grid, so the box is cut at the edges
  // of the body.
  return Box{across.from, down.from, across.size, down.size}.Common(
      {0, 0, body.right(), body.bottom()});
}

void Viewport::Show(CellPosition at) {
  if (at.column >= lockedColumns) {
    const int first =
        FirstBefore(at.column, RoomAcross(), [&](int i) { return sheet_.WidthOf(i); });
    // Scrolls no further than necessary. If column 9 fits from 7 on, a position of 2 becomes 7, 8
    // stays, and 12 becomes 9. Locked cells and headings never cause scrolling.
    left = std::clamp(left, std::min(first, at.column), at.column);
  }
  if (at.row >= lockedRows) {
    const int first = FirstBefore(at.row, RoomDown(), [&](int i) { return sheet_.HeightOf(i); });
    top = std::clamp(top, std::min(first, at.row), at.row);
  }
}

void Viewport::ScrollTo(int column, int row) {
  // The locked count may have grown since the last LayOut, so the upper limit is raised to it if
  // necessary.
  left = std::clamp(column, lockedColumns, std::max(lockedColumns, lastLeft_));
  top = std::clamp(row, lockedRows, std::max(lockedRows, lastTop_));
}

int Viewport::RowsPerPage() const {
  const Box body = Body();
  // Counts only rows that are completely visible, but at least 1, so that a page is never empty.
  return std::max(1,
                  static_cast<int>(std::count_if(rows_.begin(), rows_.end(), [&](const Lane& row) {
                    return row.index >= lockedRows && row.end() <= body.bottom();
                  })));
}

int Viewport::ColumnsPerPage() const {
  const Box body = Body();
  return std::max(
      1, static_cast<int>(std::count_if(columns_.begin(), columns_.end(), [&](const Lane& column) {
        return column.index >= lockedColumns && column.end() <= body.right();
      })));
}

int Viewport::PageFrom(int row, bool up) const {
  const int step = up ? -1 : 1;
  int to = row, room = RoomDown();
  for (int i = row; i >= 0 && i < sheet_.rowCount() && (room -= sheet_.HeightOf(i)) >= 0; i += step)
    to = i;
  // With heights of 20 and a room of 100, Page Down leads from row 10 to row 14. If the row fills
  // the room alone, the loop stays on it, and this step moves on by one.
  if (to == row) to += step;
  return std::clamp(to, 0, std::max(0, sheet_.rowCount() - 1));
}

}  // namespace vlt::gui
