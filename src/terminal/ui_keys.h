// Keys of the window system as the input ring has them (key_definitions.h).
#pragma once

#include <string>

#include "ui/system.h"

namespace vlt {

std::string KeyBytes(int code, int modifiers);  // empty for a key that a terminal does not know
int UiKey(int keyCode);                         // the way back, for a KeyCode; 0: none

}  // namespace vlt
