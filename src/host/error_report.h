// Text of an error that no code has handled: what stopped, why, and what may help.
#pragma once

#include <string>
#include <vector>

#include "core/interpreter.h"

namespace vlt {

struct ErrorReport {
  enum Case {
    kIsHere,  // the program has stopped at the error
    kIsLast,  // the error ends the interpreter: the message names the program, for readers of a log
    kHasEndedProgram  // a program that was called from outside, which has ended
  };

  std::vector<std::string> lines;  // the statement and the message
  // Where the error came from, which name or value was wrong, what to do.
  std::vector<std::string> details;
};
ErrorReport ReportOf(Interpreter& in, int error, ErrorReport::Case when);

}  // namespace vlt
