// Base of widgets that are aligned with the character cells of a text window: fields, lists and grids.
#pragma once

#include <QRect>
#include <vector>

class QWidget;

namespace vlt::ui::qt {

constexpr int kFieldFrame = 3;  // width of the frame outside the cells, in points

// The frame lies outside the cells, so that the contents begin on a column. Next to another such widget, and
// at the edge of the window, the frame is narrower.
class CellAligned {
 public:
  virtual ~CellAligned();
  void StandOn(const QRect& cells);

 protected:
  virtual void Fit() = 0;  // sets the geometry for the available room
  const QRect& cells() const { return cells_; }
  int RoomBeside(bool right) const;
  // For widgets of several lines, whose frame is also above and below the cells.
  QRect WithFrame() const;

 private:
  bool IsBeside(const CellAligned& other) const;

  QRect cells_;                       // empty: not on cells
  std::vector<CellAligned*> beside_;  // neighbours; each of them lists this widget too
};

}  // namespace vlt::ui::qt
