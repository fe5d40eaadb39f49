#include "ui/qt/style.h"

#include <QApplication>
#include <QIconEngine>
#include <QStyleOption>
#include <QWidget>
#include <algorithm>
#include <functional>
#include <utility>

#include "drawing/shown_colours.h"
#include "ui/qt/canvas.h"
#include "ui/qt/marks.h"
#include "ui/qt/parts.h"

namespace vlt::ui::qt {
namespace {

// An icon that is loaded when it is first painted.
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

// Every menu bar requests the icon for menus that have no room, and no other icon is needed at start-up.
// Loading its file would load the libraries for all image formats.
QIcon Style::standardIcon(StandardPixmap which, const QStyleOption* option,
                          const QWidget* widget) const {
  const bool isOfMenus = which == SP_ToolBarHorizontalExtensionButton;
  if (const QIcon plain = PlainIcon(which); !plain.isNull()) return plain;
  if (!isOfMenus) return QProxyStyle::standardIcon(which, option, widget);
  return QIcon(new LateIcon([this, which] { return QProxyStyle::standardIcon(which); }));
}

// Gives equal palettes the same identity. Styles cache their drawings by palette, and each widget has a
// palette of its own, so equal buttons would be cached separately.
void Style::SharePalette(const QStyleOption& option) const {
  constexpr size_t kMost = 64;
  QPalette& own = const_cast<QStyleOption&>(option).palette;
  const auto known = std::ranges::find(palettes_, own);
  if (known != palettes_.end()) {
    const QPalette::ColorGroup group = own.currentColorGroup();  // equal palettes may differ in it
    own = *known;
    own.setCurrentColorGroup(group);
    return;
  }
  if (palettes_.size() == kMost) palettes_.clear();
  palettes_.push_back(own);
}

// The marks of check boxes and radio buttons grow with their text, and scroll bars with the caption font.
int Style::pixelMetric(PixelMetric metric, const QStyleOption* option,
                       const QWidget* widget) const {
  const int usual = QProxyStyle::pixelMetric(metric, option, widget);
  const bool isMark = metric == PM_IndicatorWidth || metric == PM_IndicatorHeight ||
                      metric == PM_ExclusiveIndicatorWidth || metric == PM_ExclusiveIndicatorHeight;
  const bool isBar = metric == PM_ScrollBarExtent;
  if (!isBar && !(isMark && widget)) return usual;
  const QFontMetrics letters = isBar ? QFontMetrics(QApplication::font()) : widget->fontMetrics();
  return std::max(usual, letters.height() * 3 / 4);
}

void Style::drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                          const QWidget* widget) const {
  if (DrawLargeArrow(element, *option, *painter)) return;
  SharePalette(*option);
  QProxyStyle::drawPrimitive(element, option, painter, widget);
  // Styles draw outlines that are hardly visible on dark backgrounds.
  if (element == PE_PanelMenu && IsDark(option->palette.color(QPalette::Base)))
    return DrawEdge(*painter, option->rect, EdgeColour(option->palette));
  const bool isCheck = element == PE_IndicatorCheckBox,
             isRadio = element == PE_IndicatorRadioButton;
  if ((!isCheck && !isRadio) || !IsDark(option->palette.color(QPalette::Base))) return;
  const QRectF edge = QRectF(option->rect).adjusted(0.5, 0.5, -0.5, -0.5);
  painter->save();
  painter->setRenderHint(QPainter::Antialiasing, isRadio);
  painter->setPen(EdgeColour(option->palette));
  painter->setBrush(Qt::NoBrush);
  isCheck ? painter->drawRect(edge) : painter->drawEllipse(edge);
  painter->restore();
}

void Style::drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                               QPainter* painter, const QWidget* widget) const {
  SharePalette(*option);
  QProxyStyle::drawComplexControl(control, option, painter, widget);
}

// Raises the contrast of disabled texts. Forms below a dialog are disabled but must stay readable, which many
// desktops don't ensure, especially dark ones.
void Style::polish(QPalette& desktop) {
  QProxyStyle::polish(desktop);
  for (const auto& [text, ground] : {std::pair{QPalette::Text, QPalette::Base},
                                     {QPalette::WindowText, QPalette::Window},
                                     {QPalette::ButtonText, QPalette::Button}}) {
    const QColor shown = desktop.color(QPalette::Disabled, text),
                 below = desktop.color(QPalette::Disabled, ground);
    desktop.setColor(QPalette::Disabled, text,
                     ToQt(WithContrast(FromQt(shown), FromQt(below), kDimTextContrast)));
  }
}

}  // namespace vlt::ui::qt
