#include "core/stops.h"

#include <algorithm>

#include "core/call_levels.h"
#include "core/command_mode.h"
#include "core/ports.h"

namespace vlt {
namespace {

// Steps are stored by their offset in the line. The offsets of the line number are free, but
// strings of EXECUTE use the first one.
constexpr size_t kPlace = 1;

const Step* RunStopLine(Interpreter& in, const Step& step) {
  const Step* behind = step.line->prepared->steps[kPlace].get();
  const Debugging& d = *in.debugging;
  const bool isListed = std::ranges::find(d.stopLines, step.line->Number()) != d.stopLines.end();
  const bool stops = isListed || (d.stops && d.stops(*behind));
  return stops ? StopBefore(in, behind) : behind;
}

// The line's first step must not be destroyed: it may be running.
void PutStop(Interpreter& in, Program& program, int number) {
  Line* line = program.FindExactly(number);
  if (!line || number == kEndLine) return;
  const Step* first = FirstStep(in, *line);
  std::vector<std::unique_ptr<Step>>& steps = line->prepared->steps;
  if (steps[kPlace]) return;
  std::unique_ptr<Step>& place = steps[static_cast<size_t>(first->code - line->Begin())];
  steps[kPlace] = std::move(place);
  place = std::make_unique<Step>();
  place->run = RunStopLine;
  place->code = first->code;
  place->line = line;
  program.ForgetPlaces();
}

}  // namespace

void PutStops(Interpreter& in, Program& program) {
  const Debugging& d = *in.debugging;
  for (int number : d.stopLines) PutStop(in, program, number);
  if (!d.stopsIn) return;
  for (int number : d.stopsIn(program)) PutStop(in, program, number);
}

void PutStops(Interpreter& in) {
  for (Level* level = in.level.get(); level; level = level->caller.get())
    PutStops(in, *level->program);
}

const Step* StopBefore(Interpreter& in, const Step* next, bool byInterrupt) {
  if (next->run == RunStopLine) next = next->line->prepared->steps[kPlace].get();
  if (!in.debugging->evaluates) in.step = next;
  return StopAt(in, next, byInterrupt);
}

const Step* StopAt(Interpreter& in, const Step* next, bool byInterrupt) {
  if (in.debugging->evaluates) return next;
  Level* const level = in.level.get();
  // The running code may have been typed while the program was stopped.
  const Standing around = level->standing;
  // The statement may have been interrupted halfway.
  level->standing.Stop(in, next, TakeRetryState(in));
  const bool goesOn = in.host->Stopped(byInterrupt);
  next = goesOn ? level->standing.GoOn(in) : nullptr;
  if (in.nestedRuns == 0) return next;
  if (!goesOn) in.errors.isLeft = true;
  if (IsOnStack(in, level)) level->standing = around;
  return next;
}

}  // namespace vlt
