// Served between two statements: Ctrl+C, the memory limit, single steps, breakpoints and traces.
#include <algorithm>

#include "base/text.h"
#include "core/call_levels.h"
#include "core/code.h"
#include "core/command_mode.h"
#include "core/control.h"
#include "core/lexicon.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/source.h"
#include "core/statements.h"
#include "core/stops.h"
#include "platform/clock.h"

namespace vlt {
namespace {

int LineOf(const Step* step) {
  return step->line ? step->line->Number() : 0;
}

// When the memory limit is reached, only statements that can free memory or end the program may
// run.
bool FreesMemory(const uint8_t* code) {
  switch (TokenAt(code, code + 2)) {
    case Token::SetParam:
    case Token::Begin:
    case Token::Clear:
    case Token::Delete:
    case Token::End:
    case Token::List:
    case Token::Quit:
    case Token::QuitWith:
    case Token::Start:
      return true;
    default:
      return false;
  }
}

[[noreturn]] void FailBefore(Interpreter& in, const Step* next, Error error) {
  in.step = next;
  in.errors.branch = {};
  in.errors.clauses = next->code;
  RaiseError(in, error);
}

void CheckMemory(Interpreter& in, const Step* next) {
  in.pending &= ~kPendingMemory;
  if (CountMemory(in) <= in.memory.limit || in.parameters[param::kNoMemoryLimit]) return;
  in.Request(kPendingMemory);
  if (!next->line || FreesMemory(next->code)) return;  // the end of a run isn't a statement
  FailBefore(in, next, Error::MemoryLimit);
}

// Counts lines or statements. Returns true when the requested number of steps is done.
bool IsLastStep(Interpreter& in, const Step* next) {
  Debugging& d = *in.debugging;
  int line = LineOf(next);
  if (line == d.steppedLine && !d.byStatement) return false;
  if (d.stepsLeft < 0) {
    // "..": runs until the subroutine or loop in which it was typed has been left.
    const bool isInside = in.level.get() != d.level || in.level->frames.size() > d.frames;
    if (isInside && IsOnStack(in, d.level)) return false;
    d.stepsLeft = 1;
  }
  d.steppedLine = line;
  if (d.stepsLeft > 0 && --d.stepsLeft > 0) return false;
  in.pending &= ~kPendingStep;
  return true;
}

// Flags of the parameter TT: what a trace shows with each line.
enum TraceDetail { kTraceTime = 1, kTraceProgram = 2, kTraceWithoutEnd = 4, kTraceDepth = 8 };

std::string TracePrefix(Interpreter& in, int details) {
  std::string mark = details & kTraceProgram ? "|" : " ", text;
  if (details & kTraceDepth) text += std::to_string(CallLevels(in).Count()) + mark;
  if (details & kTraceProgram)
    text += (in.level->program->name.empty() ? "<N/A>" : in.level->program->name) + mark;
  if (details & kTraceTime) {
    // Minutes, seconds and tenths: 59:07.3
    constexpr int64_t kHour = 36000;
    int tenths = static_cast<int>(Clock().Microseconds() / 100000 % kHour);
    char time[16];
    std::snprintf(time, sizeof time, "%02d:%02d.%d", tenths / 600, tenths / 10 % 60, tenths % 10);
    text += time + mark;
  }
  return text;
}

void Trace(Interpreter& in, const Step* next) {
  int line = LineOf(next);
  if (!line || line == in.tracing.lastLine) return;
  in.tracing.lastLine = line;
  in.step = next;  // so that output and errors of the trace refer to this line
  if (in.debugging->traced) in.debugging->traced(*next);
  if (!in.tracing.IsOn()) return;
  int details = in.parameters[param::kTraceDetails];
  WriteTrace(in, TracePrefix(in, details) + ShownLine(in, *next->line),
             !(details & kTraceWithoutEnd));
}

}  // namespace

namespace {

// Step that returns to the interrupted statement. It isn't a statement itself.
struct ResumeStep : Step {
  const Step* statement = nullptr;
  mutable std::shared_ptr<RetryState> retryState;
  // The code that served the interruption may have changed the last error. An error handler that
  // was interrupted needs its own again.
  mutable LastError last;
  mutable FailedStatement failed;
  mutable bool isUsed = false;
};

const Step* RunResumeStep(Interpreter& in, const Step& step) {
  const auto& way = static_cast<const ResumeStep&>(step);
  way.isUsed = true;
  static_cast<LastError&>(in.errors) = std::move(way.last);
  static_cast<FailedStatement&>(in.level->errors) = std::move(way.failed);
  if (const auto retryState = std::exchange(way.retryState, nullptr))
    BeginAgain(in, way.statement, retryState);
  return way.statement;
}

// Returns a step that continues with `next` after the code that serves the interruption has ended.
const Step* ResumeStepFor(Interpreter& in, const Step* next) {
  in.step = next;
  std::vector<std::shared_ptr<const Step>>& ways = in.level->resumeSteps;
  std::erase_if(ways, [](const auto& way) { return static_cast<const ResumeStep&>(*way).isUsed; });
  auto way = std::make_shared<ResumeStep>();
  way->run = RunResumeStep;
  way->code = next->code;
  way->line = next->line;
  way->statement = next;
  way->retryState = TakeRetryState(in);
  way->last = in.errors;
  way->failed = in.level->errors;
  ways.push_back(way);
  return way.get();
}

}  // namespace

const Step* ServeInterrupt(Interpreter& in, const Step* next) {
  if (next->line && next->line->executed) return next;  // a string of EXECUTE runs to its end first
  if (next->run == RunResumeStep) return next;  // served before the statement to which it leads
  in.interrupts = 0;
  if (!LineOf(next)) return nullptr;
  if (in.debugging->evaluates) FailBefore(in, next, Error::Interrupted);
  const Interrupts& settings = in.interruptSettings;
  if (settings.off) return next;
  if (in.level->interrupt && !settings.ignoresLine) {
    PushFrame(in, FrameKind::Gosub, ResumeStepFor(in, next));
    in.errors.number = static_cast<int>(Error::Interrupted);
    return FindTarget(in, in.level->interrupt);
  }
  if (!settings.program.empty())
    return in.objects->CallProgram(settings.program, ResumeStepFor(in, next));
  return StopBefore(in, next, true);
}

const Step* ServePending(Interpreter& in, const Step* next) {
  if (next->run == RunResumeStep) return next;
  if (in.pending & kPendingMemory) CheckMemory(in, next);
  if (next && LineOf(next)) next = PassLineEnd(in, next);
  // Code that the debugger calls to show a value doesn't count as a step of the program.
  if (!next || !LineOf(next) || in.debugging->evaluates) return next;
  // Breakpoints without a line are checked at every statement.
  const bool isOver = LineOf(next) == kEndLine;  // there is no line to show
  if (!isOver && (((in.pending & kPendingBreakpoints) && in.debugging->stops(*next)) ||
                  ((in.pending & kPendingStep) && IsLastStep(in, next))))
    next = StopBefore(in, next);
  if (next && (in.pending & kPendingTrace)) Trace(in, next);
  return next;
}

}  // namespace vlt
