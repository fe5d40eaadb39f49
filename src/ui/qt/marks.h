// Icons and arrows that desktops lack or have in one size only.
#pragma once

#include <QIcon>
#include <QPainter>
#include <QStyle>
#include <QStyleOption>

namespace vlt::ui::qt {

// Returns the icon of a message box if no icon theme has one. Empty for other icons.
QIcon PlainIcon(QStyle::StandardPixmap which);

// Draws an arrow, or the mark of a branch, that is as large as the text next to it. Returns false for text of
// the usual size, where the style's own arrows fit.
bool DrawLargeArrow(QStyle::PrimitiveElement element, const QStyleOption& option,
                    QPainter& painter);

}  // namespace vlt::ui::qt
