// Who sits at the program's terminal.
#pragma once

#include "core/interpreter.h"

namespace vlt {

// Channel 0 is that of somebody for whom this process was started, or who works at a port of this machine. Anybody else
// has merely reached the program: he gets what it shows, and no prompt, message or trace.
bool MayCommand(Interpreter& in);

}  // namespace vlt
