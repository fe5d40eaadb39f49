// Lists, list views and trees. Only visible rows are requested, when they are painted, so a list of a hundred
// thousand rows costs no more than one of ten.
#include <QAbstractScrollArea>
#include <QApplication>
#include <QHeaderView>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QScreen>
#include <QScrollBar>
#include <QStyleOptionViewItem>

#include "ui/qt/access.h"
#include "ui/qt/controls.h"
#include "ui/qt/on_cells.h"
#include "ui/qt/parts.h"
#include "ui/qt/text.h"

namespace vlt::ui::qt {
namespace {

// Any positive value puts the heading on the right, so a column aligned by decimal point (2) has
// its heading there too.
Qt::Alignment SideOf(int align) {
  return align < 0 ? Qt::AlignLeft : align ? Qt::AlignRight : Qt::AlignHCenter;
}

// kGrip is how far from a column's edge, to either side, the mouse still takes hold of it.
constexpr int kMargin = 3, kGrip = 4;

// The widget behind both ordinary and drop-down lists; a drop-down list is one for which
// isWindow() is true. The vertical scroll bar counts rows, so its value is the first visible row,
// while the horizontal one counts pixels. The public fields are plain data: whoever changes the
// rows, columns or look must call Update() afterwards. User actions aren't handled here but go to
// the queue as events.
class RowsWidget : public QAbstractScrollArea,
                   public HasAccess,
                   public RowsOnDisplay,
                   public CellAligned {
 public:
  RowsWidget(EventQueue& queue, Id id, QWidget* parent)
      : QAbstractScrollArea(parent), queue_(queue), id_(id) {
    OfferAccess();
    viewport()->setBackgroundRole(QPalette::Base);
    // Moves must arrive with no button pressed as well, for rowUnderMouse and for the cursor over
    // column edges.
    viewport()->setMouseTracking(true);
    horizontalScrollBar()->setSingleStep(16);
  }

  // Not owned. Null counts as an empty list, but TextPlace needs it to be set.
  const Rows* rows = nullptr;
  RowsLook look;
  std::vector<Column> columns;
  bool showsHeadings = false;
  int current = -1;

  // On the lines of a text window the given height holds exactly, even for a taller font.
  // Elsewhere it is a minimum, and 0 leaves the choice to the font: with letters 17 high, 20 gives
  // 20, 12 gives 17 and 0 gives 19.
  int LineHeight() const {
    const int letters = fontMetrics().height();
    return look.onColumns    ? look.lineHeight
           : look.lineHeight ? std::max(look.lineHeight, letters)
                             : letters + 2;
  }
  // Distance between a text and the edges of its column. On the lines of a text window it is 0, so that texts
  // begin on the window's columns.
  int Margin() const { return look.onColumns ? 0 : kMargin; }
  // Room between the viewport's left edge and the first cell's text. The frame already takes part
  // of beside_, so its width is subtracted.
  int Beside() const { return look.onColumns ? std::max(beside_ - frameWidth(), 0) : kMargin; }
  int RowHeight() const {
    constexpr int kAround = 2;
    const int lines = (columns.empty() ? 1 : columns.back().line + 1) * LineHeight();
    const int picture = rows ? rows->PictureHeight() : 0;
    return picture ? std::max(lines, picture + kAround) : lines;
  }
  int HeadingHeight() const { return showsHeadings ? fontMetrics().height() + 8 : 0; }
  int Count() const { return rows ? rows->Count() : 0; }
  // Counts whole rows only, but at least one, so that a very low list still shows and scrolls
  // something.
  int VisibleRows() const {
    return std::max(1, (viewport()->height() - HeadingHeight()) / RowHeight());
  }
  int ShownWidth(const Column& column) const { return static_cast<int>(column.width * squeezed_); }
  // The last column of each line is stretched to the right edge unless it keeps its width. In a
  // viewport 300 wide, columns of 100 and 120 are shown as 100 and 200. Without columns the only
  // cell takes all the room.
  int WidthOf(size_t column) const {
    const int wanted = columns.empty() ? 0 : ShownWidth(columns[column]);
    const bool isLast =
        column + 1 >= columns.size() || columns[column + 1].line != columns[column].line;
    if (!columns.empty() && columns[column].keepsWidth) return wanted;
    const int outside = look.onColumns ? 2 * Beside() : 0;  // room beside the cells
    return isLast ? std::max(wanted, viewport()->width() - outside - LeftOf(column)) : wanted;
  }

  // Adjusts the scroll bars. Each bar takes room, which may make the other one necessary.
  void Update() {
    // Setting a range can show or hide a bar, which resizes the viewport and calls Update again
    // through resizeEvent. The inner call has nothing to add, since everything is computed from
    // maximumViewportSize.
    if (std::exchange(isFitting_, true)) return;
    // Must come before the measuring, because LeftOf applies this factor and would otherwise carry
    // over the last narrowing.
    squeezed_ = 1;
    int width = 0;
    // Finds the widest line; LeftOf adds up only the columns on the same line.
    for (size_t i = 0; i < columns.size(); ++i)
      width = std::max(width, LeftOf(i) + columns[i].width);
    const int bar = verticalScrollBar()->sizeHint().width();
    const QSize room = maximumViewportSize();
    auto rowsIn = [&](int height) { return std::max(1, (height - HeadingHeight()) / RowHeight()); };
    const bool isLevel = width > room.width();
    const int visible = rowsIn(room.height() - (isLevel ? bar : 0));
    // Example: in a room 300 wide with columns adding up to 300 and a vertical bar of 15, `across`
    // is 285. No horizontal bar is needed, so squeezed_ becomes 0.95 and a column of 100 is shown
    // 95 wide.
    const int across = std::max(room.width() - (Count() > visible ? bar : 0), 0);
    // Columns that exactly fill the list are narrowed to make room for the vertical scroll bar.
    if (!isLevel && width > across) squeezed_ = static_cast<double>(across) / width;
    horizontalScrollBar()->setRange(0, isLevel ? width - across : 0);
    horizontalScrollBar()->setPageStep(across);
    // At the largest value the last row is at the bottom: 50 rows of which 20 fit give a range of
    // 0 to 30.
    verticalScrollBar()->setRange(0, std::max(0, Count() - visible));
    verticalScrollBar()->setPageStep(visible);
    viewport()->update();
    isFitting_ = false;
  }
  // The branch marks grow with the font.
  int BranchWidth() const {
    constexpr int kLeast = 16;
    return std::max(kLeast, fontMetrics().height() * 3 / 4);
  }
  // Returns the place of the text in a row's first column.
  QRect TextPlace(int row) const {
    // Rows above the first visible one get a place above the viewport; nothing is clipped here.
    const int y = HeadingHeight() + (row - verticalScrollBar()->value()) * RowHeight();
    const int width = columns.size() > 1 ? WidthOf(0) : viewport()->width();
    QRect place(Beside() - horizontalScrollBar()->value(), y, width - 2 * Margin(), RowHeight());
    // setLeft keeps the right edge, so each indentation makes the place narrower. Even the top
    // level is indented by one branch, which holds its mark: depth 2 with branches of 16 gives 48.
    if (rows->IsTree()) place.setLeft(place.left() + (rows->Depth(row) + 1) * BranchWidth());
    for (const Picture& picture : {rows->StatePicture(row), rows->Icon(row)})
      if (!picture.IsEmpty()) place.setLeft(place.left() + WidthOf(picture) + kMargin);
    return place;
  }
  // Returns -1 in the strip below the last visible row, which is too low for another row.
  int RowAt(QPoint place) const {
    const int y = place.y() - HeadingHeight(), line = y / RowHeight();
    const int row = verticalScrollBar()->value() + line;
    const bool isRow = y >= 0 && line < VisibleRows() && row < Count();
    return isRow && viewport()->rect().contains(place) ? row : -1;
  }
  QAccessibleInterface* NewAccess() override { return NewRowsAccess(this, this); }
  const Rows* ShownRows() const override { return rows; }
  int ColumnCount() const override { return static_cast<int>(columns.size()); }
  int CurrentRow() const override { return current; }
  // Reports the current row where a text field would report its cursor, so that input methods find
  // it. RowPlace answers in screen coordinates, hence the way back to the widget's own.
  QVariant inputMethodQuery(Qt::InputMethodQuery query) const override {
    if (query != Qt::ImCursorRectangle || current < 0)
      return QAbstractScrollArea::inputMethodQuery(query);
    const QRect place = RowPlace(current);
    return QRect(mapFromGlobal(place.topLeft()), place.size());
  }
  // The whole row in screen coordinates, regardless of horizontal scrolling. A row that is
  // scrolled away gets a place outside the viewport.
  QRect RowPlace(int row) const override {
    const int y = HeadingHeight() + (row - verticalScrollBar()->value()) * RowHeight();
    return {viewport()->mapToGlobal(QPoint(0, y)), QSize(viewport()->width(), RowHeight())};
  }
  void Fit() override {
    beside_ = RoomBeside(false);
    setGeometry(WithFrame());
  }

  // The row at the last mouse position, or -1 where there is none or once the mouse has left.
  int rowUnderMouse = -1;
  bool allowsDrag = false, scrollsByWheel = true;
  // Scrolls no further than needed. With rows 10 to 14 visible, row 8 becomes the first one, and
  // row 17 the last one by scrolling to 13. The scroll bar clamps values, so its range must be up
  // to date.
  void BringIntoView(int row) {
    QScrollBar* bar = verticalScrollBar();
    if (row < bar->value()) bar->setValue(row);
    if (row >= bar->value() + VisibleRows()) bar->setValue(row - VisibleRows() + 1);
  }

 protected:
  // Qt then doesn't use Tab to move the focus but delivers it like other keys.
  bool focusNextPrevChild(bool) override { return false; }
  // Handles a click outside a drop-down list, which only closes the list. QAbstractScrollArea would ignore
  // it.
  bool event(QEvent* event) override {
    // This event paints only the frame; the viewport's own painting goes to paintEvent. The edge
    // is drawn after the base class so that it lies over the style's frame.
    if (event->type() == QEvent::Paint && frameWidth() > 0) {
      const bool done = QAbstractScrollArea::event(event);
      QPainter painter(this);
      const bool isFocused = hasFocus() && !isWindow();
      DrawEdge(painter, rect(),
               isFocused ? palette().color(QPalette::Highlight) : EdgeColour(palette()));
      return done;
    }
    // The cast further down relies on the order of these tests: only a press is known to be a
    // QMouseEvent.
    const bool isPress = event->type() == QEvent::MouseButtonPress;
    if (!isWindow() || !isPress ||
        rect().contains(static_cast<QMouseEvent*>(event)->position().toPoint()))
      return QAbstractScrollArea::event(event);
    // Leads to hideEvent, which reports kClosed.
    hide();
    return true;
  }
  void resizeEvent(QResizeEvent*) override { Update(); }
  void wheelEvent(QWheelEvent* event) override {
    if (scrollsByWheel) QAbstractScrollArea::wheelEvent(event);
  }
  void hideEvent(QHideEvent*) override {  // a drop-down list is hidden by a click elsewhere
    if (isWindow()) queue_.Add({.kind = Event::kClosed, .source = id_});
  }
  // The bars' steps differ in unit, rows against pixels, so everything is repainted instead of
  // moved. Horizontal scrolling is reported too, with an unchanged first row.
  void scrollContentsBy(int, int) override {
    viewport()->update();
    queue_.Add({.kind = Event::kScrolled, .source = id_, .code = verticalScrollBar()->value()});
  }

  void paintEvent(QPaintEvent* event) override {
    QPainter painter(viewport());
    painter.fillRect(event->rect(), palette().brush(QPalette::Base));
    const int first = verticalScrollBar()->value();
    const int height = RowHeight();
    int y = HeadingHeight();
    // Rows that aren't completely visible are omitted.
    const int end = std::min(Count(), first + VisibleRows());
    // y advances for skipped rows as well, so a partial repaint puts each row at its usual place.
    for (int row = first; row < end; ++row, y += height)
      if (event->rect().intersects(QRect(0, y, viewport()->width(), height)))
        PaintRow(painter, row, y);
    if (showsHeadings) PaintHeadings(painter);
  }

  void mousePressEvent(QMouseEvent* event) override { Press(*event, false); }
  // Qt sends an ordinary press before this one, so a double click on a row arrives as two events,
  // of which only the second has `twice` set.
  void mouseDoubleClickEvent(QMouseEvent* event) override { Press(*event, true); }
  void leaveEvent(QEvent*) override { rowUnderMouse = -1; }
  // Three cases in order: rows being dragged, a column being sized, and a mouse that merely moves
  // and shows by its cursor where a column can be sized.
  void mouseMoveEvent(QMouseEvent* event) override {
    rowUnderMouse = RowAt(event->position().toPoint());
    if (allowsDrag && event->buttons() & Qt::LeftButton && sized_ < 0) {
      const QPoint way = event->position().toPoint() - pressedAt_;
      // Once the distance has been reached it remains a drag, even if the mouse returns to where
      // it was pressed. A press on an unselected row has already been reported by then and can
      // still become a drag.
      isDragging_ = isDragging_ || way.manhattanLength() >= QApplication::startDragDistance();
      if (isDragging_) viewport()->setCursor(Qt::DragMoveCursor);
      return;
    }
    const int x = static_cast<int>(event->position().x()) + horizontalScrollBar()->value();
    if (sized_ >= 0) {
      Column& column = columns[static_cast<size_t>(sized_)];
      // With the column's left edge at 100, the mouse at 180 makes it 80 wide, and at 90 it stops
      // at the minimum of 8.
      column.width = std::max(8, x - LeftOf(static_cast<size_t>(sized_)));
      Update();
      queue_.Add({.kind = Event::kColumnSized, .source = id_, .code = sized_, .x = column.width});
      return;
    }
    const bool onEdge = event->position().y() < HeadingHeight() && EdgeAt(x) >= 0;
    viewport()->setCursor(onEdge ? Qt::SplitHCursor : Qt::ArrowCursor);
  }
  void mouseReleaseEvent(QMouseEvent* event) override {
    sized_ = -1;
    // The held pick is cleared in either case but reported only without a drag, so that dragging
    // several selected rows leaves them selected.
    const std::optional<Event> held = std::exchange(heldPick_, std::nullopt);
    if (!std::exchange(isDragging_, false)) {
      if (held) queue_.Add(*held);
      return;
    }
    viewport()->unsetCursor();
    NoteDrop(queue_, id_, event->globalPosition().toPoint());
  }

 private:
  int LeftOf(size_t column) const {
    int left = 0;
    for (size_t i = 0; i < column; ++i)
      if (columns[i].line == columns[column].line) left += ShownWidth(columns[i]);
    return left;
  }
  // Converts from the picture's own pixels: 32 at scale 2 take 16.
  static int WidthOf(const Picture& picture) {
    return static_cast<int>(picture.width / picture.scale);
  }
  // Looks for a column's right edge near x, which includes the horizontal scrolling. For an edge
  // at 100, x may be 96 to 104. Where two edges are close together, the first column wins.
  int EdgeAt(int x) const {
    for (size_t i = 0; i < columns.size(); ++i)
      if (std::abs(LeftOf(i) + ShownWidth(columns[i]) - x) <= kGrip) return static_cast<int>(i);
    return -1;
  }

  Colours OfState(Colours set) const { return isEnabled() ? set : Paled(set); }

  // A selected row loses its own colours and those of its parts, so that its text stays legible on
  // the selection's background. The selection looks idle without the focus, except in a drop-down
  // list.
  void PaintRow(QPainter& painter, int row, int y) {
    const QRect whole(0, y, viewport()->width(), RowHeight());
    const bool selected = rows->IsSelected(row);
    const Colours own = OfState(rows->ColoursOf(row));
    const bool isIdle = !hasFocus() && !isWindow();
    if (selected) {
      painter.fillRect(whole,
                       isIdle ? IdleSelection(palette()) : palette().color(QPalette::Highlight));
    } else if (own.behind) {
      painter.fillRect(whole, ToQt(*own.behind));
    }
    painter.setPen(!selected ? (own.text ? ToQt(*own.text) : palette().color(QPalette::Text))
                   : isIdle  ? IdleSelectionText(palette())
                             : palette().color(QPalette::HighlightedText));
    // Set again after each column, because drawing a branch or a text may leave another pen
    // behind.
    const QPen usual = painter.pen();
    // Without columns the loop still runs once, for a single cell as wide as the viewport.
    for (size_t i = 0; i < std::max<size_t>(columns.size(), 1); ++i) {
      const int width = columns.empty() ? viewport()->width() : WidthOf(i);
      // The margin subtracted here is added again for the cell. Outside text windows, an
      // unscrolled column that starts at 50 and is 100 wide gets x = 50 and a cell from 53 that is
      // 94 wide.
      const int x =
          (columns.empty() ? 0 : LeftOf(i)) - horizontalScrollBar()->value() + Beside() - Margin();
      const int line = columns.empty() ? 0 : columns[i].line;
      // With a single line the cell is as high as the row, so that the text is centred beside a
      // taller picture.
      const bool isOnly = columns.empty() || columns.back().line == 0;
      const int height = isOnly ? RowHeight() : LineHeight();
      QRect cell(x + Margin(), y + line * height, width - 2 * Margin(), height);
      // Moves the cell's left edge, so it must come before the text is painted.
      if (i == 0) PaintBranch(painter, row, cell);
      const int column = static_cast<int>(i);
      PaintText(painter, cell, columns.empty() ? Column() : columns[i],
                ToQt(rows->Text(row, column)),
                selected ? std::vector<ColouredPart>() : rows->PartsOf(row, column));
      painter.setPen(usual);
    }
    if (row != current || !hasFocus()) return;
    QStyleOptionFocusRect focus;
    focus.initFrom(this);
    focus.rect = whole;
    style()->drawPrimitive(QStyle::PE_FrameFocusRect, &focus, &painter, this);
  }

  // With alignment by decimal point, the decimals are beyond the column's edge. The next column leaves room
  // for them.
  void PaintText(QPainter& painter, const QRect& cell, const Column& column, QString text,
                 std::vector<ColouredPart> parts) {
    const QFontMetrics metrics = fontMetrics();
    constexpr int kByPoint = 2;
    int x = cell.left();
    // The whole part of the number ends at the column's right margin. With the cell at 10, a
    // column of 80, margins of 3 and "12" being 14 wide, "12.50" starts at 70 and its point at 84.
    // Without a point, lastIndexOf gives -1 and left(-1) the entire text, so whole numbers end at
    // the same place. ShownWidth is used because the cell itself may have been stretched.
    if (column.align == kByPoint) {
      const qsizetype point = text.lastIndexOf(QLatin1Char(column.point));
      x += ShownWidth(column) - 2 * Margin() - metrics.horizontalAdvance(text.left(point));
    } else {
      // Shortened before it is divided into parts, so a part that begins beyond the shortened text
      // has no letters to draw. With a cell of 94 and a text of 40, the text moves by 0, 27 or 54.
      text = metrics.elidedText(text, Qt::ElideRight, cell.width());
      const int spare = cell.width() - metrics.horizontalAdvance(text);
      x += column.align < 0 ? 0 : column.align ? spare : spare / 2;
    }
    // One default part stands for the entire text in the row's colours.
    if (parts.empty()) parts.emplace_back();
    for (size_t i = 0; i < parts.size(); ++i) {
      const bool isLast = i + 1 == parts.size();
      // A part reaches to the start of the next one, and the last to the end of the text, so parts
      // must be in ascending order. Parts from 0 and 4 divide "abcdef" into "abcd" and "ef".
      const QString shown =
          text.mid(parts[i].from, isLast ? -1 : parts[i + 1].from - parts[i].from);
      const QRect place(x, cell.top(), metrics.horizontalAdvance(shown), cell.height());
      const Colours set = OfState(parts[i].colours);
      if (set.behind) {
        QRect ground = place;
        // The first and last backgrounds reach over the cell's margins, so a single coloured part
        // fills the cell and not just the ground behind its letters.
        if (i == 0) ground.setLeft(cell.left() - kMargin);
        if (isLast) ground.setRight(cell.right() + kMargin);
        painter.fillRect(ground, ToQt(*set.behind));
      }
      const QPen usual = painter.pen();
      if (set.text) painter.setPen(ToQt(*set.text));
      painter.drawText(
          place, Qt::AlignLeft | Qt::AlignVCenter | Qt::TextSingleLine | Qt::TextDontClip, shown);
      painter.setPen(usual);
      x += place.width();
    }
  }

  // Draws the lines between branches, with a gap for the branch mark.
  void PaintLines(QPainter& painter, int row, const QRect& cell, int gap) {
    // Each level above the row's own gets a line through the full height if more siblings follow
    // there. The row's own level gets a line from above, one towards the text and, if siblings
    // follow, one downwards. The last child of a branch that has a later sibling thus has a full
    // line at level 0 and a corner at level 1.
    const QPen usual = painter.pen();
    painter.setPen(
        {look.lines ? ToQt(*look.lines) : palette().color(QPalette::Mid), 1, Qt::DotLine});
    const int depth = rows->Depth(row), middle = cell.center().y();
    for (int level = 0; level <= depth; ++level) {
      const int x = cell.left() + level * BranchWidth() + BranchWidth() / 2;
      const bool goesOn = rows->HasNextSibling(row, level), isOwn = level == depth;
      if (isOwn && row > 0) painter.drawLine(x, cell.top(), x, middle - gap);
      if (isOwn) painter.drawLine(x + gap, middle, x + BranchWidth() / 2, middle);
      if (goesOn) painter.drawLine(x, isOwn ? middle + gap : cell.top(), x, cell.bottom());
    }
    painter.setPen(usual);
  }

  // Paints the branch mark and the row's pictures, and moves the left edge of `cell` past them.
  void PaintBranch(QPainter& painter, int row, QRect& cell) {
    const int depth = rows->Depth(row);
    const Rows::Branch branch = rows->BranchOf(row);
    if (look.hasLines)
      PaintLines(painter, row, cell, branch == Rows::kLeaf ? 0 : BranchWidth() / 3);
    // The style draws the mark and learns from the option's state whether the branch is open. A
    // leaf has no mark, and its lines meet without a gap.
    if (branch != Rows::kLeaf) {
      QStyleOption option;
      option.initFrom(this);
      option.rect =
          QRect(cell.left() + depth * BranchWidth(), cell.top(), BranchWidth(), cell.height());
      option.state |= QStyle::State_Children;
      if (branch == Rows::kOpen) option.state |= QStyle::State_Open;
      style()->drawPrimitive(QStyle::PE_IndicatorBranch, &option, &painter, this);
    }
    // The same indentation as in TextPlace; a change to one needs the other.
    if (rows->IsTree()) cell.setLeft(cell.left() + (depth + 1) * BranchWidth());
    for (const Picture& icon : {rows->StatePicture(row), rows->Icon(row)}) {
      if (icon.IsEmpty()) continue;
      QImage picture = ToQt(icon);
      const QSize size = picture.deviceIndependentSize().toSize();
      painter.drawImage(QRect(QPoint(cell.left(), cell.center().y() - size.height() / 2), size),
                        picture);
      cell.setLeft(cell.left() + size.width() + kMargin);
    }
    // A row without a picture is indented like the others.
    if (!rows->IsTree() && rows->PictureHeight() && rows->Icon(row).IsEmpty())
      cell.setLeft(cell.left() + rows->PictureHeight() + kMargin);
  }

  void PaintHeadings(QPainter& painter) {
    // Headings follow horizontal scrolling but always stay at the top. They use the cells' widths,
    // including the stretched last column.
    int x = -horizontalScrollBar()->value();
    for (size_t i = 0; i < columns.size(); ++i) {
      const int sorted = columns[i].sorted;
      QStyleOptionHeader heading = Heading(*this, QRect(x, 0, WidthOf(i), HeadingHeight()),
                                           sorted > 0   ? kPartSortedUp
                                           : sorted < 0 ? kPartSortedDown
                                                        : 0);
      heading.text = ToQt(columns[i].heading);
      heading.section = static_cast<int>(i);
      heading.textAlignment = SideOf(columns[i].align) | Qt::AlignVCenter;
      DrawHeading(painter, *this, heading);
      x += heading.rect.width();
    }
  }

  // A press on an edge between headings starts sizing. Elsewhere in the headings it is reported as
  // a pick with row -1 and the column; below the rows it does nothing. On a row, the place decides
  // between the branch mark, the state picture and the row itself.
  void Press(const QMouseEvent& event, bool twice) {
    pressedAt_ = event.position().toPoint();
    if (event.button() != Qt::LeftButton) return;
    const int x = static_cast<int>(event.position().x()) + horizontalScrollBar()->value();
    const int y = static_cast<int>(event.position().y()) - HeadingHeight();
    // Searches the first line's columns only, so a press on a row's second line is given the first
    // line's column at that x. With columns at 0, 50 and 120, x = 70 gives 1; beyond the last
    // column, the last one is given.
    int column = 0;
    while (column + 1 < static_cast<int>(columns.size()) &&
           !columns[static_cast<size_t>(column) + 1].line &&
           x >= LeftOf(static_cast<size_t>(column) + 1))
      ++column;
    if (y < 0 && EdgeAt(x) >= 0) {
      sized_ = EdgeAt(x);
      return;
    }
    const int row = RowAt(pressedAt_);
    if (row < 0 && y >= 0) return;
    Event::Kind kind = Event::kPicked;
    if (row >= 0 && column == 0) {
      // At depth 1 with branches of 16, the mark is hit from 19 to 34 and the state picture from
      // 35 on. Outside trees, the state picture begins at the margin.
      const int branchAt = kMargin + rows->Depth(row) * BranchWidth();
      const int stateAt = rows->IsTree() ? branchAt + BranchWidth() : kMargin;
      const Picture state = rows->StatePicture(row);
      if (x >= branchAt && x < branchAt + BranchWidth() && rows->BranchOf(row) != Rows::kLeaf)
        kind = Event::kToggled;
      if (!state.IsEmpty() && x >= stateAt && x < stateAt + WidthOf(state))
        kind = Event::kStatePicked;
    }
    const Event pick{.kind = kind,
                     .source = id_,
                     .code = row,
                     .modifiers = ToModifiers(event.modifiers()),
                     .x = column,
                     .twice = twice};
    // Only a plain, single press on a selected row waits for the release. With Ctrl or Shift, or
    // on an unselected row, the pick is reported at once.
    const bool mayBeDragged = allowsDrag && kind == Event::kPicked && row >= 0 && !twice &&
                              !(pick.modifiers & (kControl | kShift)) && rows->IsSelected(row);
    if (mayBeDragged)
      heldPick_ = pick;
    else
      queue_.Add(pick);
  }

  EventQueue& queue_;
  const Id id_;
  int beside_ = kFieldFrame;  // room left of the cells
  double squeezed_ = 1;       // factor by which columns are narrowed
  bool isFitting_ = false;
  int sized_ = -1;  // the column whose edge is being dragged, or -1
  // In the viewport's coordinates; the drag distance is measured from here.
  QPoint pressedAt_;
  bool isDragging_ = false;
  // A press on a selected row. It would deselect the other rows, so it is reported only if the rows aren't
  // dragged.
  std::optional<Event> heldPick_;
};

// Connects the RowsView interface to the widget. Setters store their value in the widget and let
// it adjust its scroll bars; the rows themselves remain the caller's.
class QtRows : public QtControl<RowsView, RowsWidget> {
 public:
  QtRows(EventQueue& queue, QWidget* parent, Box place, bool drops, int lineHeight = 0)
      : QtControl(queue, [](const QKeyEvent&) { return false; }), droppedFrom_(lineHeight) {
    auto* list = new RowsWidget(queue, id_, parent);
    // Makes the list a top-level window. Place and the widget's handling of focus and hiding
    // depend on this, so it comes first.
    if (drops) list->setWindowFlags(Qt::Popup);
    list->setAttribute(
        // Otherwise a click on the arrow would close the list and open it again.
        Qt::WA_NoMouseReplay);
    Show(list, place);
    if (!drops) return;
    Place(place);
    // Closing the list must not delete the widget, which this object goes on using.
    list->setAttribute(Qt::WA_DeleteOnClose, false);
    list->show();
  }
  ~QtRows() override {
    // The widget may still be painted after this object has gone, and must then no longer read the
    // rows.
    if (widget_) widget_->rows = nullptr;
  }
  // The frame lies outside the cells. A drop-down list is a top-level window, placed in screen coordinates.
  void Place(Box place) override {
    place_ = place;
    const QRect cells = ToQt(place);
    if (!widget_->isWindow()) return widget_->StandOn(cells);
    const int beside = widget_->look.onColumns ? kFieldFrame : 1;
    QRect outside = cells.adjusted(-beside, -1, beside, 1);
    outside.moveTopLeft(widget_->parentWidget()->mapToGlobal(outside.topLeft()));
    // If the list would reach below the screen, it is moved above the line it drops from, provided
    // it fits there. With its top at 900, a height of 200, a line of 20 and a screen that ends at
    // 1000, it moves to 680 and ends just above the line. An ordinary list has droppedFrom_ 0.
    const int above = outside.top() - droppedFrom_ - outside.height();
    const QRect screen = widget_->parentWidget()->screen()->availableGeometry();
    if (droppedFrom_ && outside.bottom() > screen.bottom() && above >= screen.top())
      outside.moveTop(above);
    widget_->setGeometry(outside);
  }
  void SetColumns(std::vector<Column> columns, bool showsHeadings) override {
    widget_->columns = std::move(columns);
    widget_->showsHeadings = showsHeadings;
    widget_->Update();
  }
  void SetRows(const Rows* rows) override {
    widget_->rows = rows;
    widget_->Update();
  }
  void SetLook(const RowsLook& look) override {
    widget_->look = look;
    widget_->setFrameShape(look.framed ? QFrame::StyledPanel : QFrame::NoFrame);
    // The frame and the room beside the cells depend on the look, so the place is worked out
    // again.
    Place(place_);
    widget_->Update();
  }
  void Changed() override { widget_->Update(); }
  void SetCurrent(int row) override {
    widget_->current = row;
    // Brings the ranges up to date before scrolling; otherwise a row just added could lie beyond
    // the old range. A row of -1 means that none is current.
    widget_->Update();
    if (row >= 0) widget_->BringIntoView(row);
    if (!widget_->hasFocus()) return;
    TellCurrentRow(widget_, row);
    KeepKeyboardInView(*widget_);
  }
  int FirstVisible() const override { return widget_->verticalScrollBar()->value(); }
  int VisibleCount() const override { return widget_->VisibleRows(); }
  void ScrollTo(int row) override { widget_->verticalScrollBar()->setValue(row); }
  int RowAt(Point place) const override { return widget_->RowAt({place.x, place.y}); }
  int RowUnderMouse() const override { return widget_->rowUnderMouse; }
  void AllowDrag() override { widget_->allowsDrag = true; }
  void ScrollByWheel(bool on) override { widget_->scrollsByWheel = on; }
  // The place of the row's text, without branch and pictures, relative to the widget's parent.
  Box PlaceOf(int row) const override {
    const QRect place = widget_->TextPlace(row);
    const QPoint corner = widget_->viewport()->mapTo(widget_->parentWidget(), place.topLeft());
    return {corner.x(), corner.y(), place.width(), place.height()};
  }

