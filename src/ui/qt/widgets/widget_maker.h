// Widgets by the names of their classes. What makes them needs a third of all that a window loads: so it is a library
// of its own, vltwidgets, for the first program that has one.
#pragma once

#include <QStringList>
#include <QWidget>

namespace vlt::ui::qt {

class WidgetMaker {
 public:
  virtual ~WidgetMaker() = default;
  virtual QStringList Names() = 0;
  virtual QWidget* Make(const QString& name, QWidget* parent) = 0;  // null for an unknown one
};

// What libvltwidgets offers. The maker stays until the process ends.
using GetWidgetMaker = WidgetMaker* (*)();
inline constexpr const char* kGetWidgetMakerName = "VltGetWidgetMaker";

}  // namespace vlt::ui::qt
