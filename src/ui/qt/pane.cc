/*
 * Shows a canvas as a Qt widget and turns what the user does there into events for an EventQueue.
 * Output goes from QtPane::Draw into the canvas, through ShowChanges to a repaint, and in
 * paintEvent to the screen, where the caret is added on top. Input goes the other way: the
 * handlers translate keys, text and mouse events and add them under the id of the pane. QtPort is
 * a scrolling area that reports clicks beside its contents, and KeepKeyboardInView moves its
 * scroll bars. A ShadowWidget is a sibling of its pane and has to Follow it.
 */
#include <QApplication>
#include <QBackingStore>
#include <QInputMethodEvent>
#include <QMouseEvent>
#include <QPaintEngine>
#include <QPainter>
#include <QScrollArea>
#include <QScrollBar>
#include <QTimer>
#include <QWheelEvent>

#include "ui/qt/input.h"
#include "ui/qt/parts.h"
#include "ui/qt/pointers.h"
#include "ui/qt/text.h"
#include "ui/qt/views.h"

namespace vlt::ui::qt {

static constexpr int kWheelStep = 120;

// Returns null for a null view too, because dynamic_cast passes null through.
QWidget* RoomOf(View* view) {
  auto* owner = dynamic_cast<HasWidget*>(view);
  return owner ? &owner->room() : nullptr;
}

// Scrolls as little as necessary. Does nothing if the range is larger than the visible area and partly
// visible.
static void KeepInView(QScrollBar& bar, int room, int begin, int end) {
  // With a room of 100 and the bar at 50, the range 140 to 170 ends beyond 150, so the bar moves
  // to 70. The range 30 to 60 moves it to 30.
  const int first = bar.value();
  if (end - begin > room && begin < first + room && end > first) return;
  if (begin < first || end - begin > room)
    bar.setValue(begin);
  else if (end > first + room)
    bar.setValue(end - room);
}

void KeepKeyboardInView(QWidget& widget) {
  constexpr int kAround = 8;
  const auto* pane = dynamic_cast<PaneWidget*>(&widget);
  if (pane && !pane->isDrawn) return;  // the terminal scrolls to its cursor itself
  const QRect whole = widget.rect().adjusted(-kAround, -kAround, kAround, kAround);
  const QRect keyboard = widget.inputMethodQuery(Qt::ImCursorRectangle).toRect();
  // Goes on to the window, because scroll areas can be nested. The inner one scrolls first, which
  // changes the position that mapTo then finds in the outer one.
  for (QWidget* around = &widget; !around->isWindow();) {
    around = around->parentWidget();
    const auto* port = qobject_cast<QScrollArea*>(around);
    if (!port) continue;
    const QSize room = port->viewport()->size();
    const QPoint corner = widget.mapTo(port->widget(), QPoint());
    // Decided separately for the two directions: a widget that is too wide but low enough is
    // followed by its cursor across and as a whole down.
    const QRect across = (whole.width() <= room.width() ? whole : keyboard).translated(corner);
    const QRect down = (whole.height() <= room.height() ? whole : keyboard).translated(corner);
    KeepInView(*port->horizontalScrollBar(), room.width(), across.left(), across.right() + 1);
    KeepInView(*port->verticalScrollBar(), room.height(), down.top(), down.bottom() + 1);
  }
}

static void Focus(QWidget& widget) {
  // Styles draw focus rectangles only after keyboard navigation.
  if (!widget.hasFocus()) widget.window()->setAttribute(Qt::WA_KeyboardFocusChange);
  widget.setFocus(Qt::OtherFocusReason);
  KeepKeyboardInView(widget);
}

void ChangeState(QWidget& widget, const ViewState& state) {
  auto set = [&](ViewState::Change change, auto apply) {
    if (change != ViewState::kKeep) apply(change == ViewState::kOn);
  };
  set(state.enabled, [&](bool on) { widget.setEnabled(on); });
  set(state.minimised, [&](bool on) { on ? widget.showMinimized() : widget.showNormal(); });
  set(state.maximised, [&](bool on) { on ? widget.showMaximized() : widget.showNormal(); });
  set(state.shown, [&](bool on) { widget.setVisible(on); });
  set(state.onTop, [&](bool on) { on ? widget.raise() : widget.lower(); });
  // The focus comes last, because Qt ignores setFocus on a widget that is still disabled.
  if (state.focused == ViewState::kOn) Focus(widget);
  if (state.focused == ViewState::kOff) widget.clearFocus();
}

PaneWidget::PaneWidget(EventQueue& queue, Id id, QWidget* parent)
    : QWidget(parent), queue_(queue), id_(id) {
  setFocusPolicy(Qt::StrongFocus);
  setMouseTracking(true);
  // Qt then doesn't erase the background, so paintEvent has to cover the whole region with the
  // canvas.
  setAttribute(Qt::WA_OpaquePaintEvent);
  setAttribute(Qt::WA_InputMethodEnabled);
  int flash = QApplication::cursorFlashTime();
  // The flash time is a full period, on and off, so 1000 ms gives an interval of 500. If it isn't
  // positive, Blink stays unconnected and the caret is steady.
  blink_.setInterval(flash > 0 ? flash / 2 : 500);
  dragging_.setInterval(50);
  // Repeats the last mouse event while a button is held outside the pane, so that the program can
  // go on scrolling although the pointer rests.
  connect(&dragging_, &QTimer::timeout, this, [this] { queue_.Add(drag_); });
  if (flash > 0) connect(&blink_, &QTimer::timeout, this, [this] { Blink(); });
}

void PaneWidget::Fit() {
  const QRect place = cells().adjusted(-RoomBeside(false), 0, RoomBeside(true), 0);
  // Neighbours call this whenever one of them moves. Without the test, a pane that keeps its place
  // would report kRescaled each time.
  if (place == geometry()) return;
  setGeometry(place);
  canvas.Resize({width(), height()}, devicePixelRatioF());
  queue_.Add({.kind = Event::kRescaled, .source = id_});
}

void PaneWidget::ShowChanges() {
  QRegion changes = canvas.TakeChanges();
  if (!changes.isEmpty()) update(changes);
}

void PaneWidget::SetCaret(Box place) {
  if (place == caret_) return;
  // The caret isn't part of the canvas. Painting its old place again from the canvas removes it
  // there.
  update(ToQt(caret_));
  caret_ = place;
  caretShown_ = true;  // doesn't blink while the user types
  update(ToQt(caret_));
  if (caret_.IsEmpty() || !hasFocus()) {
    blink_.stop();
  } else {
    // Starting a running timer begins its interval again, so the caret stays visible for a full
    // phase after a move.
    blink_.start();
  }
}

void PaneWidget::Blink() {
  caretShown_ = !caretShown_;
  update(ToQt(caret_));
}

void PaneWidget::paintEvent(QPaintEvent* event) {
  // The window was moved to a screen with another scale.
  if (devicePixelRatioF() != canvas.scale()) {
    canvas.Resize({width(), height()}, devicePixelRatioF());
    queue_.Add({.kind = Event::kRescaled, .source = id_});
  }
  QPainter painter(this);
  painter.setClipRegion(event->region());
  painter.drawImage(0, 0, canvas.image());
  // Screenshots are painted by this function too. Only painting to the screen clears the changes.
  QBackingStore* shown = backingStore();
  if (shown && painter.paintEngine()->paintDevice() == shown->paintDevice())
    canvas.Shown(event->region());
  // If another control of the window has the focus, that control shows a cursor instead.
  if (caret_.IsEmpty() || window()->focusWidget() != this || (hasFocus() && !caretShown_)) return;
  const QRect caret = ToQt(caret_);
  // Xor with white inverts the pixels below: black letters on white become white on black. It
  // needs the canvas image drawn first, and a pixel that is filled twice would be back at its old
  // colour.
  painter.setCompositionMode(QPainter::RasterOp_SourceXorDestination);
  if (hasFocus()) {
    painter.fillRect(caret, Qt::white);
  } else {  // only the outline, because another window has the keyboard
    DrawEdge(painter, caret, Qt::white);
  }
}

void PaneWidget::resizeEvent(QResizeEvent*) {
  canvas.Resize({width(), height()}, devicePixelRatioF());
}

bool PaneWidget::event(QEvent* event) {
  // Tab is an ordinary key here.
  if (event->type() == QEvent::KeyPress) {
    // QWidget::event would use Tab to move the focus to another widget.
    keyPressEvent(static_cast<QKeyEvent*>(event));
    return true;
  }
  return QWidget::event(event);
}

void PaneWidget::Mouse(Event::Kind kind, const QMouseEvent& event, bool twice) {
  // A move carries the mask of held buttons, where 1 is left, 2 right and 4 middle. The other
  // kinds carry the one button that changed.
  int code = kind == Event::kMove ? static_cast<int>(event.buttons()) & 7
                                  : static_cast<int>(event.button());
  drag_ = {.kind = kind,
           .source = id_,
           .code = code,
           .modifiers = ToModifiers(event.modifiers()),
           .x = static_cast<int>(event.position().x()),
           .y = static_cast<int>(event.position().y()),
           .twice = twice};
  queue_.Add(drag_);
  const bool isBeyond =
      kind == Event::kMove && code && !rect().contains(event.position().toPoint());
  if (!isBeyond) {
    dragging_.stop();
  } else if (!dragging_.isActive()) {
    dragging_.start();
  }
}

void PaneWidget::wheelEvent(QWheelEvent* event) {
  wheel_ += event->angleDelta();
  const QPoint steps = wheel_ / kWheelStep;
  auto note = [&](Event::Kind kind, int count) {
    if (count == 0) return;
    queue_.Add({.kind = kind,
                .source = id_,
                .code = count,
                .modifiers = ToModifiers(event->modifiers()),
                .x = static_cast<int>(event->position().x()),
                .y = static_cast<int>(event->position().y())});
  };
  wheel_ = {wheel_.x() % kWheelStep, wheel_.y() % kWheelStep};
  note(Event::kWheel, steps.y());
  note(Event::kWheelAcross, -steps.x());
}

void PaneWidget::keyPressEvent(QKeyEvent* event) {
  int code = KeyCode(*event);
  int modifiers = ToModifiers(event->modifiers());
  // Shift+A has the text "A" and becomes kText. Ctrl+A goes on as kKey with its code, as do keys
  // without printable text. A key with neither adds no event.
  bool isCharacter = !event->text().isEmpty() && event->text()[0].isPrint();
  if (isCharacter && !(modifiers & (kControl | kAlt))) {
    bool lost = false;
    std::string typed = FromQt(event->text(), &lost);
    if (lost) QApplication::beep();
    if (!typed.empty()) {
      queue_.Add({.kind = Event::kText, .source = id_, .modifiers = modifiers, .text = typed});
    }
  } else if (code) {
    queue_.Add({.kind = Event::kKey, .source = id_, .code = code, .modifiers = modifiers});
  }
  // An ignored key would be offered to the parent widget as well.
  event->accept();
}

void PaneWidget::inputMethodEvent(QInputMethodEvent* event) {
  bool lost = false;
  std::string typed = FromQt(event->commitString(), &lost);
  if (lost) QApplication::beep();
  if (!typed.empty()) queue_.Add({.kind = Event::kText, .source = id_, .text = typed});
  event->accept();
}

// Besides the input method, KeepKeyboardInView asks here for the place to scroll to. The current
// cell of a table comes before the caret. An empty caret still gives one point, because its
// position counts.
QVariant PaneWidget::inputMethodQuery(Qt::InputMethodQuery query) const {
  if (query == Qt::ImCursorRectangle) {
    const Box cell = table ? table->PlaceOf(table->Current()) : Box();
    if (!cell.IsEmpty()) return ToQt(cell);
    return QRect(caret_.x, caret_.y, std::max(caret_.width, 1), std::max(caret_.height, 1));
  }
  return QWidget::inputMethodQuery(query);
}

void PaneWidget::focusInEvent(QFocusEvent* event) {
  caretShown_ = true;
  if (!caret_.IsEmpty()) blink_.start();
  update(ToQt(caret_));
  // Focus passes OtherFocusReason, so a focus change made by the program isn't reported back to
  // it.
  if (event->reason() == Qt::MouseFocusReason) queue_.Add({.kind = Event::kFocus, .source = id_});
}

void PaneWidget::focusOutEvent(QFocusEvent*) {
  blink_.stop();
  update(ToQt(caret_));
}

QtPane::QtPane(EventQueue& queue, QWidget* parent, Box place)
    : queue_(queue), id_(queue.NewId()), widget_(new PaneWidget(queue, id_, parent)) {
  Place(place);
}

// The widget may already have been destroyed with its parent.
QtPane::~QtPane() {
  // The shadow is a child of the pane's parent, so deleting the pane wouldn't remove it.
  delete shadow_;
  delete widget_;
  queue_.Forget(id_);
}

void QtPane::Place(Box place) {
  widget_->setGeometry(ToQt(place));
  // A hidden widget gets its resize event only when it is shown, but the program may draw before
  // that.
  widget_->canvas.Resize({place.width, place.height}, widget_->devicePixelRatioF());
  if (shadow_) shadow_->Follow(*widget_);
}

void QtPane::Change(const ViewState& state) {
  ChangeState(*widget_, state);
  if (shadow_) shadow_->Follow(*widget_);
}

void QtPane::SetShadow(bool on) {
  if (!on) delete shadow_;
  if (on && !shadow_) shadow_ = new ShadowWidget(*widget_);
}

// Gives the area around a text window the same background as the window: white on light desktops.
static void ShowGround(QWidget& ground) {
  const QPalette::ColorRole role =
      IsDark(ground.palette().color(QPalette::Window)) ? QPalette::Window : QPalette::Base;
  // Setting it would send another PaletteChange event.
  if (ground.backgroundRole() != role) ground.setBackgroundRole(role);
}

// Observes clicks on the area around the contents, which handle their own clicks.
bool GroundEvents::eventFilter(QObject* receiver, QEvent* event) {
  if (event->type() == QEvent::PaletteChange) ShowGround(*static_cast<QWidget*>(receiver));
  if (event->type() == QEvent::Resize)  // after the scroll bars were adjusted
    QTimer::singleShot(0, receiver, [ground = static_cast<QWidget*>(receiver)] {
      QWidget* focused = QApplication::focusWidget();
      if (focused && ground->isAncestorOf(focused)) KeepKeyboardInView(*focused);
    });
  // A single press isn't reported, only its release. A double click arrives as kPress with twice
  // set.
  const bool isPress = event->type() == QEvent::MouseButtonDblClick;
  if (!isPress && event->type() != QEvent::MouseButtonRelease) return false;
  queue_.Add({.kind = isPress ? Event::kPress : Event::kRelease,
              .source = id_,
              .code = static_cast<int>(static_cast<QMouseEvent*>(event)->button()),
              .twice = isPress});
  return false;
}

QtPort::QtPort(EventQueue& queue, QWidget* parent, Box place)
    : id_(queue.NewId()), widget_(new QScrollArea(parent)), ground_(queue, id_) {
  widget_->setProperty(kViewId, id_);
  widget_->setFrameShape(QFrame::NoFrame);
  widget_->setFocusPolicy(Qt::NoFocus);
  widget_->setWidget(new QWidget);
  // Both are needed: the inner widget gets clicks between the contents, the viewport those beyond
  // the inner widget.
  for (QWidget* ground : {widget_->viewport(), widget_->widget()}) {
    ground->installEventFilter(&ground_);
    ShowGround(*ground);
  }
  Place(place);
}

void QtPort::Place(Box place) {
  widget_->setGeometry(ToQt(place));
}

void QtPort::KeepInView(Box place) {
  // The upper left corner comes second, so that it wins if the place is larger than the viewport.
  widget_->ensureVisible(place.right() - 1, place.bottom() - 1, 0, 0);
  widget_->ensureVisible(place.x, place.y, 0, 0);
}

ShadowWidget::ShadowWidget(QWidget& pane) : QWidget(pane.parentWidget()) {
  setAttribute(Qt::WA_TransparentForMouseEvents);
  Follow(pane);
}

void ShadowWidget::Follow(const QWidget& pane) {
  setGeometry(pane.geometry().adjusted(-kReach, -kReach / 2, kReach, kReach * 3 / 2));
  // Raising the pane changes the order of the siblings, so this is repeated at each call. Both
  // need the same parent.
  stackUnder(const_cast<QWidget*>(&pane));
  // Before the window is shown, isVisible would be false even for a pane that will appear with it.
  // isHidden is true only if the pane itself is hidden.
  setVisible(!pane.isHidden());
}

// Draws several transparent grey rectangles, one inside the other, so that the shadow is darker inside.
void ShadowWidget::paintEvent(QPaintEvent*) {
  QPainter painter(this);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(Qt::NoPen);
  painter.setBrush(QColor(0, 0, 0, 8));
  // Away from the corners, a pixel 3 points inside lies in four rectangles if kReach is at least
  // 4. Four layers of 8/255 make it about 12% black.
  for (int inside = 0; inside < kReach; ++inside)
    painter.drawRoundedRect(rect().adjusted(inside, inside, -inside, -inside), kReach, kReach);
}

Picture QtPane::Capture() {
  // This runs paintEvent on a pixmap, so the picture includes a visible caret, and the changes
  // stay pending for the screen.
  return FromQt(widget_->grab().toImage());
}

void QtPane::SetPointer(Pointer pointer) {
  widget_->setCursor(ToQt(pointer));
}

void QtPane::Draw(Part part, Box place, int state) {
  // Draws into the canvas, not on the screen. The widget only lends its style, palette and enabled
  // state.
  widget_->canvas.Paint(
      place, [&](QPainter& painter) { DrawPart(painter, *widget_, part, ToQt(place), state); });
}

}  // namespace vlt::ui::qt
