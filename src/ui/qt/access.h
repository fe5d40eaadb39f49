// Accessibility: what screen readers learn about controls that are drawn here. Each widget creates its own
// interface.
#pragma once

#include <QAccessibleWidget>

#include "ui/controls.h"

namespace vlt::ui::qt {

class HasAccess {
 public:
  virtual ~HasAccess() = default;
  virtual QAccessibleInterface* NewAccess() = 0;
};
// Makes Qt ask the widgets for their interfaces. Call it before the first use.
void OfferAccess();

// Part of a widget, such as a row or a cell, that isn't a widget and has no children.
class PartAccess : public QAccessibleInterface {
 public:
  QObject* object() const override { return nullptr; }
  QWindow* window() const override { return parent()->window(); }
  QAccessibleInterface* child(int) const override { return nullptr; }
  QAccessibleInterface* childAt(int, int) const override { return nullptr; }
  int childCount() const override { return 0; }
  int indexOfChild(const QAccessibleInterface*) const override { return -1; }
  void setText(QAccessible::Text, const QString&) override {}
};

// A list or tree whose rows are created on request: a screen reader needs only the current one.
class RowsOnDisplay {
 public:
  virtual ~RowsOnDisplay() = default;
  virtual const Rows* ShownRows() const = 0;
  virtual int ColumnCount() const = 0;
  virtual int CurrentRow() const = 0;
  virtual QRect RowPlace(int row) const = 0;  // in screen coordinates
};
QAccessibleInterface* NewRowsAccess(QWidget* widget, RowsOnDisplay* rows);
void TellCurrentRow(QWidget* widget, int row);

}  // namespace vlt::ui::qt
