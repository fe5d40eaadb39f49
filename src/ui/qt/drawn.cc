// Controls that their owner draws, and their contents for screen readers.
#include <QAccessibleWidget>
#include <map>

#include "ui/qt/access.h"
#include "ui/qt/controls.h"
#include "ui/qt/text.h"

namespace vlt::ui::qt {
namespace {

// Accessibility of one cell. Created on request.
class CellAccess : public PartAccess, public QAccessibleTableCellInterface {
 public:
  // A Point is a column x and a row y; row -1 is the line of column headings.
  CellAccess(PaneWidget* pane, Point cell) : pane_(pane), cell_(cell) {}

  // Screen readers may hold a cell after the pane is gone or the table has shrunk, so methods that
  // read the table ask this first. Only upper bounds are tested, which lets headings pass: with 3
  // columns and 5 rows, {2, 4} and {2, -1} are valid, {2, 5} isn't.
  bool isValid() const override {
    if (!pane_ || !pane_->table) return false;
    const Size count = pane_->table->Count();
    return cell_.x < count.width && cell_.y < count.height;
  }
  QAccessibleInterface* parent() const override { return table(); }

  // Screen readers announce the value after the name, so the name doesn't include the cell's text.
  QString text(QAccessible::Text kind) const override {
    if (!isValid()) return {};
    const bool isName = kind == QAccessible::Name;
    if (!isName && kind != QAccessible::Value && kind != QAccessible::Description) return {};
    return ToQt(isName ? pane_->table->Name(cell_) : pane_->table->Text(cell_));
  }
  QRect rect() const override {
    if (!isValid()) return {};
    // PlaceOf counts from the pane's corner, while Qt expects screen coordinates here.
    const Box box = pane_->table->PlaceOf(cell_);
    return QRect(pane_->mapToGlobal(QPoint(box.x, box.y)), QSize(box.width, box.height));
  }
  QAccessible::Role role() const override {
    return cell_.y < 0 ? QAccessible::ColumnHeader : QAccessible::Cell;
  }
  QAccessible::State state() const override {
    QAccessible::State state;
    state.focusable = state.selectable = true;
    state.focused = state.selected = isSelected();
    state.invalid = !isValid();
    return state;
  }
  void* interface_cast(QAccessible::InterfaceType type) override {
    if (type != QAccessible::TableCellInterface) return nullptr;
    // The cast is needed: with two base classes, the interface part may lie at another address
    // than the object, and void* would hide the difference.
    return static_cast<QAccessibleTableCellInterface*>(this);
  }

  bool isSelected() const override { return isValid() && pane_->table->Current() == cell_; }
  QList<QAccessibleInterface*> columnHeaderCells() const override;
  QList<QAccessibleInterface*> rowHeaderCells() const override { return {}; }
  int columnIndex() const override { return cell_.x; }
  int rowIndex() const override { return cell_.y; }
  int columnExtent() const override { return 1; }
  int rowExtent() const override { return 1; }
  QAccessibleInterface* table() const override {
    return QAccessible::queryAccessibleInterface(pane_);
  }

 private:
  QPointer<PaneWidget> pane_;
  const Point cell_;
};

// Presents a pane as a table. Sizes and texts are read from pane_->table at each call, so no copy
// goes stale; without a table the counts are 0 and only child widgets remain.
class TableAccess : public QAccessibleWidget, public QAccessibleTableInterface {
 public:
  explicit TableAccess(PaneWidget* pane)
      : QAccessibleWidget(pane, QAccessible::Table), pane_(pane) {}
  ~TableAccess() override {
    // Registered interfaces belong to Qt and stay until they are deleted by id, so the cells would
    // otherwise outlive their table.
    for (const auto& [index, id] : known_) QAccessible::deleteAccessibleInterface(id);
  }

  void* interface_cast(QAccessible::InterfaceType type) override {
    if (type == QAccessible::TableInterface) return static_cast<QAccessibleTableInterface*>(this);
    return QAccessibleWidget::interface_cast(type);
  }

