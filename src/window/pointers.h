// The mouse pointers that settings identify by number. Cursor5=*cross in [Config] changes the shape of number
// 5.
#pragma once

#include "platform/ini_file.h"
#include "ui/system.h"

namespace vlt {

// An unknown number returns the pointer for number 0.
ui::Pointer PointerNumber(const IniFile& settings, int number);

}  // namespace vlt
