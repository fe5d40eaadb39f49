// Looks up the beginnings and ends of loops and blocks.
#pragma once

#include <string>

#include "core/interpreter.h"

namespace vlt {

// Returns a warning such as "FOR in line 10 has no NEXT" for the running program, which is about to
// end: it has run such a loop or block only once, without an error. Returns an empty string if the
// program contains any matching end, because a loop may be left by GOTO.
std::string UnclosedBlock(const Interpreter& in);

// For *PROCEED: returns the step after a statement that has failed. If the statement opens a block
// or loop, that is skipped too. If it closes a loop, the loop is left.
const Step* StepAfterBlock(Interpreter& in, const Step& step);

// Returns the line of the statement that has opened the frame, or 0 if it was typed at the prompt.
int LineOf(Interpreter& in, const ControlFrame& frame);

}  // namespace vlt
