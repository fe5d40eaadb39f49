// DUMP: the state of the running program as text that a person can read.
#pragma once

#include <string>
#include <string_view>

#include "core/interpreter.h"

namespace vlt {

// Two short forms for a debugger at the other end of a line. All call levels in one line, the parts
// behind "|", the levels behind "#"; and one variable, "NAME=value" and a tab. The level is
// numbered as DUMP does; any number that names none means the global variables.
std::string DumpCallLevels(Interpreter& in);
std::string DumpNamedVariable(Interpreter& in, int level, std::string_view name);

// The word of the statement that has opened a block.
Token FrameWord(FrameKind kind);

// What the statement shows, in lines; the cursor stands behind its channel clause. The channel's
// separator is shown by its name.
std::string DumpState(Interpreter& in, Cursor& c, int separator);

}  // namespace vlt
