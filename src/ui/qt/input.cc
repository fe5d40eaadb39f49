#include "ui/qt/input.h"

#include <QAbstractButton>
#include <QApplication>
#include <QDialog>
#include <QHelpEvent>
#include <QInputMethodEvent>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QScrollBar>
#include <QTimer>
#include <QWhatsThis>
#include <QWidget>
#include <QWindow>
#include <algorithm>

#include "ui/qt/views.h"

// Private function of Qt, also used by its test library: finds the shortcut for a key, before the window gets
// the key.
bool qt_sendShortcutOverrideEvent(QObject* receiver, ulong time, int key,
                                  Qt::KeyboardModifiers modifiers, const QString& text,
                                  bool repeats, ushort count);

namespace vlt::ui::qt {

int ToModifiers(Qt::KeyboardModifiers modifiers) {
  return (modifiers & Qt::ShiftModifier ? kShift : 0) |
         (modifiers & Qt::ControlModifier ? kControl : 0) |
         (modifiers & Qt::AltModifier ? kAlt : 0);
}

static bool IsBreak(const QKeyEvent& event) {
  return event.nativeVirtualKey() == kBreakSign || event.key() == Qt::Key_Cancel ||
         (event.key() == Qt::Key_Pause && event.modifiers() & Qt::ControlModifier);
}

int KeyCode(const QKeyEvent& event) {
  if (IsBreak(event)) return kKeyBreak;
  int key = event.key();
  if (key >= Qt::Key_F1 && key <= Qt::Key_F24) return kKeyF1 + key - Qt::Key_F1;
  if (key >= Qt::Key_Space && key <= Qt::Key_ydiaeresis) return key;
  switch (key) {
    case Qt::Key_Backspace:
      return kKeyBackspace;
    case Qt::Key_Tab:
    case Qt::Key_Backtab:
      return kKeyTab;
    case Qt::Key_Return:
    case Qt::Key_Enter:
      return kKeyEnter;
    case Qt::Key_Escape:
      return kKeyEscape;
    case Qt::Key_Insert:
      return kKeyInsert;
    case Qt::Key_Delete:
      return kKeyDelete;
    case Qt::Key_Home:
      return kKeyHome;
    case Qt::Key_End:
      return kKeyEnd;
    case Qt::Key_PageUp:
      return kKeyPageUp;
    case Qt::Key_PageDown:
      return kKeyPageDown;
    case Qt::Key_Left:
      return kKeyLeft;
    case Qt::Key_Right:
      return kKeyRight;
    case Qt::Key_Up:
      return kKeyUp;
    case Qt::Key_Down:
      return kKeyDown;
    case Qt::Key_Menu:
      return kKeyMenu;
    default:
      return 0;
  }
}

static bool IsKey(const QEvent& event) {
  return event.type() == QEvent::KeyPress || event.type() == QEvent::KeyRelease;
}

static bool IsAction(const QEvent& event) {
  switch (event.type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
      return true;
    default:
      return IsKey(event);
  }
}

static DeferredInput::MakeEvent Copied(const QEvent& event) {
  std::shared_ptr<QEvent> copy(event.clone());
  return [copy] { return std::unique_ptr<QEvent>(copy->clone()); };
}

// Returns a function that creates copies of the event. A clone of a mouse event would share its position with
// later events.
static DeferredInput::MakeEvent Again(const QEvent& event) {
  auto* mouse = dynamic_cast<const QMouseEvent*>(&event);
  if (!mouse) return Copied(event);
  return [type = mouse->type(), place = mouse->scenePosition(), global = mouse->globalPosition(),
          button = mouse->button(), buttons = mouse->buttons(), modifiers = mouse->modifiers(),
          time = mouse->timestamp()] {
    auto again = std::make_unique<QMouseEvent>(type, place, global, button, buttons, modifiers);
    again->setTimestamp(time);  // Qt detects double clicks by it
    return again;
  };
}

// Handles requests for help. Qt sends QueryWhatsThis while the mouse moves, and WhatsThis on the click.
bool DeferredInput::TakeHelp(QWidget* widget, QHelpEvent& event) {
  event.accept();
  if (event.type() == QEvent::QueryWhatsThis) return true;
  QTimer::singleShot(0, [] { QWhatsThis::leaveWhatsThisMode(); });
  while (widget && !widget->property(kViewId).isValid()) widget = widget->parentWidget();
  if (!widget) return true;
  const QPoint place = widget->mapFromGlobal(event.globalPos());
  queue_.Add({.kind = Event::kHelpWished,
              .source = widget->property(kViewId).toInt(),
              .x = place.x(),
              .y = place.y()});
  return true;
}

// Returns true if the event must be queued. Mouse moves and text from input methods are queued too if they
// follow queued input.
bool DeferredInput::Waits(const QEvent& event) const {
  if (event.type() == QEvent::InputMethod)
    return (hold_ || !waiting_.empty() || !queue_.IsEmpty() || keyboard_.question()) &&
           !static_cast<const QInputMethodEvent&>(event).commitString().isEmpty();
  if (event.type() == QEvent::MouseMove)
    return !waiting_.empty() && static_cast<const QMouseEvent&>(event).buttons();
  return IsAction(event);
}

// Delivers queued input to a message box that Qt's own dialogs open. Qt runs an event loop until it is
// answered, so the usual delivery doesn't run.
void DeferredInput::ServeLoopOf(QDialog& box) {
  constexpr int kPause = 10;  // milliseconds
  delivering_ = false;        // the key that has opened the box is still being delivered
  keyboard_.Adopt(box);
  auto* timer = new QTimer(&box);
  connect(timer, &QTimer::timeout, &box, [this, &box] {
    if (isBroken_) return box.reject();
    while (box.isVisible() && DeliverNext(false)) continue;
  });
  connect(&box, &QDialog::finished, timer, &QObject::deleteLater);
  timer->start(kPause);
}

bool DeferredInput::eventFilter(QObject* receiver, QEvent* event) {
  if (event->type() == QEvent::Show)
    if (auto* box = qobject_cast<QDialog*>(receiver); box && box->isModal()) ServeLoopOf(*box);
  if (keyboard_.Refuses(receiver, *event)) {
    event->ignore();
    return true;
  }
  // Clicks at once: Qt would show the pressed button for a tenth of a second and accept further keys in the
  // meantime.
  if (event->type() == QEvent::Shortcut && !static_cast<QShortcutEvent*>(event)->isAmbiguous())
    if (auto* button = qobject_cast<QAbstractButton*>(receiver)) return button->click(), true;
  if (event->type() == QEvent::WhatsThis || event->type() == QEvent::QueryWhatsThis)
    return TakeHelp(qobject_cast<QWidget*>(receiver), static_cast<QHelpEvent&>(*event));
  if (event->type() == QEvent::ApplicationPaletteChange) queue_.Add({.kind = Event::kRecoloured});
  // Scroll bars have context menus with an event loop of their own, which would block the interpreter.
  if (event->type() == QEvent::ContextMenu && qobject_cast<QScrollBar*>(receiver)) return true;
  if (event->type() == QEvent::ShortcutOverride && !delivering_) {
    event->accept();  // menus and buttons with access keys are opened in order, too
    return true;
  }
  // Sent to the widget, not to the window.
  const bool isComposed = event->type() == QEvent::InputMethod;
  if (delivering_ || (!isComposed && !receiver->isWindowType()) || !Waits(*event)) return false;
  if (event->type() == QEvent::KeyPress && IsBreak(static_cast<const QKeyEvent&>(*event))) {
    Forget();  // earlier input isn't meant for the program's reaction to the break
    isBroken_ = true;
    // Recorded directly, since a message box or menu would consume it.
    queue_.Add({.kind = Event::kKey, .code = kKeyBreak});
    return true;
  }
  // Qt marks the press before a double click, so that widgets don't get it. Only a clone keeps that mark.
  if (event->type() == QEvent::MouseButtonPress) copyOfPress_ = Copied(*event);
  if (event->type() == QEvent::MouseButtonDblClick && !waiting_.empty())
    waiting_.back().make = copyOfPress_;
  if (isComposed) receiver = static_cast<QWidget*>(receiver)->window()->windowHandle();
  Add(receiver, Again(*event));
  event->accept();
  return true;
}

void DeferredInput::Add(QObject* window, MakeEvent make) {
  const bool isFirst = waiting_.empty();
  waiting_.push_back({window, std::move(make), keyboard_.followed()});
  if (!hold_) return;
  waiting_.back().passes = DoesPass(waiting_.back(), isFirst);
  const bool isClick = waiting_.back().make()->type() == QEvent::MouseButtonPress;
  if (isClick && !waiting_.back().passes) queue_.Add({.kind = Event::kClickWaits});
}

void DeferredInput::Hold(bool on) {
  if (std::exchange(hold_, on) == on || !on) return;
  for (Waiting& waiting : waiting_)
    waiting.passes = DoesPass(waiting, &waiting == &waiting_.front());
}

void DeferredInput::Forget() {
  std::erase_if(waiting_, [](const Waiting& waiting) { return !waiting.passes; });
}

static Id ViewOf(const QWidget* widget) {
  while (widget && !widget->property(kViewId).isValid()) widget = widget->parentWidget();
  return widget ? widget->property(kViewId).toInt() : 0;
}

bool DeferredInput::DoesPass(const Waiting& waiting, bool isFirst) {
  const std::unique_ptr<QEvent> event = waiting.make();
  const bool isPress = event->type() == QEvent::MouseButtonPress;
  if (!isPress && !IsKey(*event)) return pressPasses_;
  QWidget* widget = waiting.window ? WidgetOf(waiting.window) : nullptr;
  // Keys for a closed window are meant for another one, so they don't pass.
  if (!widget || !widget->isVisible() || !passes_) return false;
  const QWidget* frame = widget;  // menus and drop-down lists are windows of their own
  while (frame && !dynamic_cast<const FrameWidget*>(frame)) frame = frame->parentWidget();
  Event noted{.kind = isPress ? Event::kPress : Event::kKey};
  if (isPress) {
    const auto& mouse = static_cast<const QMouseEvent&>(*event);
    const QWidget* below = widget->childAt(mouse.position().toPoint());
    noted.source = ViewOf(below ? below : widget);
    noted.code = static_cast<int>(mouse.button());
  } else {
    const auto& key = static_cast<const QKeyEvent&>(*event);
    noted.source = ViewOf(widget->focusWidget() ? widget->focusWidget() : widget);
    noted.code = KeyCode(key);
    noted.modifiers = ToModifiers(key.modifiers());
  }
  const bool passes = passes_(noted, ViewOf(frame), isFirst);
  if (isPress) pressPasses_ = passes;
  return passes;
}

// Returns the window that the event is delivered to. Keys that were typed ahead go to the window that has the
// keyboard by now: a message box, a menu, or a window that was opened or activated since.
QObject* DeferredInput::TargetOf(const Waiting& waiting, const QEvent& event) const {
  if (waiting.passes || (!IsKey(event) && event.type() != QEvent::InputMethod))
    return waiting.window;
  return keyboard_.TargetOf(static_cast<QWindow*>(waiting.window.data()), waiting.followed);
}

static bool IsShortcut(QObject* target, const QEvent& event) {
  if (event.type() != QEvent::KeyPress) return false;
  const auto& key = static_cast<const QKeyEvent&>(event);
  const auto* window = qobject_cast<QWindow*>(target);
  QObject* focus = window ? window->focusObject() : nullptr;
  return qt_sendShortcutOverrideEvent(focus ? focus : target, key.timestamp(), key.key(),
                                      key.modifiers(), key.text(), key.isAutoRepeat(),
                                      static_cast<ushort>(key.count()));
}

void DeferredInput::Deliver() {
  isBroken_ = false;
  while (queue_.IsEmpty() && DeliverNext(hold_)) continue;
}

// Closes a text when a key is pressed over it (MenuItem::isNote). Returns true if the key was only meant for that.
static bool ClosesNote(const QEvent& event) {
  QWidget* const menu = QApplication::activePopupWidget();
  if (!menu || !menu->property(kIsNote).toBool() || event.type() != QEvent::KeyPress) return false;
  const auto& key = static_cast<const QKeyEvent&>(event);
  const int code = KeyCode(key);
  if (code == 0 && key.text().isEmpty()) return false;  // Shift alone
  menu->close();
  return code == kKeyEnter || code == kKeyEscape;
}

// Returns false if nothing can be delivered now.
bool DeferredInput::DeliverNext(bool holds) {
  const auto next = holds ? std::ranges::find_if(waiting_, &Waiting::passes) : waiting_.begin();
  if (waiting_.empty()) keyboard_.NothingWaits();
  if (next == waiting_.end()) return false;
  const std::unique_ptr<QEvent> event = next->make();
  if (ClosesNote(*event)) return waiting_.erase(next), true;
  QObject* target = TargetOf(*next, *event);
  const auto* window = qobject_cast<QWindow*>(target);
  if (window && !keyboard_.HasFollowed(*window)) return false;
  waiting_.erase(next);
  if (window && keyboard_.PassOn(*window, *event)) return true;
  if (target && event->type() == QEvent::InputMethod)
    target = static_cast<QWindow*>(target)->focusObject();
  if (!target) return true;
  delivering_ = true;
  if (!IsShortcut(target, *event)) QCoreApplication::sendEvent(target, event.get());
  delivering_ = false;
  return true;
}

}  // namespace vlt::ui::qt
