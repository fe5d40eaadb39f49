// What a screen reader is told of controls that are drawn here. Each widget makes its own interface.
#pragma once

#include <QAccessibleWidget>

#include "ui/controls.h"

namespace vlt::ui::qt {

class HasAccess {
 public:
  virtual ~HasAccess() = default;
  virtual QAccessibleInterface* NewAccess() = 0;
};
// Has Qt ask the widgets. Called by whoever makes the first one.
void OfferAccess();

// A part of a widget, such as a row or a cell, that is no widget itself and has no parts.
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

// A list or tree whose rows are asked for one by one: a reader wants the one that people are at.
class RowsOnDisplay {
 public:
  virtual ~RowsOnDisplay() = default;
  virtual const Rows* ShownRows() const = 0;
  virtual int ColumnCount() const = 0;
  virtual int CurrentRow() const = 0;
  virtual QRect RowPlace(int row) const = 0;  // on the display
};
QAccessibleInterface* NewRowsAccess(QWidget* widget, RowsOnDisplay* rows);
void TellCurrentRow(QWidget* widget, int row);

}  // namespace vlt::ui::qt
