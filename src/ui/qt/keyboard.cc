#include "ui/qt/keyboard.h"

#include <QGuiApplication>
#include <QWidget>

#include "platform/library.h"

struct xcb_connection_t;

namespace vlt::ui::qt {

// X alone lets windows do that. Elsewhere the desktop sees to it.
void HandOnKeyboard(const QWidget& from) {
  using SetInputFocus =
      unsigned (*)(xcb_connection_t*, uint8_t revertTo, uint32_t window, uint32_t time);
  using Flush = int (*)(xcb_connection_t*);
  constexpr uint8_t kToParent = 2;
  const QWidget* next = from.parentWidget() ? from.parentWidget()->window() : nullptr;
  const auto* x11 = qGuiApp->nativeInterface<QNativeInterface::QX11Application>();
  // The platform of tests offers a part of it.
  const bool isReal = QGuiApplication::platformName() == "xcb";
  if (!isReal || !x11 || !next || !next->isVisible() || !from.isActiveWindow()) return;
  static Libraries libraries;
  static const int64_t xcb = libraries.Load("libxcb.so.1");
  const auto setFocus = reinterpret_cast<SetInputFocus>(libraries.Find(xcb, "xcb_set_input_focus"));
  const auto flush = reinterpret_cast<Flush>(libraries.Find(xcb, "xcb_flush"));
  if (!setFocus || !flush) return;
  setFocus(x11->connection(), kToParent, static_cast<uint32_t>(next->winId()), 0);
  flush(x11->connection());
}

}  // namespace vlt::ui::qt
