// Statements that run without an error and do what nobody has meant.
#pragma once

#include <string>

#include "core/program.h"

namespace vlt {

// The first one with its line, and what to write instead. Empty where there is none.
std::string SilentSlip(const Program& program);

}  // namespace vlt
