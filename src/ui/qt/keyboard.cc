#include "ui/qt/keyboard.h"

#include <QApplication>
#include <QCloseEvent>
#include <QDialog>
#include <QMessageBox>
#include <QTimer>
#include <QWindow>
#include <algorithm>
#include <ranges>
#include <utility>

#include "ui/qt/event_queue.h"
#include "ui/qt/x_windows.h"

namespace vlt::ui::qt {
namespace {

constexpr int kPatience = 1000;  // milliseconds

// Gives access to create(). Calling winId() would create native windows for all child widgets too.
struct Dialog : QDialog {
  using QDialog::create;
};

// An auto-completion list has no parent, only the field into which the user types as focus proxy.
const QWidget* ParentOf(const QWidget* widget) {
  const bool isList = !widget->parentWidget() && widget->windowType() == Qt::Popup;
  return isList ? widget->focusProxy() : widget->parentWidget();
}

const QWidget* RootOf(const QWidget* widget) {
  while (const QWidget* parent = ParentOf(widget)) widget = parent;
  return widget;
}

// Returns true if the widget belongs to the question, also in windows of its own such as drop-down lists.
bool IsInside(const QDialog& question, const QWidget* widget) {
  while (widget && widget != &question) widget = ParentOf(widget);
  return widget;
}

// Returns the open menu or auto-completion list. A file dialog opens its list when it has read the folder,
// even if the dialog was closed by then: such a list is hidden.
QWidget* DroppedList() {
  QWidget* list = QApplication::activePopupWidget();
  const QWidget* typedInto = list ? list->focusProxy() : nullptr;
  if (!typedInto || typedInto->isVisible()) return list;
  list->hide();
  return DroppedList();
}

Id FrameOf(const QWindow& window) {
  const QWidget* widget = WidgetOf(&window);
  return widget ? widget->property(kViewId).toInt() : 0;
}

// Returns false for a window below a dialog, which has taken the keyboard focus from its widgets.
bool TakesKeys(const QWindow& window) {
  const auto* focus = qobject_cast<QWidget*>(window.focusObject());
  return focus && !focus->isWindow() && focus->isEnabled();
}

}  // namespace

QWidget* WidgetOf(const QObject* window) {
  for (QWidget* widget : QApplication::topLevelWidgets())
    if (widget->windowHandle() == window) return widget;
  return nullptr;
}

Keyboard::Keyboard() {
  connect(qGuiApp, &QGuiApplication::focusWindowChanged, this, &Keyboard::Follow);
}

void Keyboard::TurnTo(Id frame) {
  front_ = frame;
  const QWindow* now = QGuiApplication::focusWindow();
  // Null: the user works in another application.
  const bool isThere = !now || FrameOf(*now) == frame;
  toFollow_ = isThere ? QDeadlineTimer() : QDeadlineTimer(kPatience);
}

void Keyboard::Follow(const QWindow* window) {
  for (Asked& asked : asked_) LookForDesktops(asked);
  if (window && FrameOf(*window) == front_) toFollow_ = {};
  const QWidget* widget = window && !asked_.empty() ? WidgetOf(window) : nullptr;
  if (!widget) return;
  // A user who returns from another application, or clicks on a blocked window, gets to the question.
  if (QDialog* question = Over(widget)) return question->activateWindow();
  for (Asked& asked : asked_)
    if (asked.dialog == widget) {
      asked.patience = {};
      // Keys that arrive at another window were typed before the dialog got the focus.
      if (!asked.wariness.hasExpired()) asked.wariness = QDeadlineTimer::Forever;
    }
}

// Finds the X11 window of the desktop's own file dialog, which Qt doesn't know. Returns false for other
// dialogs.
bool Keyboard::LookForDesktops(Asked& asked) {
  const XWindows* windows = XWindows::Here();
  if (!asked.dialog || !asked.dialog->testAttribute(Qt::WA_DontShowOnScreen)) return false;
  const QWidget* owner = asked.dialog->parentWidget();
  if (windows && owner && !asked.desktops) asked.desktops = windows->DialogOver(*owner->window());
  return true;
}

void Keyboard::Release() {
  if (QWindow* window = std::exchange(holds_, nullptr)) window->setKeyboardGrabEnabled(false);
}

void Keyboard::NothingWaits() {
  if (!holds_) return;
  for (Asked& asked : asked_)
    if (LookForDesktops(asked) && asked.desktops) return Release();
}

void Keyboard::StandOver(QDialog& question) {
  asked_.push_back({&question});
  // Makes the blocked windows forget pressed mouse buttons, whose release they won't get.
  for (const QWidget* widget : QApplication::topLevelWidgets()) {
    QEvent blocked(QEvent::WindowBlocked);
    if (widget->windowHandle() && Over(widget) == &question)
      QCoreApplication::sendEvent(widget->windowHandle(), &blocked);
  }
  question.setWindowModality(Qt::NonModal);
  if (!question.windowHandle()) (question.*&Dialog::create)(0, true, true);
  QWindow* window = question.windowHandle();
  window->disconnect(this);  // the same dialog may be opened again
  connect(window, &QWindow::visibleChanged, this, [this, &question](bool isVisible) {
    if (!isVisible) Answered(question);
  });
  window->installEventFilter(this);
  if (const XWindows* windows = XWindows::Here()) windows->MarkModal(question);
}

void Keyboard::Adopt(QDialog& box) {
  StandOver(box);
  asked_.back().patience.setRemainingTime(kPatience);
  if (qobject_cast<QMessageBox*>(&box)) asked_.back().wariness.setRemainingTime(kPatience);
}

void Keyboard::Ask(QDialog& question, bool takesAhead) {
  StandOver(question);
  question.show();
  if (!takesAhead || asked_.empty()) return;
  asked_.back().patience.setRemainingTime(kPatience);
  // Keys that are typed when the desktop's file dialog has the focus must not overtake earlier ones, so the
  // owner grabs the keyboard until those are delivered.
  const QWidget* owner = question.parentWidget();
  if (owner && XWindows::Here() && question.testAttribute(Qt::WA_DontShowOnScreen)) {
    holds_ = owner->window()->windowHandle();
    holds_->setKeyboardGrabEnabled(true);
  }
  // The timer also makes the event loop check the queue again.
  QTimer::singleShot(kPatience, this, &Keyboard::Release);
}

// Hides the dialog when it is closed. Qt would destroy its window, and keys on their way to it.
bool Keyboard::eventFilter(QObject* window, QEvent* event) {
  QWidget* question = event->type() == QEvent::Close ? WidgetOf(window) : nullptr;
  if (!question) return false;
  QCloseEvent closes;
  QCoreApplication::sendEvent(question, &closes);
  if (closes.isAccepted()) question->hide();
  event->ignore();
  return true;
}

void Keyboard::Answered(const QDialog& question) {
  if (!std::erase_if(asked_, [&](const Asked& a) { return !a.dialog || a.dialog == &question; }))
    return;
  Release();
  HandOn(question);
}

QDialog* Keyboard::question() const {
  for (const Asked& asked : asked_ | std::views::reverse)
    if (asked.dialog) return asked.dialog;
  return nullptr;
}

QDialog* Keyboard::QuestionFor(const QWidget* window) const {
  for (const Asked& asked : asked_ | std::views::reverse)
    if (asked.dialog && RootOf(window) == RootOf(asked.dialog)) return asked.dialog;
  return nullptr;
}

QDialog* Keyboard::Over(const QWidget* window) const {
  QDialog* question = QuestionFor(window);
  return question && !IsInside(*question, window) ? question : nullptr;
}

bool Keyboard::Refuses(const QObject* window, const QEvent& event) const {
  if (asked_.empty() || !window->isWindowType()) return false;
  switch (event.type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::MouseMove:
    case QEvent::Enter:
    case QEvent::Wheel:
    case QEvent::ContextMenu:
    case QEvent::TouchBegin:
    case QEvent::TouchUpdate:
    case QEvent::TouchEnd:
    case QEvent::TabletPress:
    case QEvent::TabletMove:
    case QEvent::TabletRelease:
    case QEvent::NativeGesture:
    case QEvent::DragEnter:
    case QEvent::DragMove:
    case QEvent::Drop:
      break;
    case QEvent::Close:
      if (event.spontaneous()) break;
      return false;
    default:
      return false;
  }
  const QWidget* widget = WidgetOf(window);
  return widget && widget->windowType() != Qt::Popup && Over(widget);
}

QWindow* Keyboard::TargetOf(QWindow* window, Id followed) const {
  if (const QWidget* list = DroppedList(); list && list->windowHandle())
    return list->windowHandle();
  const QWidget* widget = window ? WidgetOf(window) : nullptr;
  const bool isThere = widget && widget->isVisible();
  if (const QDialog* asks = widget ? QuestionFor(widget) : question()) {
    if (isThere && IsInside(*asks, widget)) return window;
    const bool isWary = std::ranges::any_of(
        asked_, [&](const Asked& a) { return a.dialog == asks && !a.wariness.hasExpired(); });
    return isWary ? nullptr : asks->windowHandle();
  }
  if (isThere && followed == front_ && TakesKeys(*window)) return window;
  for (const QWidget* frame : QApplication::topLevelWidgets())
    if (frame->windowHandle() && frame->property(kViewId).toInt() == front_)
      return frame->windowHandle();
  return window;
}

Keyboard::Asked* Keyboard::AskedIn(const QWindow& window) {
  const auto found = std::ranges::find_if(
      asked_, [&](const Asked& a) { return a.dialog && a.dialog->windowHandle() == &window; });
  return found == asked_.end() ? nullptr : &*found;
}

bool Keyboard::HasFollowed(const QWindow& target) {
  Asked* asked = AskedIn(target);
  if (!asked || asked->patience.hasExpired()) return true;
  if (LookForDesktops(*asked)) return asked->desktops;
  // Without a window manager, no window has the focus.
  return QGuiApplication::applicationState() != Qt::ApplicationActive;
}

bool Keyboard::PassOn(const QWindow& target, const QEvent& event) {
  const Asked* asked = AskedIn(target);
  if (!asked || !asked->dialog->testAttribute(Qt::WA_DontShowOnScreen)) return false;
  const auto* key = dynamic_cast<const QKeyEvent*>(&event);
  if (key && asked->desktops) XWindows::Here()->Send(*key, asked->desktops);
  return true;
}

void Keyboard::Linger(QWidget& window) {
  window.hide();
  QTimer::singleShot(kPatience, &window, &QObject::deleteLater);
}

void Keyboard::HandOn(const QWidget& from) const {
  const QWidget* next = from.parentWidget() ? from.parentWidget()->window() : nullptr;
  if (next && Over(next)) next = Over(next);
  const XWindows* windows = XWindows::Here();
  const QWindow* window = from.windowHandle();
  if (windows && next && next->isVisible() && window && window->isActive()) windows->Focus(*next);
}

}  // namespace vlt::ui::qt
