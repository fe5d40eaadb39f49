#include "ui/qt/marks.h"

#include <QApplication>
#include <QIconEngine>
#include <algorithm>

namespace vlt::ui::qt {
namespace {

struct Sign {
  QStyle::StandardPixmap which;
  const char* name;  // in icon themes
  QRgb colour;
  char16_t letter;
};
constexpr Sign kSigns[] = {
    {QStyle::SP_MessageBoxInformation, "dialog-information", 0xFF3C78B4, u'i'},
    {QStyle::SP_MessageBoxQuestion, "dialog-question", 0xFF3C78B4, u'?'},
    {QStyle::SP_MessageBoxWarning, "dialog-warning", 0xFFD69628, u'!'},
    {QStyle::SP_MessageBoxCritical, "dialog-error", 0xFFC43C3C, u'\u00D7'},
};

// Draws a white letter on a coloured disc.
class SignIcon : public QIconEngine {
 public:
  explicit SignIcon(const Sign& sign) : sign_(sign) {}

  void paint(QPainter* painter, const QRect& place, QIcon::Mode, QIcon::State) override {
    const double side = std::min(place.width(), place.height()) * 0.9;
    QRectF disc(0, 0, side, side);
    disc.moveCenter(QRectF(place).center());
    QFont font = QApplication::font();
    font.setBold(true);
    font.setPixelSize(std::max(static_cast<int>(side * 0.7), 1));
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    painter->setPen(Qt::NoPen);
    painter->setBrush(QColor::fromRgb(sign_.colour));
    painter->drawEllipse(disc);
    painter->setPen(Qt::white);
    painter->setFont(font);
    painter->drawText(disc, Qt::AlignCenter, QChar(sign_.letter));
    painter->restore();
  }
  QPixmap pixmap(const QSize& pixels, QIcon::Mode mode, QIcon::State state) override {
    QPixmap picture(pixels);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    paint(&painter, QRect({}, pixels), mode, state);
    return picture;
  }
  QIconEngine* clone() const override { return new SignIcon(sign_); }

 private:
  const Sign& sign_;
};

}  // namespace

QIcon PlainIcon(QStyle::StandardPixmap which) {
  const auto sign = std::ranges::find(kSigns, which, &Sign::which);
  if (sign == std::end(kSigns) || !QIcon::fromTheme(sign->name).isNull()) return {};
  return QIcon(new SignIcon(*sign));
}

bool DrawLargeArrow(QStyle::PrimitiveElement element, const QStyleOption& option,
                    QPainter& painter) {
  constexpr int kUsualLine = 22;  // in points
  const int line = option.fontMetrics.height();
  if (line <= kUsualLine) return false;
  int turn;  // rotation in degrees; 0 points down
  switch (element) {
    case QStyle::PE_IndicatorArrowDown:
      turn = 0;
      break;
    case QStyle::PE_IndicatorArrowLeft:
      turn = 90;
      break;
    case QStyle::PE_IndicatorArrowUp:
      turn = 180;
      break;
    case QStyle::PE_IndicatorArrowRight:
      turn = 270;
      break;
    case QStyle::PE_IndicatorBranch:
      if (!(option.state & QStyle::State_Children)) return false;
      turn = option.state & QStyle::State_Open ? 0 : 270;
      break;
    default:
      return false;
  }
  const double half = std::min({line / 2, option.rect.width(), option.rect.height()}) / 2.0;
  const QPointF corners[] = {{-half, -half / 2}, {half, -half / 2}, {0, half / 2}};
  const bool isEnabled = option.state & QStyle::State_Enabled;
  painter.save();
  painter.setRenderHint(QPainter::Antialiasing);
  painter.translate(QRectF(option.rect).center());
  painter.rotate(turn);
  painter.setPen(Qt::NoPen);
  painter.setBrush(option.palette.color(isEnabled ? QPalette::Active : QPalette::Disabled,
                                        QPalette::ButtonText));
  painter.setOpacity(0.7);
  painter.drawPolygon(corners, 3);
  painter.restore();
  return true;
}

}  // namespace vlt::ui::qt
