// Parts of controls in the desktop's style, for whoever draws a control himself.
#pragma once

#include <QPainter>
#include <QStyleOptionHeader>

#include "ui/system.h"

namespace vlt::ui::qt {

inline bool IsDark(const QColor& ground) {
  return ground.lightness() < 128;
}

// Of fields and lists: one that can be seen on dark ground too.
QColor EdgeColour(const QPalette& palette);

// A line around it. Pens of one point miss the first pixel where the display's scale is no whole number.
void DrawEdge(QPainter& painter, const QRect& place, const QColor& colour);

void DrawPart(QPainter& painter, const QWidget& like, Part part, QRect place, int state);

// A heading that may also have a text.
QStyleOptionHeader Heading(const QWidget& like, QRect place, int state);
void DrawHeading(QPainter& painter, const QWidget& like, const QStyleOptionHeader& heading);

// Selected rows and cells, while the keyboard is elsewhere: paler than the others in every style.
QColor IdleSelection(const QPalette& palette);
QColor IdleSelectionText(const QPalette& palette);

}  // namespace vlt::ui::qt
