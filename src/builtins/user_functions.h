// Functions that a program defines with DEF FN, and their calls.
#pragma once

#include "core/interpreter.h"

namespace vlt {

// DEF FNname..., the cursor on the name: remembers the definition and goes on behind it.
void DefineFunction(Interpreter& in, Cursor& c);

void RegisterUserFunctions(HandlerTables& t);

}  // namespace vlt
