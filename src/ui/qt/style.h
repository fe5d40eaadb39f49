// The desktop's style, but for what would hold up the start of every program.
#pragma once

#include <QProxyStyle>

namespace vlt::ui::qt {

class Style : public QProxyStyle {
 public:
  QIcon standardIcon(StandardPixmap which, const QStyleOption* option,
                     const QWidget* widget) const override;
};

}  // namespace vlt::ui::qt
