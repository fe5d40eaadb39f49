// The visible part of a sheet, and the positions of its cells. Lengths are in points from the upper left
// corner of the grid.
#pragma once

#include <vector>

#include "controls/kinds/grid/sheet.h"

namespace vlt::gui {

struct Lane {  // a visible column or row
  int index, from, size;
  int end() const { return from + size; }
};

class Viewport {
 public:
  explicit Viewport(const Sheet& sheet) : sheet_(sheet) {}

  Size size;                                // size of the whole grid
  int scrollBar = 16;                       // width of a scroll bar
  int headingWidth = 0, headingHeight = 0;  // 0: no headings
  // Width of the grid's frame on the left of the cells.
  int frame = 0;
  int start() const { return frame + headingWidth; }  // left edge of the first column
  bool IsRowHeading(int x) const { return headingWidth > 0 && x < start(); }
  int lockedColumns = 0, lockedRows = 0;  // always visible, before the scrolling ones
  int left = 0, top = 0;                  // the first visible column and row after the locked ones

  void LayOut();  // call it after any change; it updates everything below
  bool hasRightBar() const { return hasRightBar_; }
  bool hasLowerBar() const { return hasLowerBar_; }
  const std::vector<Lane>& columns() const { return columns_; }
  const std::vector<Lane>& rows() const { return rows_; }
  Box Body() const;  // without headings and scroll bars

  // Returns the cell at a point. -1: heading; the column or row count: beyond the last one.
  CellPosition At(Point place) const;
  // Returns the area of a cell with its whole block. It may begin outside the visible part. SeenBox returns
  // only the visible part, which may be empty.
  Box WholeBox(CellPosition at) const;
  Box SeenBox(CellPosition at) const;

  void Show(CellPosition at);  // scrolls to the cell
  void ScrollTo(int column, int row);
  int lastLeft() const { return lastLeft_; }  // the highest scroll positions
  int lastTop() const { return lastTop_; }
  int RowsPerPage() const;  // number of scrolling rows that are visible
  int ColumnsPerPage() const;
  // Returns the row to which Page Up or Page Down leads.
  int PageFrom(int row, bool up) const;

 private:
  int RoomAcross() const;  // available for the scrolling columns
  int RoomDown() const;

  const Sheet& sheet_;
  bool hasRightBar_ = false, hasLowerBar_ = false;
  int lastLeft_ = 0, lastTop_ = 0;
  std::vector<Lane> columns_, rows_;
};

}  // namespace vlt::gui
