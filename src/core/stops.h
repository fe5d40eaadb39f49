// Lines before which a program may stand still: the prompt's stop lines (">100") and the debugger's
// breakpoints. Each begins with a step of its own that asks whether it does. So all other lines run as fast
// as without any.
#pragma once

#include "core/interpreter.h"

namespace vlt {

// At those lines of a program that is about to run.
void PutStops(Interpreter& in, Program& program);
// The same in all that run, after somebody has named another line.
void PutStops(Interpreter& in);

// The program stands still before this statement. Gives the step where it goes on; null ends the run.
const Step* StandStill(Interpreter& in, const Step* next, bool byInterrupt = false);
// The same where another statement, the running one, is shown to whoever looks.
const Step* StandStillAt(Interpreter& in, const Step* next, bool byInterrupt = false);

}  // namespace vlt
