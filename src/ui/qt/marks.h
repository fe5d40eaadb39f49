// Marks that desktops lack or have in one size only.
#pragma once

#include <QIcon>
#include <QPainter>
#include <QStyle>
#include <QStyleOption>

namespace vlt::ui::qt {

// Of a box that tells or asks something, where no icon theme is installed. Empty for other pictures.
QIcon PlainIcon(QStyle::StandardPixmap which);

// An arrow, or the mark of a branch, that is as large as the letters beside it. False where those are no larger than
// usual, for which each style has arrows of its own.
bool DrawLargeArrow(QStyle::PrimitiveElement element, const QStyleOption& option,
                    QPainter& painter);

}  // namespace vlt::ui::qt
