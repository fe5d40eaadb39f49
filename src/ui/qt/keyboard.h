// When a window goes, the desktop takes a moment to give the keyboard to the next one, and what is typed meanwhile
// is lost. So whoever goes hands it on first.
#pragma once

class QWidget;

namespace vlt::ui::qt {

void HandOnKeyboard(const QWidget& from);  // to the window that it belongs to

}  // namespace vlt::ui::qt
