/*
 * Builds the text for an unhandled error from the interpreter's record of the last error. ReportOf
 * first decides whether the error came from another program, since this determines which line is
 * looked at and which advice still applies. If the error is a line that doesn't compile, the
 * compiler's explanation then supplies the message and advice where nothing more specific is
 * recorded.
 */
#include "host/error_report.h"

#include <algorithm>

#include "builtins/program/program_files.h"
#include "channels/channel_kind.h"
#include "core/parameter_names.h"
#include "core/source.h"
#include "platform/folder.h"
#include "platform/os_error.h"

namespace vlt {
namespace {

// Line number 0 means that no line is known; only otherwise must `origin.program` be set.
const Line* LineOf(const LastError::Origin& origin) {
  return origin.line ? origin.program->FindExactly(origin.line) : nullptr;
}

// Returns the line that caused the error. `hasOrigin`: the error comes from a program that this one
// has called, or that has ended.
const Line* FaultyLine(Interpreter& in, bool hasOrigin) {
  const Line* origin = hasOrigin ? LineOf(in.errors.origin) : nullptr;
  // The running line is the fallback if the origin has no line. Without a running program there is
  // no current line to read, so the result may be null.
  return origin || !in.IsRunningProgram() ? origin : in.step->line;
}

// Returns the compiler's explanation if the error is a line that doesn't compile.
CompileFault FaultBehind(Interpreter& in, int error, bool hasOrigin) {
  const Line* line = error == static_cast<int>(Error::Syntax) ? FaultyLine(in, hasOrigin) : nullptr;
  return line ? FaultOf(in, *line) : CompileFault();
}

// Returns the text of the error number, or a more precise one.
std::string MessageOf(Interpreter& in, int error, const CompileFault& fault) {
  const LastError& last = in.errors;
  // A text that was set for this error number takes precedence over the wording for files below.
  const bool isOwnText = last.texts.Own(error) || in.messageTexts.contains(error);
  if (error == static_cast<int>(Error::NoFile) && !isOwnText && !last.file.empty()) {
    // The system error is used only if it was recorded for this same error number; otherwise it is
    // left over from an earlier one.
    const int cause = last.systemErrorOf == error ? last.systemError : 0;
    const std::string text = cause == kOsExists     ? "File already exists"
                             : cause == kOsNotFound ? "File not found"
                                                    : ErrorText(in, error);
    return text + ": " + PathFromHere(last.file);
  }
  return fault.text.empty() ? ErrorText(in, error) : fault.text;
}

// Returns the hint on which name, value or file was wrong, and what to do.
const std::string& AdviceOn(const Interpreter& in, int error, const CompileFault& fault,
                            bool hasOrigin) {
  const LastError& last = in.errors;
  // Advice can be out of date, so its error number must match, and so must the step where it was
  // given. An error from another program was advised on at a step of that program, so there the
  // number is enough.
  const bool isOfError = last.adviceOf == error && (last.adviceAt == in.step || hasOrigin);
  return isOfError ? last.advice : fault.advice;
}

std::string OriginText(Interpreter& in, const LastError::Origin& origin) {
  const Program& program = *origin.program;
  const Line* line = LineOf(origin);
  std::string text = "Raised in " + program.name;
  if (!line) return text;
  if (!program.name.empty()) text += ": ";
  // A protected program shows only the line number, as in "Raised in prog: 120", and not its
  // statement.
  return text + (program.isProtected ? std::to_string(origin.line)
                                     : StatementWithoutPasswords(ShownLine(in, *line)));
}

// The details include the error text of a library and, if parameter "ES" is set, that of the
// system.
std::vector<std::string> DetailsOf(Interpreter& in, int error, const CompileFault& fault,
                                   bool hasOrigin) {
  constexpr int kSystem = static_cast<int>(Error::SystemBase);
  std::vector<std::string> details;
  const LastError& last = in.errors;
  const std::string& advice = AdviceOn(in, error, fault, hasOrigin);
  if (!advice.empty()) details.push_back(advice);
  const ErrorHandling& handling = in.level->errors;
  if (handling.handler && handling.inHandler && in.IsRunningProgram())
    details.push_back("SETERR handles the next error only after RETRY or another SETERR");
  // An exit recorded earlier counts only if it led to the current step.
  const bool isFromExit = last.exit.program && last.exit.reached == in.step;
  if (hasOrigin || isFromExit)
    details.push_back(OriginText(in, hasOrigin ? last.origin : last.exit));
  // Left out if the advice already contains the same text.
  if (last.texts.HasLibrary(error) && advice.find(last.texts.Library()) == advice.npos)
    details.push_back(last.texts.Library());
  // System errors have their texts at numbers from SystemBase on: error 2 is looked up as
  // SystemBase + 2 and shown with "(2)" after it.
  if (last.systemErrorOf == error && in.parameters[param::kShowSystemErrors])
    details.push_back(ErrorText(in, last.systemError + kSystem) + " (" +
                      std::to_string(last.systemError) + ")");
  return details;
}

}  // namespace

ErrorReport ReportOf(Interpreter& in, int error, ErrorReport::Case when) {
  std::string statement =
      in.IsRunningProgram() ? StatementWithoutPasswords(ShownLine(in, *in.step->line)) : "";
  // After the program has ended there is no step to compare with, so the origin is recognised by
  // its error number.
  const bool hasOrigin = when == ErrorReport::kHasEndedProgram
                             ? in.errors.origin.program && in.errors.origin.number == error
                             : in.errors.CameUpTo(in.step);
  const CompileFault fault = FaultBehind(in, error, hasOrigin);
  std::string message = MessageOf(in, error, fault);
  // For a log the message comes first, such as "text (error 12) in prog", and the statement
  // second. A program without a name is replaced by the one given at the start.
  if (when == ErrorReport::kIsLast) {
    const std::string& name = in.level->program->name;
    message +=
        " (error " + std::to_string(error) + ") in " + (name.empty() ? in.start.program : name);
    std::swap(statement, message);
  }
  ErrorReport report{.lines = {std::move(statement), std::move(message)},
                     .details = DetailsOf(in, error, fault, hasOrigin)};
  // Without a running program the statement is empty, so a report may have fewer than two lines.
  std::erase(report.lines, "");
  return report;
}

}  // namespace vlt
