// Converts keys between the window system and the input ring (key_definitions.h).
#pragma once

#include <string>

#include "ui/system.h"

namespace vlt {

std::string KeyBytes(int code, int modifiers);  // empty for keys that terminals don't have
int UiKey(int keyCode);                         // converts a KeyCode back; 0: none

}  // namespace vlt
