/*
 * Links widgets that stand side by side on the same rows, so that their frames can share the space
 * between them. StandOn replaces the links of one widget and then calls Fit on it, its former
 * neighbours and its new ones. An override of Fit asks RoomBeside how wide the frame may be.
 */
#include "ui/qt/on_cells.h"

#include <QWidget>
#include <algorithm>

namespace vlt::ui::qt {

CellAligned::~CellAligned() {
  for (CellAligned* other : beside_) std::erase(other->beside_, this);
}

static int Between(const QRect& left, const QRect& right) {
  return right.left() - left.right() - 1;
}

bool CellAligned::IsBeside(const CellAligned& other) const {
  const QRect &own = cells_, &others = other.cells_;
  if (&other == this || own.isEmpty() || others.isEmpty()) return false;
  if (others.top() > own.bottom() || others.bottom() < own.top()) return false;
  const int gap = std::max(Between(own, others), Between(others, own));
  // Below zero they overlap. With kFieldFrame 3, gaps of 0 to 5 count, since two full frames need
  // 6: cells that end at 79 and begin at 84 leave 4.
  return gap >= 0 && gap < 2 * kFieldFrame;
}

int CellAligned::RoomBeside(bool right) const {
  for (const CellAligned* other : beside_)
    if (right == (other->cells_.left() > cells_.left())) return 1;
  const int width = dynamic_cast<const QWidget&>(*this).parentWidget()->width();
  const int toEdge = right ? width - cells_.right() - 1 : cells_.left();
  return toEdge < 0 ? kFieldFrame : std::min(toEdge, kFieldFrame);
}

QRect CellAligned::WithFrame() const {
  QRect place = cells_.adjusted(-RoomBeside(false), -1, RoomBeside(true), 1);
  if (cells_.top() == 0) place.moveTop(0);  // at the upper edge of the window
  return place;
}

// Also adjusts the previous neighbours, which get more room, and the new ones, which get less.
void CellAligned::StandOn(const QRect& cells) {
  cells_ = cells;
  // Kept until after the search, because a former neighbour may get its full frame back.
  const std::vector<CellAligned*> left = std::exchange(beside_, {});
  for (CellAligned* other : left) std::erase(other->beside_, this);
  const QWidget& parent = *dynamic_cast<const QWidget&>(*this).parentWidget();
  for (QObject* widget : parent.children())
    if (auto* other = dynamic_cast<CellAligned*>(widget); other && IsBeside(*other)) {
      beside_.push_back(other);
      other->beside_.push_back(this);
    }
  Fit();
  for (CellAligned* other : left) other->Fit();
  for (CellAligned* other : beside_) other->Fit();
}

}  // namespace vlt::ui::qt
