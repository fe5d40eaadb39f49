// Fonts as programs ask for them, and as Qt knows them.
#pragma once

#include <QFont>

#include "drawing/canvas.h"

namespace vlt::ui::qt {

QFont ToQt(const Font& font);
Font FromQt(const QFont& font);

}  // namespace vlt::ui::qt
