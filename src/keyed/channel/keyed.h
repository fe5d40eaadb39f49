// Keyed files in programs.
#pragma once

#include "core/interpreter.h"

namespace vlt {

// Enters the channel kinds and the statements of keyed files. The channels are registered before.
void RegisterKeyed(Interpreter& in);

}  // namespace vlt
