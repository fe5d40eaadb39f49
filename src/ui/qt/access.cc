/*
 * Describes lists and trees to screen readers, though their rows aren't widgets. Qt asks the
 * installed factory for an interface, and the widget supplies its own through HasAccess.
 * RowsAccess represents the whole list and creates a RowAccess for a row when it is first
 * requested. Both read the current rows through RowsOnDisplay on each call, so they keep no copy
 * that could become outdated.
 */
#include "ui/qt/access.h"

#include <QPointer>
#include <map>

#include "ui/qt/text.h"

namespace vlt::ui::qt {
namespace {

// Returns null for objects without HasAccess, so that Qt can look for an interface elsewhere.
QAccessibleInterface* Make(const QString&, QObject* object) {
  auto* own = dynamic_cast<HasAccess*>(object);
  return own ? own->NewAccess() : nullptr;
}

// Stands for an index, not for an entry: after the rows change, it describes whatever is at that
// index now.
class RowAccess : public PartAccess {
 public:
  RowAccess(QWidget* widget, RowsOnDisplay* rows, int row)
      : widget_(widget), rows_(rows), row_(row) {}

  bool isValid() const override {
    // widget_ becomes null when the widget is destroyed, so it is tested before the plain pointer
    // rows_ is used.
    const Rows* rows = widget_ ? rows_->ShownRows() : nullptr;
    return rows && row_ < rows->Count();
  }
  QAccessibleInterface* parent() const override {
    return QAccessible::queryAccessibleInterface(widget_);
  }

  QString text(QAccessible::Text kind) const override {
    if (!isValid() || kind != QAccessible::Name) return {};
    QStringList texts;
    // Column 0 is read even if no columns are defined.
    for (int column = 0; column < std::max(1, rows_->ColumnCount()); ++column)
      texts << ToQt(rows_->ShownRows()->Text(row_, column));
    // Empty cells would leave stray commas: "Bolt", "", "12" is read as "Bolt, 12".
    texts.removeAll("");
    return texts.join(", ");
  }
  QRect rect() const override { return isValid() ? rows_->RowPlace(row_) : QRect(); }
  QAccessible::Role role() const override {
    return isValid() && rows_->ShownRows()->IsTree() ? QAccessible::TreeItem
                                                     : QAccessible::ListItem;
  }
  QAccessible::State state() const override {
    QAccessible::State state;
    state.invalid = !isValid();
    // The calls below need existing rows, so an invalid row reports nothing else.
    if (state.invalid) return state;
    const Rows::Branch branch = rows_->ShownRows()->BranchOf(row_);
    state.focusable = state.selectable = true;
    state.selected = rows_->ShownRows()->IsSelected(row_);
    state.focused = widget_->hasFocus() && rows_->CurrentRow() == row_;
    state.expandable = branch != Rows::kLeaf;
    state.expanded = branch == Rows::kOpen;
    state.collapsed = branch == Rows::kClosed;
    return state;
  }
  int row() const { return row_; }

 private:
  QPointer<QWidget> widget_;
  RowsOnDisplay* const rows_;
  const int row_;
};

class RowsAccess : public QAccessibleWidget {
 public:
  RowsAccess(QWidget* widget, RowsOnDisplay* rows)
      : QAccessibleWidget(widget), widget_(widget), rows_(rows) {}
  ~RowsAccess() override {
    // The registered interfaces are held by Qt under their ids and must be deleted there.
    for (const auto& [row, id] : known_) QAccessible::deleteAccessibleInterface(id);
  }

  QAccessible::Role role() const override {
    const Rows* rows = rows_->ShownRows();
    return rows && rows->IsTree() ? QAccessible::Tree : QAccessible::List;
  }
  int childCount() const override { return rows_->ShownRows() ? rows_->ShownRows()->Count() : 0; }
  QAccessibleInterface* child(int row) const override {
    if (row < 0 || row >= childCount()) return nullptr;
    // A new entry is 0, meaning not registered yet. Later requests for the row return the same
    // interface. Entries stay when the list shrinks, but the range check above hides them.
    QAccessible::Id& id = known_[row];
    if (!id) id = QAccessible::registerAccessibleInterface(new RowAccess(widget_, rows_, row));
    return QAccessible::accessibleInterface(id);
  }
  int indexOfChild(const QAccessibleInterface* child) const override {
    auto* row = dynamic_cast<const RowAccess*>(child);
    return row ? row->row() : -1;
  }
  QAccessibleInterface* focusChild() const override {
    // If there is no current row, -1 makes child() return null.
    return widget_->hasFocus() ? child(rows_->CurrentRow()) : nullptr;
  }

 private:
  QWidget* const widget_;  // outlives this
  RowsOnDisplay* const rows_;
  mutable std::map<int, QAccessible::Id> known_;
};

}  // namespace

void OfferAccess() {
  // The static initialiser runs once, so repeated calls don't install the factory again.
  static const bool isInstalled = [] {
    QAccessible::installFactory(Make);
    return true;
  }();
  (void)isInstalled;
}

QAccessibleInterface* NewRowsAccess(QWidget* widget, RowsOnDisplay* rows) {
  return new RowsAccess(widget, rows);
}

void TellCurrentRow(QWidget* widget, int row) {
  // Does nothing if no accessibility client is active, or if there is no current row.
  if (!QAccessible::isActive() || row < 0) return;
  QAccessibleEvent event(widget, QAccessible::Focus);
  // Qt resolves this index through child() of the widget's interface, so the focus is reported for
  // the row and not for the whole list.
  event.setChild(row);
  QAccessible::updateAccessibility(&event);
}

}  // namespace vlt::ui::qt
