/*
 * Gathers the linter's findings and decides where they go. With a reader present they wait in a
 * list until Take() hands them over as lines; otherwise they go to the log. A report made from a
 * run replaces the waiting one for the same path.
 */
#include "host/slip_reports.h"

#include <utility>

#include "core/command_mode.h"
#include "core/lint.h"
#include "core/open_blocks.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "platform/folder.h"
#include "platform/standard_streams.h"

namespace vlt {
namespace {

// Returns true if a user will read the report. A job whose output is mailed stays silent.
bool HasReader(const Interpreter& in) {
  constexpr int kStandardError = 2;
  const bool promptFollows = !in.parameters[param::kEndsInsteadOfPrompt];
  return promptFollows ? in.debugging->HasPerson() : IsTerminal(kStandardError);
}

}  // namespace

// Checked before linting, so that no work is done for a report that would reach neither a user nor
// a log.
bool LintReports::IsWanted() const {
  return HasReader(in_) || !in_.host->LogFile().empty();
}

void LintReports::Loaded(const Program& program) {
  if (program.path.starts_with(in_.fileNames.libraryFolder + '/') || !IsWanted()) return;
  Add({program.path, LintProgram(in_, program)});
}

void LintReports::Interrupted() {
  if (IsWanted()) AddOfRun(LintLastRun(in_));
}

void LintReports::Ended() {
  if (!IsWanted()) return;
  std::string text = UnclosedBlock(in_);
  AddOfRun(text.empty() ? LintLastRun(in_) : std::move(text));
}

// Replaces the report on the program's text by one that is based on its run.
void LintReports::AddOfRun(std::string text) {
  const std::string& path = in_.level->program->path;
  // Add() ignores an empty text, so a run without findings also withdraws the report made at
  // loading.
  std::erase_if(reports_, [&path](const Report& report) { return report.path == path; });
  Add({path, std::move(text)});
}

void LintReports::Add(Report report) {
  if (report.text.empty()) return;
  if (HasReader(in_))
    reports_.push_back(std::move(report));
  else if (logged_.insert(report.path).second)
    in_.host->Log(PathFromHere(report.path) + ": " + report.text);
}

std::vector<std::string> LintReports::Take() {
  std::vector<std::string> lines;
  // The exchange empties the list, so each report is handed out once.
  for (Report& report : std::exchange(reports_, {})) {
    const bool isOther = report.path != in_.level->program->path;
    lines.push_back((isOther ? PathFromHere(report.path) + ": " : "") + report.text);
  }
  return lines;
}

}  // namespace vlt
