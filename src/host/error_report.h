// The words for an error that no program has taken: what stopped, why, and what may help.
#pragma once

#include <string>
#include <vector>

#include "core/interpreter.h"

namespace vlt {

struct ErrorReport {
  std::vector<std::string> lines;  // the statement and the message
  // Where it came from, which name or value was wrong, what to do.
  std::vector<std::string> details;
};
// `isLast`: the interpreter ends with it, so that whoever reads it in a log needs to know what ran.
ErrorReport ReportOf(Interpreter& in, int error, bool isLast);

}  // namespace vlt
