// The statements of the language that concern controls.
#pragma once

#include "core/interpreter.h"

namespace vlt {

void RegisterControls(Interpreter& in);

}  // namespace vlt
