// Functions that a program defines with DEF FN, and calls of them.
#pragma once

#include "core/interpreter.h"

namespace vlt {

// DEF FNname..., with the cursor on the name: stores the definition and continues after it.
void DefineFunction(Interpreter& in, Cursor& c);

void RegisterUserFunctions(HandlerTables& t);

}  // namespace vlt
