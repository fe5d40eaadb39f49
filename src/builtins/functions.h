// The built-in functions and system variables. Each file holds one family and enters it here.
#pragma once

#include "core/interpreter.h"

namespace vlt {

void RegisterFunctions(Interpreter& in);  // all of them, with the state that they share

void RegisterNumericFunctions(HandlerTables& t);
void RegisterConversionFunctions(HandlerTables& t);
void RegisterStringFunctions(HandlerTables& t);
void RegisterByteFunctions(HandlerTables& t);
void RegisterDefineStatement(HandlerTables& t);

}  // namespace vlt
