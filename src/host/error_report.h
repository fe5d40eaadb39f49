// The words for an error that no program has taken: what stopped, why, and what may help.
#pragma once

#include <string>
#include <vector>

#include "core/interpreter.h"

namespace vlt {

struct ErrorReport {
  enum Case {
    kIsHere,  // the program has stopped at it
    kIsLast,  // the interpreter ends with it: the message names the program for readers of a log
    kHasEndedProgram  // that was called from outside and is gone
  };

  std::vector<std::string> lines;  // the statement and the message
  // Where it came from, which name or value was wrong, what to do.
  std::vector<std::string> details;
};
ErrorReport ReportOf(Interpreter& in, int error, ErrorReport::Case when);

}  // namespace vlt
