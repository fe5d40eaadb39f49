// Statements that run without an error and do what nobody has meant.
#pragma once

#include <string>

#include "core/program.h"

namespace vlt {

// What to write instead; empty where there is none.
std::string SlipIn(const Line& line);
// The first one, with its line.
std::string SilentSlip(const Program& program);

}  // namespace vlt
