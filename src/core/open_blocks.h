// Loops and blocks without their end: the program runs them once and says nothing.
#pragma once

#include <string>

#include "core/interpreter.h"

namespace vlt {

// "FOR in line 10 has no NEXT", for the running program, which is about to end. Empty where the program has any such
// end: a loop may be left by GOTO.
std::string UnclosedBlock(const Interpreter& in);

}  // namespace vlt
