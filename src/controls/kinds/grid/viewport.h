// Which part of a sheet is in view, and where its cells stand there. Lengths are points from the upper left
// corner of the grid.
#pragma once

#include <vector>

#include "controls/kinds/grid/sheet.h"

namespace vlt::gui {

struct Lane {  // a column or row in view
  int index, from, size;
  int end() const { return from + size; }
};

class Viewport {
 public:
  explicit Viewport(const Sheet& sheet) : sheet_(sheet) {}

  Size size;                                          // of the whole grid
  int scrollBar = 16;                                 // how wide one is
  int headingWidth = 0, headingHeight = 0;            // 0: there are none
  int frame = 0;                                      // what the grid has on the left of its cells
  int start() const { return frame + headingWidth; }  // of the first column
  bool IsRowHeading(int x) const { return headingWidth > 0 && x < start(); }
  int lockedColumns = 0, lockedRows = 0;  // always in view, in front of the others
  int left = 0, top = 0;                  // the first ones behind those

  void LayOut();  // after any change; all below comes from there
  bool hasRightBar() const { return hasRightBar_; }
  bool hasLowerBar() const { return hasLowerBar_; }
  const std::vector<Lane>& columns() const { return columns_; }
  const std::vector<Lane>& rows() const { return rows_; }
  Box Body() const;  // without headings and bars

  // The cell below a point: -1 for headings, as many as there are beyond the last.
  Spot At(Point place) const;
  // A cell with all of its block. The whole may begin out of view; what can be seen of it is empty then.
  Box WholeBox(Spot at) const;
  Box SeenBox(Spot at) const;

  void Show(Spot at);  // scrolls until it is in view
  void ScrollTo(int column, int row);
  int lastLeft() const { return lastLeft_; }  // as far as one can scroll
  int lastTop() const { return lastTop_; }
  int RowsPerPage() const;  // of what scrolls
  int ColumnsPerPage() const;
  // The row that a key for pages leads to.
  int PageFrom(int row, bool up) const;

 private:
  int RoomAcross() const;  // for the columns that scroll
  int RoomDown() const;

  const Sheet& sheet_;
  bool hasRightBar_ = false, hasLowerBar_ = false;
  int lastLeft_ = 0, lastTop_ = 0;
  std::vector<Lane> columns_, rows_;
};

}  // namespace vlt::gui
