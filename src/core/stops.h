// Lines before which a program can stop: the prompt's stop lines (">100") and the debugger's
// breakpoints. Each of these lines begins with an additional step that checks whether to stop. So
// all other lines run at full speed.
#pragma once

#include "core/interpreter.h"

namespace vlt {

// Inserts these steps into a program that is about to run.
void PutStops(Interpreter& in, Program& program);
// The same for all running programs, after a breakpoint was added.
void PutStops(Interpreter& in);

// Stops the program before this statement. Returns the step with which it continues, or null to end
// the run.
const Step* StopBefore(Interpreter& in, const Step* next, bool byInterrupt = false);
// The same, but the running statement is shown as the current one.
const Step* StopAt(Interpreter& in, const Step* next, bool byInterrupt = false);

}  // namespace vlt
