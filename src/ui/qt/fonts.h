// Converts fonts between Qt's type and ours.
#pragma once

#include <QFont>

#include "drawing/canvas.h"

namespace vlt::ui::qt {

QFont ToQt(const Font& font);
Font FromQt(const QFont& font);

}  // namespace vlt::ui::qt
