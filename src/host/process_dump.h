// The state of the interpreter as text for a person who looks for a fault: what runs, which files are open, which
// objects, windows and controls there are.
#pragma once

#include <string>
#include <string_view>

#include "core/interpreter.h"

namespace vlt {

std::string ProcessDump(Interpreter& in);
std::string WithCapital(std::string_view name);  // a name as such texts show it

// What the interpreter has done so far, in lines.
std::string UseSoFar(Interpreter& in);

}  // namespace vlt
