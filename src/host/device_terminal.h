// Permissions of the user at the program's terminal.
#pragma once

#include "core/interpreter.h"

namespace vlt {

// Returns true if the user on channel 0 may give commands: the user who has started this process or
// works at a port of this machine. A client from elsewhere only sees the program's output, and no
// prompt, message or trace.
bool MayCommand(Interpreter& in);

}  // namespace vlt
