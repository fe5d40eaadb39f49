#include "ui/qt/widgets/widget_maker.h"

#include <QApplication>
#include <QtUiTools/QUiLoader>

namespace vlt::ui::qt {
namespace {

// Plug-ins lie in the folder "designer" beside the interpreter.
class LoaderMaker : public WidgetMaker {
 public:
  LoaderMaker() { loader_.addPluginPath(QApplication::applicationDirPath() + "/designer"); }
  QStringList Names() override { return loader_.availableWidgets(); }
  QWidget* Make(const QString& name, QWidget* parent) override {
    return Names().contains(name) ? loader_.createWidget(name, parent) : nullptr;
  }

 private:
  QUiLoader loader_;
};

}  // namespace
}  // namespace vlt::ui::qt

extern "C" __attribute__((visibility("default"))) vlt::ui::qt::WidgetMaker* VltGetWidgetMaker() {
  static auto* const maker = new vlt::ui::qt::LoaderMaker;
  return maker;
}
