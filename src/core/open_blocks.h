// Where loops and blocks begin and end, for those who look at them from outside.
#pragma once

#include <string>

#include "core/interpreter.h"

namespace vlt {

// "FOR in line 10 has no NEXT", for the running program, which is about to end: it runs that once and says nothing. Empty
// where the program has any such end: a loop may be left by GOTO.
std::string UnclosedBlock(const Interpreter& in);

// The block or loop that a statement opens belongs to it: who goes on behind its failed condition passes over all of it.
// Null where it opens none, or where that has no end.
const Step* BehindBlock(Interpreter& in, const Step& step);

// The line of the statement that has opened it; 0 for one that was typed.
int LineOf(Interpreter& in, const ControlFrame& frame);

}  // namespace vlt
