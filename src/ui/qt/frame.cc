#include <QApplication>
#include <QCloseEvent>
#include <QDeadlineTimer>
#include <QDialog>
#include <QLayout>
#include <QMenu>
#include <QMenuBar>
#include <QPainter>
#include <QResizeEvent>
#include <QThread>
#include <QToolButton>
#include <QWindow>
#include <utility>

#include "ui/qt/text.h"
#include "ui/qt/views.h"

namespace vlt::ui::qt {

FrameWidget::FrameWidget(EventQueue& queue, Id id, QWidget* owner)
    : QMainWindow(owner), queue_(queue), id_(id) {
  auto* room = new QWidget(this);
  setCentralWidget(room);
  room->installEventFilter(this);
}

void FrameWidget::closeEvent(QCloseEvent* event) {
  event->ignore();  // the interpreter decides
  queue_.Add({.kind = Event::kCloseWished, .source = id_});
}

void FrameWidget::showEvent(QShowEvent*) {
  queue_.Add({.kind = Event::kShown, .source = id_});
}

FrameState FrameWidget::State() const {
  return isMinimized() ? kMinimised : isMaximized() || isFullScreen() ? kMaximised : kNormal;
}

void FrameWidget::AwaitPlace() {
  constexpr int kPatience = 500;  // timeout in milliseconds
  if (!isVisible() || isMinimized() || std::exchange(hasPlace_, true)) return;
  const QDeadlineTimer end(kPatience);
  while (QApplication::processEvents(), !windowHandle()->isExposed() && !end.hasExpired())
    QThread::usleep(100);
}

void FrameWidget::NoteSize() {
  const QSize size = centralWidget()->size();
  queue_.Add({.kind = Event::kResized,
              .source = id_,
              .code = State(),
              .x = size.width(),
              .y = size.height()});
}

// Minimising a window and restoring it cause no resize event.
void FrameWidget::changeEvent(QEvent* event) {
  if (event->type() == QEvent::WindowStateChange) NoteSize();
  QMainWindow::changeEvent(event);
}

bool FrameWidget::eventFilter(QObject*, QEvent* event) {
  if (event->type() == QEvent::Resize) NoteSize();
  return false;
}

// If the user switches to another window while the menu bar has the focus, the previous field gets the focus
// back.
class MenuBar : public QMenuBar {
 public:
  MenuBar() {
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget* before, QWidget* now) {
      if (now == this && before) before_ = before;
    });
  }

 protected:
  void focusOutEvent(QFocusEvent* event) override {
    QMenuBar::focusOutEvent(event);
    if (event->reason() == Qt::ActiveWindowFocusReason && before_) before_->setFocus();
  }

 private:
  QPointer<QWidget> before_;
};

static Qt::WindowFlags FlagsFor(const FrameLook& look) {
  Qt::WindowFlags flags = look.dialog ? Qt::Dialog : Qt::Window;
  if (look.onTop) flags |= Qt::WindowStaysOnTopHint;
  if (!look.titled) return flags | Qt::FramelessWindowHint;
  flags |= Qt::CustomizeWindowHint | Qt::WindowTitleHint;
  if (look.closable) flags |= Qt::WindowSystemMenuHint | Qt::WindowCloseButtonHint;
  if (look.minimisable) flags |= Qt::WindowMinimizeButtonHint;
  if (look.maximisable) flags |= Qt::WindowMaximizeButtonHint;
  if (look.hasHelpButton) flags |= Qt::WindowContextHelpButtonHint;
  return flags;
}

// Draws the same icon as in the desktop's menu (tools/menu_entry). Finding that file would take a fifth of
// the start-up time.
static QIcon ProgramIcon() {
  QIcon icon;
  for (const int size : {16, 32, 48}) {
    QPixmap picture(size, size);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(size / 48.0, size / 48.0);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0x20, 0x4a, 0x87));
    painter.drawRoundedRect(3, 5, 42, 38, 5, 5);
    painter.setBrush(Qt::white);
    painter.drawRoundedRect(6, 13, 36, 27, 2, 2);
    painter.setPen(QPen(QColor(0x34, 0x65, 0xa4), 5, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPolyline(QPolygon({{14, 18}, {24, 35}, {34, 18}}));
    icon.addPixmap(picture);
  }
  return icon;
}

QtFrame::QtFrame(EventQueue& queue, Keyboard& keyboard, const FrameLook& look, QWidget* owner)
    : queue_(queue),
      keyboard_(keyboard),
      id_(queue.NewId()),
      widget_(new FrameWidget(queue, id_, owner ? owner->window() : nullptr)),
      hasMenuButton_(look.hasMenuButton),
      usualIcon_(owner ? owner->window()->windowIcon() : ProgramIcon()) {
  widget_->setWindowFlags(FlagsFor(look));
  widget_->setAttribute(Qt::WA_ShowWithoutActivating, !look.takesFocus);
  SetTitle(look.title, look.icon);
  if (!look.hasIcon) {
    QPixmap nothing(16, 16);
    nothing.fill(Qt::transparent);
    widget_->setWindowIcon(nothing);
  }
  Place(look.place);
  if (!look.resizable) widget_->setFixedSize(widget_->size());
}

// The main window is hidden, not destroyed: the process ends with it, and destroying it would take longer
// than a small program.
QtFrame::~QtFrame() {
  keyboard_.HandOn(*widget_);
  for (QDialog* box : widget_->findChildren<QDialog*>())
    if (box->isVisible()) delete box;  // nobody can answer it any more
  if (widget_->parentWidget())
    Keyboard::Linger(*widget_);
  else
    widget_->hide();
  queue_.Forget(id_);
}

