#include "ui/qt/on_cells.h"

#include <QWidget>
#include <algorithm>

namespace vlt::ui::qt {

const QWidget& OnCells::Self() const {
  return dynamic_cast<const QWidget&>(*this);
}

static int Between(const QRect& left, const QRect& right) {
  return right.left() - left.right() - 1;
}

bool OnCells::IsBeside(const OnCells& other) const {
  const QRect &own = cells_, &others = other.cells_;
  if (&other == this || own.isEmpty() || others.isEmpty()) return false;
  if (others.top() > own.bottom() || others.bottom() < own.top()) return false;
  const int gap = std::max(Between(own, others), Between(others, own));
  return gap >= 0 && gap < 2 * kFieldFrame;
}

std::vector<OnCells*> OnCells::Neighbours() const {
  std::vector<OnCells*> neighbours;
  for (QWidget* widget : Self().parentWidget()->findChildren<QWidget*>(Qt::FindDirectChildrenOnly))
    if (auto* other = dynamic_cast<OnCells*>(widget); other && IsBeside(*other))
      neighbours.push_back(other);
  return neighbours;
}

int OnCells::RoomBeside(bool right) const {
  for (const OnCells* other : Neighbours())
    if (right == (other->cells_.left() > cells_.left())) return 1;
  const int toEdge = right ? Self().parentWidget()->width() - cells_.right() - 1 : cells_.left();
  return toEdge < 0 ? kFieldFrame : std::min(toEdge, kFieldFrame);
}

// Those that it leaves have more room, those that it joins less.
void OnCells::StandOn(const QRect& cells) {
  std::vector<OnCells*> changed = Neighbours();
  cells_ = cells;
  Fit();
  for (OnCells* other : Neighbours()) changed.push_back(other);
  for (OnCells* other : changed) other->Fit();
}

}  // namespace vlt::ui::qt
