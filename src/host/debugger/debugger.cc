/*
 * Holds the state of the four debugger tools, their settings and the trace lines, without drawing
 * anything itself. Changes end in Changed, which calls onChange so that a display can catch up.
 * Trace lines go to the log if wanted, and while the trace tool is open either to onTraced or into
 * traced_. ApplyTrace turns the tool state and options into what the interpreter does, so it must
 * run after either has changed. SharedState carries the tools to a remote peer or a restarted
 * interpreter, and Apply takes them over there.
 */
#include "host/debugger/debugger.h"

#include <algorithm>

#include "base/text.h"
#include "builtins/program/programs.h"
#include "builtins/state.h"
#include "channels/trace.h"
#include "core/call_levels.h"
#include "core/command_mode.h"
#include "core/ports.h"
#include "core/source.h"
#include "platform/os_error.h"
#include "platform/path.h"

namespace vlt {

// Errors are ignored: these settings aren't needed to run a program.
static IniFile SettingsBeside(std::string_view settingsFile) {
  try {
    return IniFile(std::string(FolderPart(settingsFile)) + "vltdebug.ini");
  } catch (const OsError&) {
    return {};
  }
}

Debugger::Debugger(Interpreter& in, const std::string& settingsFile)
    : watches(in),
      breakpoints(in),
      in_(in),
      file_(SettingsBeside(settingsFile)),
      mainFile_(settingsFile),
      tools_{{{"TraceWindow", "Trace"},
              {"WatchWindow", "Watch values"},
              {"BreakWindow", "Breakpoints"},
              {"CommandWindow", "Command mode"}}} {
  for (State& tool : tools_) {
    tool.onTop = file_.Number(tool.section, "OnTop") != 0;
    tool.automatic = file_.Number(tool.section, "Automatic") != 0;
    tool.font = file_.Text(tool.section, "Font");
  }
  const char* trace = tools_[kTrace].section;
  suppressesProgram = file_.Number(trace, "SuppressProgramTrace") != 0;
  logsErrors = file_.Number(trace, "LogErrors") != 0;
  // At least 1, because Trace removes lines until there are fewer than traceSize_, and with 0 it
  // would take one from an empty list. A setting of 100000 becomes 32768.
  traceSize_ = std::clamp(file_.Number(trace, "MaxTraceCount", traceSize_), 1, 32 * 1024);
  constexpr int kOptionBits = 0xFFF, kSystemInfo = 83;
  offersTraceOptions_ = mainFile_.Number("Config", "DebugPlus") != 0;
  traceOptions_ = mainFile_.Number("Config", "DebugPlusOpt") & kOptionBits;
  // The counter points at the member itself, so Open and Close only change openTools_. The
  // debugger must therefore stay at its address while the counter can be read.
  in_.builtins->counters[kSystemInfo] = &openTools_;
  copiesToLog = mainFile_.Number("Config", "TraceWdwToLogfile") != 0;
  ApplyTrace();
}

// If the user may not write the settings, they aren't kept.
void Debugger::SaveSetting(Tool tool, const char* key, std::string_view value) {
  try {
    file_.Set(tools_[tool].section, key, value);
  } catch (const OsError&) {
  }
}

std::string Debugger::Setting(Tool tool, const char* key) const {
  return file_.Text(tools_[tool].section, key);
}

void Debugger::SetOnTop(Tool tool, bool on) {
  tools_[tool].onTop = on;
  SaveSetting(tool, "OnTop", on ? "1" : "0");
  Changed(tool);
}

void Debugger::Changed(Tool tool) {
  if (onChange) onChange(tool);
}

void Debugger::Stopped() {
  watches.Refresh();
  for (const Tool tool : {kTrace, kWatch, kBreak})
    if (tools_[tool].isOpen) Changed(tool);
}

void Debugger::Open(Tool tool) {
  // Indexed by Tool and unlike the bits in SharedState: trace and breakpoints together give 2 + 8
  // = 10 here, but 1 + 4 = 5 there.
  constexpr int64_t kBits[] = {2, 4, 8, 1};
  constexpr int kWatchInterval = 100;  // milliseconds
  tools_[tool].isOpen = true;
  openTools_ |= kBits[tool];
  if (tool == kTrace) ApplyTrace();
  // The timer runs only if a display listens and the program runs here. The test for 0 keeps a
  // second Open from starting another one.
  if (tool == kWatch && watchTimer_ == 0 && onChange && !in_.debugging->isElsewhere)
    watchTimer_ = in_.host->StartTimer(kWatchInterval, [this] { RefreshWatches(); });
  Changed(tool);
}

void Debugger::Close(Tool tool) {
  constexpr int64_t kBits[] = {2, 4, 8, 1};
  tools_[tool].isOpen = false;
  openTools_ &= ~kBits[tool];
  // ApplyTrace reads isOpen, so it must come after the assignment above.
  if (tool == kTrace) ApplyTrace();
  if (tool == kWatch && watchTimer_ != 0) in_.host->StopTimer(std::exchange(watchTimer_, 0));
  Changed(tool);
}

// A user who starts the interpreter without a program is a developer.
bool Debugger::IsOffered() const {
  if (in_.debugging->isElsewhere) return isOffered_;
  return in_.start.program.empty() || mainFile_.Number("Config", "Debug") != 0;
}

void Debugger::OpenAutomatic() {
  if (in_.debugging->isElsewhere && !isOffered_) return;
  for (size_t i = 0; i < kTools; ++i)
    if (tools_[i].automatic) Open(static_cast<Tool>(i));
}

// --- Trace ---

void Debugger::ApplyTrace() {
  Debugging& debugging = *in_.debugging;
  // Statements are traced only for an open tool and a program that runs here. Errors and trace
  // options also stay on with the tool closed if lines are copied to the log.
  const bool isOpen = tools_[kTrace].isOpen && !debugging.isElsewhere,
             isRead = isOpen || copiesToLog;
  in_.tracing.errors = isRead && logsErrors;
  SetTraceOptions(in_, isRead ? traceOptions_ : 0);
  // Makes the next traced statement show its program's name again.
  tracedProgram_ = nullptr;
  if (isOpen && !suppressesProgram) {
    debugging.traced = [this](const Step& next) { TraceStatement(next); };
    in_.Request(kPendingTrace);
  } else {
    debugging.traced = nullptr;
    // Tracing that was turned on elsewhere needs the same request, so it's withdrawn only if
    // in_.tracing is off too.
    if (!in_.tracing.IsOn()) in_.pending &= ~kPendingTrace;
  }
}

void Debugger::Trace(std::string_view line) {
  if (in_.debugging->evaluates) return;  // a watch isn't part of the program
  if (copiesToLog) in_.host->Log(line);
  if (!tools_[kTrace].isOpen) return;
  // A line that goes to onTraced isn't stored and doesn't call Changed. Otherwise the oldest lines
  // make room first: with a size of 2048 and a full list, one goes and the new one is again number
  // 2048.
  if (onTraced) return onTraced(line);
  while (traced_.size() >= static_cast<size_t>(traceSize_)) traced_.pop_front();
  traced_.emplace_back(line);
  Changed(kTrace);
}

void Debugger::SetTraceSize(int lines) {
  traceSize_ = lines;
  while (traced_.size() > static_cast<size_t>(lines)) traced_.pop_front();
  SaveSetting(kTrace, "MaxTraceCount", std::to_string(lines));
  Changed(kTrace);
}

// Traces a statement: a colon for each calling program, the program's name if it has changed, and
// the object. Clients get the program's name as a line of its own, and long lines are cut off.
void Debugger::TraceStatement(const Step& next) {
  constexpr size_t kLongestThere = 256;
  std::string line;
  // The running program gets no colon: three call levels give " : :".
  for (int i = CallLevels(in_).Count(); i > 1; --i) line += " :";
  const Program& program = *in_.level->program;
  // Compares addresses, not names, and remembers the program for the next statement.
  const bool isOther = std::exchange(tracedProgram_, &program) != &program;
  if (isOther && onTraced) onTraced(program.name.empty() ? "<Unamed program>" : program.name);
  if (isOther && !onTraced) line += program.name;
  if (const int32_t handle = in_.objects->Current()) {
    const Object* object = ProgramsOf(in_).objects.Find(handle);
    line += "  <" + std::to_string(handle) + ":" + (object ? object->type->name : "") + ">";
  }
  std::string shown = ShownLine(in_, *next.line);
  // Counts only the statement, not the text before it: 300 characters become 256 and three dots.
  if (onTraced && shown.size() > kLongestThere) shown.replace(kLongestThere, shown.npos, "...");
  in_.host->Trace(line + " " + shown);
}

void Debugger::SetTraceOption(int option, bool on) {
  // The option is a bit mask: turning off 8 in 9 leaves 1. The new value holds for this run even
  // if it can't be written below.
  traceOptions_ = on ? traceOptions_ | option : traceOptions_ & ~option;
  try {
    if (traceOptions_) {
      mainFile_.Set("Config", "DebugPlusOpt", std::to_string(traceOptions_));
    } else {
      mainFile_.Remove("Config", "DebugPlusOpt");
    }
  } catch (const OsError&) {
  }
  ApplyTrace();
  Changed(kTrace);
}

void Debugger::Clear(Tool tool) {
  if (tool == kTrace) traced_.clear();
  if (tool == kWatch) watches.Clear();
  if (tool == kBreak) breakpoints.Clear();
  Changed(tool);
}

std::vector<std::string> Debugger::LinesOf(Tool tool) const {
  if (tool == kTrace) return {traced_.begin(), traced_.end()};
  if (tool == kWatch) return watches.Lines();
  std::vector<std::string> lines;
  // Command mode has no lines, so the loop ends at once for it.
  for (size_t i = 0; tool == kBreak && i < breakpoints.Count(); ++i)
    lines.push_back(breakpoints.At(i));
  return lines;
}

void Debugger::RefreshWatches() {
  if (watches.Refresh()) Changed(kWatch);
}

// --- A program on another machine ---

void Debugger::ShowOnly() {
  in_.debugging->isElsewhere = true;
  ApplyTrace();
}

Debugger::SharedState Debugger::sharedState() const {
  SharedState shared{.suppressesProgram = suppressesProgram,
                     .logsErrors = logsErrors,
                     .traceOptions = traceOptions_,
                     .partSize = watches.partSize,
                     .breakpoints = LinesOf(kBreak)};
  // The command window has no bit here; RestartState carries it separately.
  for (const Tool tool : {kTrace, kWatch, kBreak}) shared.open |= tools_[tool].isOpen << tool;
  for (size_t i = 0; i < watches.Count(); ++i) shared.watches.push_back(watches.At(i));
  return shared;
}

// Lists that haven't changed stay as they are, with their results.
void Debugger::Apply(const SharedState& shared) {
  // Must be taken before the assignments below, since the lists are compared with it.
  const SharedState before = this->sharedState();
  suppressesProgram = shared.suppressesProgram;
  logsErrors = shared.logsErrors;
  traceOptions_ = shared.traceOptions;
  watches.partSize = shared.partSize;
  if (shared.watches != before.watches) {
    watches.Clear();
    for (const std::string& watch : shared.watches) watches.Add(watch);
  }
  if (shared.breakpoints != before.breakpoints) {
    breakpoints.Clear();
    for (const std::string& point : shared.breakpoints) breakpoints.Add(point);
  }
  watches.Refresh();
  // Needed although Open and Close may call it too: the options can change while the trace tool
  // stays as it is.
  ApplyTrace();
  for (const Tool tool : {kTrace, kWatch, kBreak}) {
    // The shift comes before the &: 5 gives 1 for trace, 0 for watches and 1 for breakpoints.
    const bool isWanted = shared.open >> tool & 1;
    if (isWanted == tools_[tool].isOpen) {
      Changed(tool);
    } else {
      isWanted ? Open(tool) : Close(tool);
    }
  }
}

void Debugger::RestoreState(RestartState kept) {
  // The lines come first, as Apply tells the display about the trace tool.
  traced_ = std::move(kept.traced);
  Apply(kept.shared);
  if (kept.hasCommandWindow != tools_[kCommand].isOpen)
    kept.hasCommandWindow ? Open(kCommand) : Close(kCommand);
}

}  // namespace vlt
