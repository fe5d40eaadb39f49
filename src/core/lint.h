// Statements that run without an error and do what nobody has meant.
#pragma once

#include <string>

#include "core/interpreter.h"

namespace vlt {

// The first one in a program's text, with its line and what to write instead. Empty where there is none.
std::string LintProgram(Interpreter& in, const Program& program);
// The same of the program that has just run, whose values may show more.
std::string LintLastRun(Interpreter& in);
// The same of a line that was typed at the prompt and has run.
std::string LintLastRun(Interpreter& in, const Line& typed);

}  // namespace vlt
