// Statements for the program's environment: folders, file-name prefixes, shell commands, tracing.
#include "base/text.h"
#include "core/code.h"
#include "core/command_mode.h"
#include "core/control.h"
#include "core/inner_prompt.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/statements.h"
#include "platform/folder.h"
#include "platform/os_error.h"
#include "platform/path.h"

namespace vlt {
namespace {

constexpr size_t kProgramPrefix = 10;  // the last one; the others have numbers

void ChdirStatement(Interpreter& in, Cursor& c) {
  std::string folder(c.Text());
  c.ErrClause();
  bool hasMark = folder.size() > 1 && (folder.back() == '/' || folder.back() == '\\');
  if (hasMark && folder[folder.size() - 2] != ':') folder.pop_back();
  try {
    ChangeFolder(folder);
  } catch (const OsError& e) {
    if (!e.advice.empty()) throw;
    in.errors.systemError = e.number;
    RaiseErrorWithHint(in, Error::NoFile, folder + ": " + OsErrorText(e.number));
  }
}

void ChdriveStatement(Interpreter& in, Cursor& c) {
  int drive = DriveIndex(c);
  c.ErrClause();
  if (drive != kDrive) RaiseError(in, Error::FileType);
}

void PrefixStatement(Interpreter& in, Cursor& c) {
  do {
    size_t number = 0;
    if (c.Accept(Token::OpenParen)) {
      number = c.Integer(0, 9);
      c.Expect(Token::CloseParen);
    } else if (c.Accept(Token::Program)) {
      number = kProgramPrefix;
    }
    std::string text;
    if (!c.AtEnd() && !c.At(Token::Comma)) text = c.Text();
    if (!text.empty() && static_cast<uint8_t>(text[0]) >= 0x80) RaiseError(in, Error::FileName);
    in.fileNames.prefixes[number] = {std::move(text), true};
  } while (c.Accept(Token::Comma));
}

// ENABLE and DISABLE: a prefix by its number or letter.
void SwitchPrefix(Interpreter& in, Cursor& c, bool on) {
  int number = DriveIndex(c);
  c.ErrClause();
  if (number < 0 || number > 9) RaiseError(in, Error::Range);
  FilePrefix& prefix = in.fileNames.prefixes[number];
  if (prefix.text.empty() || prefix.enabled == on) RaiseError(in, Error::Channel);
  prefix.enabled = on;
}

// SHELL, and a line that begins with a command in quotes.
void ShellStatement(Interpreter& in, Cursor& c) {
  HostPort::Command command;
  command.waits = c.At(Token::LitString) && IsAt(in.step->code, Token::LitString);
  for (;;) {
    if (c.Accept(Token::Wait))
      command.waits = true;
    else if (c.Accept(Token::Hide))
      command.hidden = true;
    else if (c.Accept(Token::WordControl))
      command.asAdministrator = true;
    else
      break;
  }
  command.line = c.Text();
  bool hasBranch = c.ErrClause();
  in.errors.systemError = in.host->RunCommand(command);
  if (in.errors.systemError && hasBranch && in.IsRunningProgram())
    RaiseSystemError(in, in.errors.systemError);
}

void TraceStatement(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Print)) {
    std::string text(c.Text());
    in.host->Trace(text);
    in.host->TraceOnClient(text);
    if (in.tracing.IsOn()) WriteTrace(in, text);
    return;
  }
  if (c.Accept(Token::WordAlways)) {
    in.tracing.extended = true;
    return;
  }
  in.tracing.channel = c.AtEnd() ? 0 : in.channels->OutputChannel(c);
  in.tracing.lastLine = 0;
  in.Request(kPendingTrace);
}

void EndTraceStatement(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::WordAlways))
    in.tracing.extended = false;
  else
    StopTracing(in);
}

// CACHE: the number of blocks of keyed files in the cache, like parameter BF.
void CacheStatement(Interpreter& in, Cursor& c) {
  int32_t buffers = c.Integer(0, 100);
  c.ErrClause();
  if (!SetParameter(in, param::kSharedBuffers, buffers)) RaiseError(in, Error::Range);
}

// START: restarts the interpreter, with more memory or another program.
void StartStatement(Interpreter& in, Cursor& c) {
  RefuseCommand(in);
  if (!PromptOf(in)) RequireNoFunction(in);
  HostPort::Restart restart;
  std::string command = "START";
  bool hasOperands = !c.AtEnd();
  for (bool more = hasOperands; more; more = c.Accept(Token::Comma)) {
    Value value = c.Any();
    command += command == "START" ? ' ' : ',';
    command +=
        value.IsText() ? QuoteBasicString(value.text) : std::string(NumberText(in, value.number));
    if (value.IsText()) {
      if (restart.program.empty()) restart.program = value.text;
      continue;
    }
    restart.kilobytes = ToInt32(value.number);
    if (in.parameters[param::kForeignPrograms]) restart.kilobytes = restart.kilobytes / 4 + 10;
    if (restart.kilobytes < 11 || restart.kilobytes > 16000) RaiseError(in, Error::Range);
  }
  restart.whole = !in.parameters[param::kStartKeepsInterpreter] || !hasOperands;
  LeaveRunsFirst(in);
  LeaveInterruptedFunctions(in, std::move(command));
  in.objects->LeaveAllPrograms();
  in.host->Start(restart);
  EndAllRuns(in);
}

}  // namespace

int DriveIndex(Cursor& c) {
  Value value = c.Any();
  if (!value.IsText()) return ToInt32(value.number);
  if (value.text.empty()) return -1;
  return MapByte(value.text[0], kUpperCase) - 'A';
}

void WriteTrace(Interpreter& in, std::string_view text, bool withEnd) {
  if (in.channels->WriteLine(in.tracing.channel, text, withEnd)) return;
  StopTracing(in);
  in.host->Log("Tracing has ended: its channel is closed");
}

void StopTracing(Interpreter& in) {
  in.tracing.channel = -1;
  if (!in.debugging->traced) in.pending &= ~kPendingTrace;
}

void RegisterEnvironmentStatements(Interpreter& in) {
  HandlerTables& t = in.handlers;
  t.Set(Token::Chdir, ChdirStatement);
  t.Set(Token::Chdrive, ChdriveStatement);
  t.Set(Token::Prefix, PrefixStatement);
  t.Set(Token::Enable, [](Interpreter& i, Cursor& c) { SwitchPrefix(i, c, true); });
  t.Set(Token::Disable, [](Interpreter& i, Cursor& c) { SwitchPrefix(i, c, false); });
  t.Set(Token::Enable, Token::WordControl, nullptr);
  t.Set(Token::Disable, Token::WordControl, nullptr);
  t.Set(Token::Shell, ShellStatement);
  t.Set(Token::Trace, TraceStatement);
  t.Set(Token::EndTrace, EndTraceStatement);
  t.Set(Token::Start, StartStatement);
  t.Set(Token::Cache, CacheStatement);
}

}  // namespace vlt
