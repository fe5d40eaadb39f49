// The handlers of the core's statements; their forms stand in the grammar.
#pragma once

#include "core/interpreter.h"

namespace vlt {

void ForStatement(Interpreter& in, Cursor& c);
void RepeatStatement(Interpreter& in, Cursor& c);
void UntilStatement(Interpreter& in, Cursor& c);
void SwitchStatement(Interpreter& in, Cursor& c);
void EndSwitchStatement(Interpreter& in, Cursor& c);
void CaseStatement(Interpreter& in, Cursor& c);

void RegisterCoreStatements(Interpreter& in);

}  // namespace vlt