 private:
  const int droppedFrom_;  // height of the line from which it drops
  Box place_;
};

}  // namespace

// Reports a drop at a place on the screen to the control below it. widgetAt finds a list's
// viewport, so the list is its parent and must be looked up before the loop climbs to the nearest
// widget with a view id. Without such a widget nothing is reported. The row is -1 if the target
// isn't a list or the place isn't on a row.
void NoteDrop(EventQueue& queue, Id from, QPoint place) {
  QWidget* below = QApplication::widgetAt(place);
  auto* list = below ? dynamic_cast<RowsWidget*>(below->parentWidget()) : nullptr;
  while (below && !below->property(kViewId).isValid()) below = below->parentWidget();
  if (!below) return;
  const QPoint at = below->mapFromGlobal(place);
  queue.Add({.kind = Event::kDropped,
             .source = below->property(kViewId).toInt(),
             .other = from,
             .code = list ? list->RowAt(list->viewport()->mapFromGlobal(place)) : -1,
             .x = at.x(),
             .y = at.y()});
}

std::unique_ptr<RowsView> QtMaker::NewRows(Box place) {
  return std::make_unique<QtRows>(queue_, parent_, place, false);
}

std::unique_ptr<RowsView> QtMaker::NewDroppedRows(Box place, int lineHeight) {
  return std::make_unique<QtRows>(queue_, parent_, place, true, lineHeight);
}

}  // namespace vlt::ui::qt
