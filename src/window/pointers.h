// The mouse pointers that settings know by number. Cursor5=*cross in [Config] gives number 5 another shape.
#pragma once

#include "platform/ini_file.h"
#include "ui/system.h"

namespace vlt {

// 0 for a number that there is not.
ui::Pointer PointerNumber(const IniFile& settings, int number);

}  // namespace vlt