  // Children are the cells, row by row, then widgets on the pane, such as an editor.
  int childCount() const override { return CellCount() + QAccessibleWidget::childCount(); }
  QAccessibleInterface* child(int index) const override {
    if (index >= CellCount()) return QAccessibleWidget::child(index - CellCount());
    // With 3 columns and 2 rows, index 4 is column 1 of row 1, and index 6 is the first child
    // widget. An index from 0 up that gets here implies at least one column, so nothing is divided
    // by zero.
    return index < 0 ? nullptr : Cell({index % columnCount(), index / columnCount()});
  }
  int indexOfChild(const QAccessibleInterface* child) const override {
    if (auto* cell = dynamic_cast<const CellAccess*>(child))
      return cell->rowIndex() * columnCount() + cell->columnIndex();
    const int index = QAccessibleWidget::indexOfChild(child);
    // The -1 for an unknown child must stay negative: with 6 cells, adding them would give 5, the
    // last cell.
    return index < 0 ? index : index + CellCount();
  }
  QAccessibleInterface* focusChild() const override {
    const Point current = pane_->table ? pane_->table->Current() : Point{-1, -1};
    // If an editor on the pane has the focus, or no cell is current, the base class looks among
    // the child widgets.
    if (!pane_->hasFocus() || current.x < 0 || current.y < 0)
      return QAccessibleWidget::focusChild();
    return Cell(current);
  }

  QAccessibleInterface* caption() const override { return nullptr; }
  QAccessibleInterface* summary() const override { return nullptr; }
  // Row and column change places in the Point. The range isn't checked: a cell beyond the last row
  // or column is created, and its isValid() returns false.
  QAccessibleInterface* cellAt(int row, int column) const override { return Cell({column, row}); }
  int columnCount() const override { return pane_->table ? pane_->table->Count().width : 0; }
  int rowCount() const override { return pane_->table ? pane_->table->Count().height : 0; }
  QString columnDescription(int column) const override {
    return pane_->table ? ToQt(pane_->table->Text({column, -1})) : QString();
  }
  QString rowDescription(int row) const override { return QString::number(row + 1); }
  int selectedCellCount() const override { return static_cast<int>(selectedCells().size()); }
  QList<QAccessibleInterface*> selectedCells() const override {
    QAccessibleInterface* cell = focusChild();
    return cell ? QList<QAccessibleInterface*>{cell} : QList<QAccessibleInterface*>();
  }
  int selectedColumnCount() const override { return 0; }
  int selectedRowCount() const override { return 0; }
  QList<int> selectedColumns() const override { return {}; }
  QList<int> selectedRows() const override { return {}; }
  bool isColumnSelected(int) const override { return false; }
  bool isRowSelected(int) const override { return false; }
  bool selectRow(int) override { return false; }
  bool selectColumn(int) override { return false; }
  bool unselectRow(int) override { return false; }
  bool unselectColumn(int) override { return false; }
  void modelChange(QAccessibleTableModelChangeEvent*) override {}

 private:
  int CellCount() const { return columnCount() * rowCount(); }
  QAccessibleInterface* Cell(Point cell) const {
    // operator[] adds 0, which stands for no interface yet, and the reference stores the new id in
    // the map. Repeated requests therefore get the same object, and known_ lists what the
    // destructor has to delete.
    QAccessible::Id& id = known_[{cell.y, cell.x}];
    if (id == 0) id = QAccessible::registerAccessibleInterface(new CellAccess(pane_, cell));
    return QAccessible::accessibleInterface(id);
  }

