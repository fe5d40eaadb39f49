// The state of the interpreter as text for troubleshooting: running programs, open files, objects,
// windows and controls.
#pragma once

#include <string>
#include <string_view>

#include "core/interpreter.h"

namespace vlt {

std::string ProcessDump(Interpreter& in);
std::string WithCapital(std::string_view name);  // a name as such texts show it

// Returns statistics of the interpreter, such as file reads and program loads, in lines.
std::string UseSoFar(Interpreter& in);

}  // namespace vlt
