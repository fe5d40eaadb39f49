// Parts of controls in the desktop's style, for controls that are drawn here.
#pragma once

#include <QPainter>
#include <QStyleOptionHeader>

#include "ui/system.h"

namespace vlt::ui::qt {

inline bool IsDark(const QColor& ground) {
  return ground.lightness() < 128;
}

// Returns the colour for frames of fields and lists. It is visible on dark backgrounds too.
QColor EdgeColour(const QPalette& palette);

// Draws a rectangle one point wide. Filled rectangles are used because a pen of one point misses the first
// pixel at fractional display scales.
void DrawEdge(QPainter& painter, const QRect& place, const QColor& colour);

void DrawPart(QPainter& painter, const QWidget& like, Part part, QRect place, int state);

// Returns the options for a heading, to which the caller may add a text.
QStyleOptionHeader Heading(const QWidget& like, QRect place, int state);
void DrawHeading(QPainter& painter, const QWidget& like, const QStyleOptionHeader& heading);

// Colours of selected rows and cells without keyboard focus: paler than with focus, in every style.
QColor IdleSelection(const QPalette& palette);
QColor IdleSelectionText(const QPalette& palette);

}  // namespace vlt::ui::qt