  PaneWidget* const pane_;  // outlives this
  mutable std::map<std::pair<int, int>, QAccessible::Id> known_;
};

QList<QAccessibleInterface*> CellAccess::columnHeaderCells() const {
  if (cell_.y < 0) return {};
  return {table()->tableInterface()->cellAt(-1, cell_.x)};
}

QAccessibleInterface* MakeAccess(const QString&, QObject* object) {
  auto* pane = dynamic_cast<PaneWidget*>(object);
  // Null lets Qt go on to its other factories, for instance for panes that no QtDrawn has marked.
  // Qt keeps the interface once made, so the table must be set before the first request to be
  // presented as one.
  if (!pane || !pane->isDrawn) return nullptr;
  if (pane->table) return new TableAccess(pane);
  return new QAccessibleWidget(pane, QAccessible::Graphic);
}

// Wraps a QtPane and answers with its id. Fonts and colours are ignored because the owner draws
// the contents.
class QtDrawn : public DrawnView, public HasWidget {
 public:
  QtDrawn(EventQueue& queue, QWidget* parent, Box place)
      : queue_(queue), pane_(queue, parent, place) {
    // The static initialiser runs once for the whole program, so the factory isn't installed again
    // for each view.
    static const bool isInstalled = [] {
      QAccessible::installFactory(MakeAccess);
      return true;
    }();
    static_cast<PaneWidget&>(pane_.widget()).isDrawn = isInstalled;
    pane_.widget().setProperty(kViewId, pane_.id());
  }

  Id id() const override { return pane_.id(); }
  void Place(Box place) override { pane_.Place(place); }
  Box PlaceAround(Box cells) override {
    auto& widget = static_cast<PaneWidget&>(pane_.widget());
    widget.StandOn(ToQt(cells));
    const QRect place = widget.geometry();
    return {place.x(), place.y(), place.width(), place.height()};
  }
  void Change(const ViewState& state) override { pane_.Change(state); }
  Picture Capture() override { return pane_.Capture(); }
  void SetFont(const Font&) override {}
  void SetColours(const Colours&) override {}
  void SetTip(std::string_view tip) override { pane_.widget().setToolTip(TipToQt(tip)); }
  void SetSpoken(std::string_view name, std::string_view description) override {
    pane_.widget().setAccessibleName(ToQt(name));
    pane_.widget().setAccessibleDescription(ToQt(description));
  }
  QWidget& widget() override { return pane_.widget(); }

  Pane& pane() override { return pane_; }
  std::unique_ptr<ControlMaker> MakerInside() override {
    // The pane becomes the Qt parent, so the new controls lie on it and TableAccess lists them
    // after the cells.
    return std::make_unique<QtMaker>(queue_, &pane_.widget());
  }
  void SetCells(const Cells* cells) override {
    // Only the pointer is kept: the cells must live until the pane is gone or another value is set
    // here.
    static_cast<PaneWidget&>(pane_.widget()).table = cells;
  }
  void Drop(Point at) override {
    NoteDrop(queue_, id(), pane_.widget().mapToGlobal(QPoint(at.x, at.y)));
  }
  void TakeNoKeys() override { pane_.widget().setFocusPolicy(Qt::NoFocus); }
  // Call this after the table's current cell has changed, because Current() is read here.
  void CurrentChanged() override {
    if (pane_.widget().hasFocus()) KeepKeyboardInView(pane_.widget());
    if (!QAccessible::isActive()) return;
    auto& widget = static_cast<PaneWidget&>(pane_.widget());
    const Point current = widget.table->Current();
    if (current.x < 0 || current.y < 0) return;
    QAccessibleEvent event(&widget, QAccessible::Focus);
    // This must count row by row like TableAccess::child, or the screen reader would announce
    // another cell: with 3 columns, column 1 of row 2 is 7.
    event.setChild(current.y * widget.table->Count().width + current.x);
    QAccessible::updateAccessibility(&event);
  }

 private:
  EventQueue& queue_;
  QtPane pane_;
};

}  // namespace

std::unique_ptr<DrawnView> QtMaker::NewDrawn(Box place) {
  return std::make_unique<QtDrawn>(queue_, parent_, place);
}

}  // namespace vlt::ui::qt
