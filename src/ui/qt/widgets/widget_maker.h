// What few programs show, and what takes half as long to load as all other windows: widgets by the names of their
// classes, and the dialog for printers. So they are a library of their own, vltwidgets, for the first that asks.
#pragma once

#include <QDialog>
#include <QStringList>

namespace vlt::ui::qt {

class WidgetMaker {
 public:
  virtual ~WidgetMaker() = default;
  virtual QStringList Names() = 0;
  virtual QWidget* Make(const QString& name, QWidget* parent) = 0;  // null for an unknown one

  // Both settings are a list such as PRINTER=Office;COPIES=2.
  virtual QDialog* MakePrinterDialog(const QString& settings, QWidget* owner) = 0;
  virtual QString ChosenIn(QDialog& printerDialog) = 0;
};

// What libvltwidgets offers. The maker stays until the process ends.
using GetWidgetMaker = WidgetMaker* (*)();
inline constexpr const char* kGetWidgetMakerName = "VltGetWidgetMaker";

WidgetMaker* LoadWidgetMaker();  // null where that library is missing

}  // namespace vlt::ui::qt
