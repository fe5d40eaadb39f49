#include "host/error_report.h"

#include <algorithm>

#include "builtins/program/program_files.h"
#include "core/parameter_names.h"
#include "core/source.h"
#include "platform/folder.h"
#include "platform/os_error.h"

namespace vlt {
namespace {

const Line* LineOf(const LastError::Origin& origin) {
  return origin.line ? origin.program->FindExactly(origin.line) : nullptr;
}

// The line at fault, also where it is one of a program that this one has called.
const Line& FaultyLine(Interpreter& in) {
  const LastError& last = in.errors;
  const Line* origin = last.CameUpTo(in.step) ? LineOf(last.origin) : nullptr;
  return origin ? *origin : *in.step->line;
}

// The text of its number, or one that tells more.
std::string MessageOf(Interpreter& in, int error) {
  const LastError& last = in.errors;
  const bool isOwnText = last.texts.Own(error) || in.messageTexts.contains(error);
  if (error == static_cast<int>(Error::NoFile) && !isOwnText && !last.file.empty()) {
    const int cause = last.systemErrorOf == error ? last.systemError : 0;
    const std::string text = cause == kOsExists     ? "File already exists"
                             : cause == kOsNotFound ? "File not found"
                                                    : ErrorText(in, error);
    return text + ": " + PathFromHere(last.file);
  }
  if (error == static_cast<int>(Error::Syntax) && in.IsRunningProgram())
    if (std::string text = FaultOf(in, FaultyLine(in)).text; !text.empty()) return text;
  return ErrorText(in, error);
}

// Which name, value or file was wrong, and what to do.
std::string AdviceOn(Interpreter& in, int error) {
  const LastError& last = in.errors;
  if (last.adviceOf == error && (last.adviceAt == in.step || last.CameUpTo(in.step)))
    return last.advice;
  if (error == static_cast<int>(Error::Syntax) && in.IsRunningProgram())
    return FaultOf(in, FaultyLine(in)).advice;
  return "";
}

std::string OriginOf(Interpreter& in) {
  const LastError::Origin& origin = in.errors.origin;
  const Program& program = *origin.program;
  const Line* line = LineOf(origin);
  std::string text = "Arose in " + program.name;
  if (!line) return text;
  if (!program.name.empty()) text += ": ";
  return text + (program.isProtected ? std::to_string(origin.line) : ShownLine(in, *line));
}

// The words of a library are among them, and with "ES" those of the system.
std::vector<std::string> DetailsOf(Interpreter& in, int error) {
  constexpr int kSystem = static_cast<int>(Error::SystemBase);
  std::vector<std::string> details;
  const LastError& last = in.errors;
  const std::string advice = AdviceOn(in, error);
  if (!advice.empty()) details.push_back(advice);
  if (last.CameUpTo(in.step)) details.push_back(OriginOf(in));
  if (last.texts.HasLibrary(error) && advice.find(last.texts.Library()) == advice.npos)
    details.push_back(last.texts.Library());
  if (last.systemErrorOf == error && in.parameters[param::kShowSystemErrors])
    details.push_back(ErrorText(in, last.systemError + kSystem) + " (" +
                      std::to_string(last.systemError) + ")");
  return details;
}

}  // namespace

ErrorReport ReportOf(Interpreter& in, int error, bool isLast) {
  std::string statement = in.IsRunningProgram() ? ShownLine(in, *in.step->line) : "";
  std::string message = MessageOf(in, error);
  if (isLast) {
    const std::string& name = in.level->program->name;
    message +=
        " (error " + std::to_string(error) + ") in " + (name.empty() ? in.start.program : name);
    std::swap(statement, message);
  }
  ErrorReport report{.lines = {std::move(statement), std::move(message)},
                     .details = DetailsOf(in, error)};
  std::erase(report.lines, "");
  return report;
}

}  // namespace vlt
