/*
 * Nests a prompt inside a waiting run: each InnerPrompt links to the one around it and restores
 * that link and the step at its end, while the free functions abandon the runs before a command
 * ends the program.
 */
#include "core/inner_prompt.h"

#include "core/source.h"
#include "core/statements.h"

namespace vlt {

InnerPrompt::InnerPrompt(Interpreter& in)
    : in_(in),
      run_(in),
      step_(std::exchange(in.step, nullptr)),
      around_(std::exchange(in.innerPrompt, this)),
      level_(in.level.get()) {}

InnerPrompt::~InnerPrompt() {
  in_.innerPrompt = around_;
  in_.step = step_;
}

bool InnerPrompt::Resume() {
  return isResumed_ = in_.level.get() == level_;
}

InnerPrompt* PromptOf(const Interpreter& in) {
  return in.IsInsideProgram() || in.debugging->isCommanded ? nullptr : in.innerPrompt;
}

// Returns normally only away from an inner prompt. The typed line is saved in `outside` before the
// throw, from this statement to its end.
void LeaveRunsFirst(Interpreter& in) {
  if (!PromptOf(in)) return;
  const Line& line = *in.step->line;
  const std::string number(2, '\0');
  in.debugging->outside = ListText(in, number + std::string(in.step->code, line.End()));
  in.jump = nullptr;
  throw Resume{};
}

void LeaveInterruptedFunctions(Interpreter& in, std::string command) {
  RequireNoFunction(in);
  for (const Level* level = in.interrupted; level; level = level->caller.get()) {
    if (level->functionDepth == 0) continue;
    in.debugging->outside = std::move(command);
    LeaveRun(in);
  }
}

}  // namespace vlt
