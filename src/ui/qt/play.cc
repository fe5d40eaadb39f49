// Simulates actions of the user for tests and screenshots.
#include <QAbstractButton>
#include <QFileDialog>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMenuBar>
#include <QMouseEvent>
#include <QWindow>

#include "ui/qt/system.h"
#include "ui/qt/text.h"

namespace vlt::ui::qt {

static int ToQtKey(int code) {
  // Indexed by the distance from kKeyBackspace, so the order must follow the program's key codes.
  // The 0 stands for a key that Qt gets without a key code.
  static constexpr int kKeys[] = {
      Qt::Key_Backspace, Qt::Key_Tab,   Qt::Key_Return, Qt::Key_Escape, Qt::Key_Insert,
      Qt::Key_Delete,    Qt::Key_Home,  Qt::Key_End,    Qt::Key_PageUp, Qt::Key_PageDown,
      Qt::Key_Left,      Qt::Key_Right, Qt::Key_Up,     Qt::Key_Down,   0,
      Qt::Key_Menu};
  // Tested first, because function keys lie beyond the table: kKeyF1 + 4 gives Qt::Key_F5. Codes
  // below kKeyBackspace pass unchanged, as Qt's codes for capital letters and digits are their
  // characters.
  if (code >= kKeyF1) return Qt::Key_F1 + code - kKeyF1;
  return code >= kKeyBackspace ? kKeys[code - kKeyBackspace] : code;
}

static QString Plain(const QString& caption) {
  // "&Save\tCtrl+S" becomes "Save", so a path needs neither the access key nor the shortcut.
  return caption.section('\t', 0, 0).remove('&');
}

// Chooses a menu item by its path of captions, such as "File/Close".
static void Choose(const QWidget& menu, const QStringList& path) {
  QList<QAction*> items = menu.actions();
  for (qsizetype depth = 0; depth < path.size(); ++depth) {
    auto found = std::find_if(items.begin(), items.end(), [&](const QAction* item) {
      return item->isEnabled() && Plain(item->text()) == path[depth];
    });
    // A caption that is absent or disabled ends the search without triggering anything.
    if (found == items.end()) return;
    QAction* item = *found;
    if (depth + 1 == path.size()) return item->trigger();
    if (!item->menu()) return;
    items = item->menu()->actions();
  }
}

// Presses a button of the open message box, or chooses the file in the open dialog.
static void Answer(QDialog* dialog, const QString& text) {
  if (!dialog) return;
  if (auto* files = qobject_cast<QFileDialog*>(dialog)) {
    if (auto* name = files->findChild<QLineEdit*>()) name->setText(text);
    return dialog->accept();
  }
  for (QAbstractButton* button : dialog->findChildren<QAbstractButton*>())
    if (Plain(button->text()) == text) return button->click();
}

// Simulated input is queued after input that already waits, and delivered in the same way.
void QtSystem::Play(const Event& event) {
  // Comes before the search for a widget, because the answer goes to the question that keyboard_
  // holds, whatever the source is.
  if (event.kind == Event::kAnswered) return Answer(keyboard_.question(), PathToQt(event.text));
  QWidget* widget = FindWidget(event.source);
  if (!widget) return;
  Qt::KeyboardModifiers modifiers;
  if (event.modifiers & kShift) modifiers |= Qt::ShiftModifier;
  if (event.modifiers & kControl) modifiers |= Qt::ControlModifier;
  if (event.modifiers & kAlt) modifiers |= Qt::AltModifier;
  QWindow* window = widget->window()->windowHandle();
  auto mouse = [&](QEvent::Type type) {
    QPoint global = widget->mapToGlobal(QPoint(event.x, event.y));
    // As in real input, a move has no button of its own, and after a release none is held.
    auto button = Qt::MouseButton(type == QEvent::MouseMove ? 0 : event.code);
    auto held = Qt::MouseButtons(type == QEvent::MouseButtonRelease ? 0 : event.code);
    // The event is sent to the window, and Qt finds the widget below the position itself. So the
    // place must be relative to the window.
    QPointF place = widget->window()->mapFromGlobal(global);
    // The event is built later, when Play may have returned, so the values are captured by copy.
    input_.Add(window, [=] {
      return std::make_unique<QMouseEvent>(type, place, QPointF(global), button, held, modifiers);
    });
  };
  auto key = [&](int code, const QString& text) {
    for (QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
      input_.Add(window, [=] {
        // A key without a Qt code is marked by kBreakSign as its native virtual key.
        return std::make_unique<QKeyEvent>(type, code, modifiers, 0, code ? 0 : kBreakSign, 0,
                                           text);
      });
    }
  };
  auto* frame = qobject_cast<QMainWindow*>(widget);
  switch (event.kind) {
    case Event::kKey:
      // A letter also gets its character as text, so PaneWidget reports it as kText unless Control
      // or Alt is held.
      key(ToQtKey(event.code), event.code < kKeyBackspace ? QString(QChar(event.code)).toLower()
                               : event.code == kKeyDelete ? QString(QChar(0x7F))
                                                          : QString());
      break;
    case Event::kText:
      for (char byte : event.text) {
        // The key code is that of the capital letter, as on a keyboard: "a" is sent as key 65 with
        // the text "a".
        key(ToQt(std::string_view(&byte, 1))[0].toUpper().unicode(),
            ToQt(std::string_view(&byte, 1)));
      }
      break;
    case Event::kPress:
      mouse(QEvent::MouseButtonPress);  // without a press, no widget gets the release
      if (event.twice) mouse(QEvent::MouseButtonDblClick);
      break;
    case Event::kRelease:
      mouse(QEvent::MouseButtonRelease);
      break;
    case Event::kMove:
      mouse(QEvent::MouseMove);
      break;
    case Event::kCloseWished:
      widget->close();
      break;
    case Event::kChosen:
      // An open popup menu comes before the menu bar, and the path then starts at its items.
      // Triggering an item doesn't close the popup, so that is done here.
      if (QWidget* menu = QApplication::activePopupWidget()) {
        Choose(*menu, ToQt(event.text).split('/'));
        menu->close();
      } else if (frame && frame->menuWidget()) {
        Choose(*frame->menuWidget(), ToQt(event.text).split('/'));
      }
      break;
    case Event::kResized:
      // The event has the size for the central widget. With a frame of 800 by 600 around 800 by
      // 560, a wish for 640 by 400 makes the frame 640 by 440.
      if (frame)
        frame->resize(frame->size() + QSize(event.x, event.y) - frame->centralWidget()->size());
      break;
    default:
      // Other kinds go directly to the program, without passing through a widget.
      queue_.Add(event);
      break;
  }
}

}  // namespace vlt::ui::qt
