// Mouse pointer shapes.
#pragma once

#include <QCursor>

#include "ui/system.h"

namespace vlt::ui::qt {

QCursor ToQt(Pointer pointer);

}  // namespace vlt::ui::qt