// The size is that of the area inside. Bars are added to it.
void QtFrame::Place(Box place) {
  placed_ = {place.width, place.height};
  const QSize size(place.width, place.height + BarHeight());
  if (widget_->minimumSize() == widget_->maximumSize()) widget_->setFixedSize(size);
  widget_->resize(size);
  if (place.x >= 0 && place.y >= 0) widget_->move(place.x, place.y);
}

// Only a visible window has its final layout.
int QtFrame::BarHeight() const {
  if (!widget_->isVisible())
    return widget_->menuWidget() ? widget_->menuWidget()->sizeHint().height() : 0;
  widget_->layout()->activate();
  return widget_->height() - widget_->centralWidget()->height();
}

void QtFrame::Change(const ViewState& state) {
  const bool wasVisible = widget_->isVisible();
  if (!wasVisible && state.focused == ViewState::kOff)
    widget_->setAttribute(Qt::WA_ShowWithoutActivating);
  ChangeState(*widget_, state);
  if (!wasVisible && widget_->isVisible() && this->state() == kNormal)
    Place({-1, -1, placed_.width, placed_.height});
  const bool isFirst = keyboard_.front() == 0 && state.shown == ViewState::kOn;
  if (isFirst || state.focused == ViewState::kOn) keyboard_.TurnTo(id_);
  // Don't take the focus from a user who works in another application.
  const bool isActive = QGuiApplication::applicationState() == Qt::ApplicationActive;
  if (state.focused == ViewState::kOn && isActive) widget_->activateWindow();
}

Point QtFrame::corner() const {
  widget_->AwaitPlace();
  const QPoint corner = widget_->centralWidget()->mapToGlobal(QPoint(0, 0));
  return {corner.x(), corner.y()};
}

Box QtFrame::place() const {
  widget_->AwaitPlace();
  const bool isNormal = state() == kNormal;
  const QRect normal = isNormal ? widget_->geometry() : widget_->normalGeometry();
  const QPoint corner = isNormal ? widget_->pos() : normal.topLeft();
  return {corner.x(), corner.y(), normal.width(), normal.height() - BarHeight()};
}

Picture QtFrame::Capture() {
  return FromQt(widget_->grab().toImage());
}

void QtFrame::SetTitle(std::string_view title, const Picture& icon) {
  widget_->setWindowTitle(ToQt(title));
  widget_->setWindowIcon(icon.IsEmpty() ? usualIcon_ : QPixmap::fromImage(ToQt(icon)));
}

// A program may call this at any time. Replacing the bar would close the menu that the user has opened.
void QtFrame::SetMenuBar(const Menu& menu) {
  const bool isSame = HasSameItems(menu_, menu);
  menu_ = menu;
  if (isSame && widget_->menuWidget()) return ShowStates(widget_->menuWidget()->actions(), menu);
  const Size before = size();
  const bool hadBar = widget_->menuWidget() != nullptr;
  auto* bar = menu.empty() ? nullptr : new MenuBar;
  auto chosen = [this](int code) {
    queue_.Add({.kind = Event::kChosen, .source = id_, .code = code});
  };
  for (const MenuItem& item : menu) {
    QAction* action;
    if (item.items.empty()) {
      action = bar->addAction(QString());
      QObject::connect(action, &QAction::triggered, [chosen, code = item.code] { chosen(code); });
    } else {
      action = bar->addMenu(MakeMenu(item.items, bar, chosen));
    }
    action->setText(ToQt(item.text));
    action->setEnabled(item.enabled);
  }
  widget_->setMenuBar(bar);
  if (bar) bar->show();  // makes the layout include it at once
  // Qt moves the corner button of the previous bar to the new one.
  if (bar && hasMenuButton_ && !bar->cornerWidget()) AddMenuButton(*bar);
  if (hadBar != (bar != nullptr)) Place({-1, -1, before.width, before.height});
}

// Draws three lines, because not every font has this symbol. The button is no higher than the menus, which
// would otherwise get lines below them.
class MenuButton : public QToolButton {
 public:
  using QToolButton::QToolButton;
  QSize sizeHint() const override {
    const int height = parentWidget()->fontMetrics().height();
    return {height * 3 / 2, height};
  }
  QSize minimumSizeHint() const override { return sizeHint(); }

 protected:
  void paintEvent(QPaintEvent* event) override {
    QToolButton::paintEvent(event);
    QPainter painter(this);
    const int width = height() * 2 / 3, apart = std::max(height() / 5, 3);
    const QPoint middle(rect().center().x(), parentWidget()->height() / 2 - y());
    for (int line : {-apart, 0, apart})
      painter.fillRect(middle.x() - width / 2, middle.y() + line, width, 1,
                       palette().color(QPalette::WindowText));
  }
};

void QtFrame::AddMenuButton(QMenuBar& bar) {
  auto* button = new MenuButton(&bar);
  button->setAccessibleName(QStringLiteral("Menu"));
  button->setAutoRaise(true);
  button->setFocusPolicy(Qt::NoFocus);
  button->setProperty(kViewId, 0);  // belongs to the window, not to the program's menus
  QObject::connect(button, &QToolButton::clicked,
                   [this] { queue_.Add({.kind = Event::kKey, .source = id_, .code = kKeyMenu}); });
  bar.setCornerWidget(button);
}

void QtFrame::OpenMenuBar() {
  auto* bar = qobject_cast<QMenuBar*>(widget_->menuWidget());
  if (bar && !bar->actions().isEmpty()) bar->setActiveAction(bar->actions().first());
}

// A window that was never visible has no layout yet.
Size QtFrame::size() const {
  if (!widget_->isVisible()) return placed_;
  widget_->layout()->activate();
  QSize size = widget_->centralWidget()->size();
  return {size.width(), size.height()};
}

}  // namespace vlt::ui::qt
