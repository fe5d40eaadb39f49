#include "ui/qt/style.h"

#include <QIconEngine>
#include <functional>
#include <utility>

namespace vlt::ui::qt {
namespace {

// One that is read when somebody gets to see it.
class LateIcon : public QIconEngine {
 public:
  explicit LateIcon(std::function<QIcon()> read) : read_(std::move(read)) {}

  void paint(QPainter* painter, const QRect& place, QIcon::Mode mode, QIcon::State state) override {
    read_().paint(painter, place, Qt::AlignCenter, mode, state);
  }
  QPixmap pixmap(const QSize& pixels, QIcon::Mode mode, QIcon::State state) override {
    return read_().pixmap(pixels, 1, mode, state);
  }
  QIconEngine* clone() const override { return new LateIcon(read_); }

 private:
  std::function<QIcon()> read_;
};

}  // namespace

// Every menu bar asks for the one behind which stand menus without room, and no other is needed at the start. Its
// file would have the libraries of all kinds of pictures loaded.
QIcon Style::standardIcon(StandardPixmap which, const QStyleOption* option,
                          const QWidget* widget) const {
  const bool isOfMenus = which == SP_ToolBarHorizontalExtensionButton;
  if (!isOfMenus) return QProxyStyle::standardIcon(which, option, widget);
  return QIcon(new LateIcon([this, which] { return QProxyStyle::standardIcon(which); }));
}

}  // namespace vlt::ui::qt
