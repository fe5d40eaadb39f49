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
