// Functions and statements of the language that use the terminal.
#pragma once

#include <string>

#include "core/interpreter.h"

namespace vlt {

class Terminal;

void RegisterTerminal(HandlerTables& t);  // all of them

void RegisterMnemonicFunctions(HandlerTables& t);
void RegisterTerminalFunctions(HandlerTables& t);
void RegisterTerminalStatements(HandlerTables& t);
void RegisterDeviceTerminals(HandlerTables& t);
void RegisterDialogStatements(HandlerTables& t);
// Shows the menu bar that a window has until its program defines another one.
void ShowStandardMenuBar(Terminal& terminal);
void RegisterMenuBar(HandlerTables& t);
void RegisterSounds(HandlerTables& t);
void RegisterHelp(HandlerTables& t);

class Terminal;
std::string PointerStatusText(Terminal& terminal);
std::string WindowRecord(Interpreter& in, int id);

// Raises Error::Position, unless the terminal ('EG') or the interpreter (parameter 'EG') ignores
// such errors.
void RefuseMnemonic(Interpreter& in);

}  // namespace vlt
