#include "ui/qt/input.h"

#include <QCoreApplication>
#include <QHelpEvent>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QScrollBar>
#include <QTimer>
#include <QWhatsThis>
#include <QWidget>
#include <QWindow>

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

static bool IsAction(const QEvent& event) {
  switch (event.type()) {
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
      return true;
    default:
      return false;
  }
}

static HeldInput::MakeEvent Copied(const QEvent& event) {
  std::shared_ptr<QEvent> copy(event.clone());
  return [copy] { return std::unique_ptr<QEvent>(copy->clone()); };
}

// A copy of a mouse event would share its place with all later ones.
static HeldInput::MakeEvent Again(const QEvent& event) {
  auto* mouse = dynamic_cast<const QMouseEvent*>(&event);
  if (!mouse) return Copied(event);
  return [type = mouse->type(), place = mouse->scenePosition(), global = mouse->globalPosition(),
          button = mouse->button(), buttons = mouse->buttons(), modifiers = mouse->modifiers(),
          time = mouse->timestamp()] {
    auto again = std::make_unique<QMouseEvent>(type, place, global, button, buttons, modifiers);
    again->setTimestamp(time);  // by which Qt knows double clicks
    return again;
  };
}

// Asked while the mouse moves, and then with a click.
bool HeldInput::TakeHelp(QWidget* widget, QHelpEvent& event) {
  event.accept();
  if (event.type() == QEvent::QueryWhatsThis) return true;
  QTimer::singleShot(0, [] { QWhatsThis::leaveWhatsThisMode(); });
  while (widget && !widget->property(kViewId).isValid()) widget = widget->parentWidget();
  if (!widget) return true;
  const QPoint place = widget->mapFromGlobal(event.globalPos());
  notes_.Add({.kind = Event::kHelpWished,
              .source = widget->property(kViewId).toInt(),
              .x = place.x(),
              .y = place.y()});
  return true;
}

bool HeldInput::eventFilter(QObject* receiver, QEvent* event) {
  if (event->type() == QEvent::WhatsThis || event->type() == QEvent::QueryWhatsThis)
    return TakeHelp(qobject_cast<QWidget*>(receiver), static_cast<QHelpEvent&>(*event));
  if (event->type() == QEvent::ApplicationPaletteChange) notes_.Add({.kind = Event::kRecoloured});
  // Scroll bars have menus of their own, in which the interpreter would wait as well.
  if (event->type() == QEvent::ContextMenu && qobject_cast<QScrollBar*>(receiver)) return true;
  if (delivering_ || !receiver->isWindowType()) return false;
  // A move that comes behind a held press belongs behind it.
  bool waits = IsAction(*event) || (event->type() == QEvent::MouseMove && !waiting_.empty());
  if (!waits) return false;
  if (event->type() == QEvent::KeyPress && IsBreak(static_cast<const QKeyEvent&>(*event))) {
    notes_.Add({.kind = Event::kKey, .code = kKeyBreak});  // boxes and menus would keep it
    return true;
  }
  // The press right before a double click has a mark, by which Qt keeps it from widgets. Only a copy has it too.
  if (event->type() == QEvent::MouseButtonPress) copyOfPress_ = Copied(*event);
  if (event->type() == QEvent::MouseButtonDblClick && !waiting_.empty())
    waiting_.back().make = copyOfPress_;
  Add(receiver, Again(*event));
  event->accept();
  return true;
}

void HeldInput::Deliver() {
  while (!hold && !waiting_.empty() && notes_.IsEmpty()) {
    Waiting next = std::move(waiting_.front());
    waiting_.pop_front();
    if (!next.window) continue;
    std::unique_ptr<QEvent> event = next.make();
    delivering_ = true;
    QCoreApplication::sendEvent(next.window, event.get());
    delivering_ = false;
  }
}

}  // namespace vlt::ui::qt
