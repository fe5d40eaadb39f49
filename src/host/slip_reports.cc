#include "host/slip_reports.h"

#include <utility>

#include "core/command_mode.h"
#include "core/open_blocks.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/slips.h"
#include "platform/folder.h"
#include "platform/standard_streams.h"

namespace vlt {
namespace {

// A job whose messages are mailed says nothing.
bool HasReader(const Interpreter& in) {
  constexpr int kStandardError = 2;
  const bool promptFollows = !in.parameters[param::kEndsInsteadOfPrompt];
  return promptFollows ? in.debugging->HasPerson() : IsTerminal(kStandardError);
}

}  // namespace

bool SlipReports::IsWanted() const {
  return HasReader(in_) || !in_.host->LogFile().empty();
}

void SlipReports::Loaded(const Program& program) {
  if (program.path.starts_with(in_.fileNames.libraryFolder + '/') || !IsWanted()) return;
  Add({program.path, SlipInText(in_, program)});
}

void SlipReports::Ended() {
  if (!IsWanted()) return;
  const std::string& path = in_.level->program->path;
  std::erase_if(reports_, [&path](const Report& report) { return report.path == path; });
  std::string text = UnclosedBlock(in_);
  Add({path, text.empty() ? SilentSlip(in_) : std::move(text)});
}

void SlipReports::Add(Report report) {
  if (report.text.empty()) return;
  if (HasReader(in_))
    reports_.push_back(std::move(report));
  else if (logged_.insert(report.path).second)
    in_.host->Log(PathFromHere(report.path) + ": " + report.text);
}

std::vector<std::string> SlipReports::Take() {
  std::vector<std::string> lines;
  for (Report& report : std::exchange(reports_, {})) {
    const bool isOther = report.path != in_.level->program->path;
    lines.push_back((isOther ? PathFromHere(report.path) + ": " : "") + report.text);
  }
  return lines;
}

}  // namespace vlt
