// Handlers of the core's statements. Their forms are in library/grammar.md.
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

// RESET: drops open loops, calls and error handlers, but keeps the variables.
void ResetProgram(Interpreter& in);
// Raises Error::OnlyInProgram in a command of another program, which must not end the interpreter.
void RefuseCommand(Interpreter& in);
// Raises Error::InFunction while a function is evaluated, because it can't be left.
void RequireNoFunction(Interpreter& in);
// Ends all runs after the running statement, including outer ones if this is the method of an
// event.
void EndAllRuns(Interpreter& in);
// END at the top level: ends the run and releases everything that belongs to it.
void EndProgram(Interpreter& in);
void SetPrecision(Interpreter& in, int places);  // -1: FLOATING
void StopTracing(Interpreter& in);
// Writes to the trace channel. If that has been closed, tracing ends.
void WriteTrace(Interpreter& in, std::string_view text, bool withEnd = true);

// Reads a drive letter or number: "A" and 0 are the first one. Returns -1 for an empty string.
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
