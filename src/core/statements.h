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

void ErrorProgramStatement(Interpreter& in, Cursor& c);

// RESET: open loops, calls and error lines are forgotten; variables stay.
void ResetProgram(Interpreter& in);
// For what ends the interpreter: a command of another program may not (Error::OnlyInProgram).
void RefuseCommand(Interpreter& in);
// A function that is being worked out cannot be left (Error::InFunction).
void RequireNoFunction(Interpreter& in);
// Behind the running statement, also those in which it runs: the methods of events.
void EndAllRuns(Interpreter& in);
// END at the top level: ends the run with all that belongs to it.
void EndProgram(Interpreter& in);
void SetPrecision(Interpreter& in, int places);  // -1: FLOATING
void StopTracing(Interpreter& in);
// To the trace channel; when that is closed tracing ends.
void WriteTrace(Interpreter& in, std::string_view text, bool withEnd = true);

// A drive or a numbered thing: "A" and 0 are the first; -1 for an empty text.
int DriveIndex(Cursor& c);

void RegisterFlowStatements(Interpreter& in);
void RegisterDeclareStatements(Interpreter& in);
void RegisterSettingStatements(Interpreter& in);
void RegisterEnvironmentStatements(Interpreter& in);
void RegisterEditStatements(Interpreter& in);
inline void RegisterCoreStatements(Interpreter& in) {
  RegisterFlowStatements(in);
  RegisterDeclareStatements(in);
  RegisterSettingStatements(in);
  RegisterEnvironmentStatements(in);
  RegisterEditStatements(in);
}

}  // namespace vlt
