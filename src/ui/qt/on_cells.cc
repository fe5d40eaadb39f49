#include "ui/qt/on_cells.h"

#include <QWidget>
#include <algorithm>

namespace vlt::ui::qt {

const QWidget& OnCells::Self() const {
  return dynamic_cast<const QWidget&>(*this);
}

static QList<QWidget*> WidgetsBeside(const QWidget& widget) {
  return widget.parentWidget()->findChildren<QWidget*>(Qt::FindDirectChildrenOnly);
}

static int Between(const QRect& left, const QRect& right) {
  return right.left() - left.right() - 1;
}

bool OnCells::IsBeside(const OnCells& other) const {
  if (&other == this || other.cells.isEmpty()) return false;
  if (other.cells.top() > cells.bottom() || other.cells.bottom() < cells.top()) return false;
  const int gap = std::max(Between(cells, other.cells), Between(other.cells, cells));
  return gap >= 0 && gap < 2 * kFieldFrame;
}

int OnCells::RoomBeside(bool right) const {
  for (QWidget* widget : WidgetsBeside(Self())) {
    const auto* other = dynamic_cast<const OnCells*>(widget);
    if (other && IsBeside(*other) && right == (other->cells.left() > cells.left())) return 1;
  }
  const int toEdge = right ? Self().parentWidget()->width() - cells.right() - 1 : cells.left();
  return toEdge < 0 ? kFieldFrame : std::min(toEdge, kFieldFrame);
}

void OnCells::FitWithNeighbours() {
  Fit();
  for (QWidget* widget : WidgetsBeside(Self()))
    if (auto* other = dynamic_cast<OnCells*>(widget); other && IsBeside(*other)) other->Fit();
}

}  // namespace vlt::ui::qt
