// Where loops and blocks begin and end, for those who look at them from outside.
#pragma once

#include <string>

#include "core/interpreter.h"

namespace vlt {

// "FOR in line 10 has no NEXT", for the running program, which is about to end: it runs that once and says nothing. Empty
// where the program has any such end: a loop may be left by GOTO.
std::string UnclosedBlock(const Interpreter& in);

// *PROCEED: the way on behind a statement that has failed. The block or loop that it opens belongs to it, and is passed
// over; behind the end of a loop the program has left that.
const Step* GoBehind(Interpreter& in, const Step& step);

// The line of the statement that has opened it; 0 for one that was typed.
int LineOf(Interpreter& in, const ControlFrame& frame);

}  // namespace vlt
