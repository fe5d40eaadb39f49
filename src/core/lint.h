// Linter: finds statements that run without an error but can't be meant as written.
#pragma once

#include <string>

#include "core/interpreter.h"

namespace vlt {

// Returns a warning about the first such statement in a program: its line, and what to write
// instead. Empty if there is none.
std::string LintProgram(Interpreter& in, const Program& program);
// The same for the program that has just run. The values of its variables can reveal more mistakes.
std::string LintLastRun(Interpreter& in);
// The same for a line that was typed at the prompt and has run.
std::string LintLastRun(Interpreter& in, const Line& typed);

}  // namespace vlt
