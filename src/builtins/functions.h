// The built-in functions and system variables. Each file holds one family and enters it here.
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

constexpr size_t kMostText = 8192;  // of a mask, a command, or an expression given as text

// The name that programs see of a program: as it was called, or its path with parameter OP.
std::string_view ProgramName(Interpreter& in, const Level& level);

// A byte as a text, and two of them, the high one first.
std::string_view OneByte(Interpreter& in, int byte);
std::string_view TwoBytes(Interpreter& in, uint16_t value);
std::string FiveDigits(int number);  // its last ones

// DEF MSG(key,text), the cursor on the key.
void DefineMessage(Interpreter& in, Cursor& c);

}  // namespace vlt
