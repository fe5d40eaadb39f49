// The desktop's style, changed where it would slow down the start of every program or take memory for every
// button, and where large letters or dark colours need it.
#pragma once

#include <QProxyStyle>
#include <vector>

namespace vlt::ui::qt {

class Style : public QProxyStyle {
 public:
  QIcon standardIcon(StandardPixmap which, const QStyleOption* option,
                     const QWidget* widget) const override;
  int pixelMetric(PixelMetric metric, const QStyleOption* option,
                  const QWidget* widget) const override;
  void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* painter,
                     const QWidget* widget) const override;
  void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                          QPainter* painter, const QWidget* widget) const override;
  using QProxyStyle::polish;
  void polish(QPalette& desktop) override;

 private:
  void SharePalette(const QStyleOption& option) const;

  mutable std::vector<QPalette> palettes_;  // distinct palettes
};

}  // namespace vlt::ui::qt
