// Registers the statements for controls.
#pragma once

#include "core/interpreter.h"

namespace vlt {

void RegisterControls(Interpreter& in);
// Assigns the controls on this terminal to a new interpreter, because the previous one has ended.
void TakeOverControls(Interpreter& in);

}  // namespace vlt
