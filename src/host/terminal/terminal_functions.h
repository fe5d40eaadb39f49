// The functions of the language that concern the terminal.
#pragma once

#include "core/interpreter.h"

namespace vlt {

class Terminal;

void RegisterMnemonicFunctions(HandlerTables& t);
void RegisterTerminalFunctions(HandlerTables& t);

// The terminal that is channel 0.
Terminal& TerminalOf(Interpreter& in);

// Error::Position, unless the terminal ('EG') or the interpreter (parameter 'EG') ignores those.
void RefuseMnemonic(Interpreter& in);

}  // namespace vlt
