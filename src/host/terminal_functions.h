// The functions and statements of the language that concern the terminal.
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
// What a window has until its program makes another one.
void ShowStandardMenuBar(Terminal& terminal);
void RegisterMenuBar(HandlerTables& t);
void RegisterSounds(HandlerTables& t);
void RegisterHelp(HandlerTables& t);

class Terminal;
std::string PointerStatusText(Terminal& terminal);
std::string WindowRecord(Interpreter& in, int id);
// What a control shows, or the current window (0), as a picture file.
void SavePictureOf(Interpreter& in, int control, const std::string& name);

// Error::Position, unless the terminal ('EG') or the interpreter (parameter 'EG') ignores those.
void RefuseMnemonic(Interpreter& in);

}  // namespace vlt
