// What stands on the cells of a text window: fields, lists and grids.
#pragma once

#include <QRect>
#include <vector>

class QWidget;

namespace vlt::ui::qt {

constexpr int kFieldFrame = 3;  // how far a frame stands beside its cells

// Its frame stands beside them, so that what is in it begins on a column. Right beside another one, and at the edge
// of the window, there is less room.
class OnCells {
 public:
  virtual ~OnCells();
  void StandOn(const QRect& cells);

 protected:
  virtual void Fit() = 0;  // into the room that there is
  const QRect& cells() const { return cells_; }
  int RoomBeside(bool right) const;
  QRect WithFrame() const;  // of several lines, which leave no room for it

 private:
  bool IsBeside(const OnCells& other) const;

  QRect cells_;                   // empty: it stands elsewhere
  std::vector<OnCells*> beside_;  // each of them has this one there too
};

}  // namespace vlt::ui::qt
