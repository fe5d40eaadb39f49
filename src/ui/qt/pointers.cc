/*
 * Turns the program's pointers into Qt cursors, by a table where Qt has the shape and by drawing
 * where it doesn't.
 */
#include "ui/qt/pointers.h"

#include <QGuiApplication>
#include <QPainter>
#include <QPixmap>

namespace vlt::ui::qt {

// Draws a smiling or sad face: desktops have no such pointers.
static QCursor Face(bool isHappy) {
  constexpr int kSize = 24;
  constexpr int kSmile = 200 * 16, kSulk = 20 * 16, kArc = 140 * 16;  // in sixteenths of a degree
  const double scale = qGuiApp->devicePixelRatio();
  // Has more pixels on a scaled display, while the drawing below still counts in 24 points.
  QPixmap picture(QSize(kSize, kSize) * scale);
  picture.setDevicePixelRatio(scale);
  picture.fill(Qt::transparent);
  QPainter painter(&picture);
  painter.setRenderHint(QPainter::Antialiasing);
  painter.setPen(QPen(Qt::black, 1.5));
  painter.setBrush(QColor(255, 221, 85));
  painter.drawEllipse(2, 2, kSize - 4, kSize - 4);
  // Angles run anticlockwise from the right. The smile spans 200 to 340 degrees, the lower part of
  // its ellipse; the sad mouth spans 20 to 160, the upper part, so its ellipse is placed lower.
  painter.drawArc(7, isHappy ? 7 : 15, kSize - 14, 9, isHappy ? kSmile : kSulk, kArc);
  painter.setBrush(Qt::black);
  for (const int x : {8, 14}) painter.drawEllipse(x, 8, 2, 2);
  return QCursor(picture, kSize / 2, kSize / 2);
}

QCursor ToQt(Pointer pointer) {
  // Indexed by the value of the pointer, so the order must match the enum. The faces and kNone are
  // handled separately.
  static constexpr Qt::CursorShape kShapes[] = {
      Qt::ArrowCursor,     Qt::IBeamCursor,     Qt::PointingHandCursor, Qt::ForbiddenCursor,
      Qt::WaitCursor,      Qt::CrossCursor,     Qt::SizeHorCursor,      Qt::SizeVerCursor,
      Qt::SizeFDiagCursor, Qt::SizeBDiagCursor, Qt::SizeAllCursor,      Qt::UpArrowCursor,
      Qt::WhatsThisCursor, Qt::BusyCursor};
  if (pointer == Pointer::kHappy || pointer == Pointer::kSad)
    return Face(pointer == Pointer::kHappy);
  return pointer == Pointer::kNone ? Qt::BlankCursor : kShapes[static_cast<size_t>(pointer)];
}

}  // namespace vlt::ui::qt
