// Widgets by class name, and the printer dialog. Few programs use them, and they take half as long to load as
// all other windows. Therefore they are in a library of their own, libvltwidgets, which is loaded on first
// use.
#pragma once

#include <QDialog>
#include <QStringList>

namespace vlt::ui::qt {

class WidgetMaker {
 public:
  virtual ~WidgetMaker() = default;
  virtual QStringList Names() = 0;
  virtual QWidget* Make(const QString& name, QWidget* parent) = 0;  // null for an unknown name

  // Both settings are strings such as PRINTER=Office;COPIES=2.
  virtual QDialog* MakePrinterDialog(const QString& settings, QWidget* owner) = 0;
  virtual QString ChosenIn(QDialog& printerDialog) = 0;
};

// Entry point of libvltwidgets. The maker exists until the process ends.
using GetWidgetMaker = WidgetMaker* (*)();
inline constexpr const char* kGetWidgetMakerName = "VltGetWidgetMaker";

WidgetMaker* LoadWidgetMaker();  // null if the library is missing

}  // namespace vlt::ui::qt
