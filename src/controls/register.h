// The statements of the language that concern controls.
#pragma once

#include "core/interpreter.h"

namespace vlt {

void RegisterControls(Interpreter& in);
// The interpreter whose terminal this was has ended, and left controls there: they are this one's from now on.
void TakeOverControls(Interpreter& in);

}  // namespace vlt
