// Keyed files in programs.
#pragma once

#include "core/interpreter.h"

namespace vlt {

// Registers the channel kinds and the statements of keyed files.
// Requires: channels are registered.
void RegisterKeyed(Interpreter& in);

}  // namespace vlt
