// The built-in functions and system variables. Each file implements one group and registers it
// here.
#pragma once

#include "core/interpreter.h"

namespace vlt {

void RegisterFunctions(Interpreter& in);  // all of them, with the state that they share

void RegisterNumericFunctions(HandlerTables& t);
void RegisterConversionFunctions(HandlerTables& t);
void RegisterStringFunctions(HandlerTables& t);
void RegisterByteFunctions(HandlerTables& t);
void RegisterMessageText(HandlerTables& t);
void RegisterDates(HandlerTables& t);
void RegisterProgramFunctions(HandlerTables& t);
void RegisterGlobalStrings(HandlerTables& t);
void RegisterHostFunctions(HandlerTables& t);
void RegisterSystemInfo(HandlerTables& t);
void RegisterSystemVariables(HandlerTables& t);
void RegisterDefineStatement(HandlerTables& t);

constexpr size_t kMostText = 8192;  // longest mask, command, or expression given as a string

// Returns a program's name as programs see it: the name by which it was called, or its path if
// parameter OP is set.
std::string_view ProgramName(Interpreter& in, const Level& level);

// Return a string of one byte, or of two bytes with the high one first.
std::string_view OneByte(Interpreter& in, int byte);
std::string_view TwoBytes(Interpreter& in, uint16_t value);
std::string FiveDigits(int number);  // the last five digits

// DEF MSG(key,text). Requires: the cursor is on the key.
void DefineMessage(Interpreter& in, Cursor& c);

}  // namespace vlt
