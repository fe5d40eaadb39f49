// DUMP: prints the state of the running program as readable text.
#pragma once

#include <string>
#include <string_view>

#include "core/interpreter.h"

namespace vlt {

// Two short forms for a remote debugger. DumpCallLevels returns all call levels in one line, with
// "|" after each item and "#" between levels. DumpNamedVariable returns one variable as
// "NAME=value" and a tab. Levels are numbered as in DUMP; a number without a level stands for the
// global variables.
std::string DumpCallLevels(Interpreter& in);
std::string DumpNamedVariable(Interpreter& in, int level, std::string_view name);

// Returns the word of the statement that has opened the block.
Token FrameWord(FrameKind kind);

// Returns the lines that DUMP prints. Requires: the cursor is after the channel clause.
// `separator`: the channel's field separator, which is shown as SEP.
std::string DumpState(Interpreter& in, Cursor& c, int separator);

}  // namespace vlt
