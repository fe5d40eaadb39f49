// A prompt in the middle of a run: a function, method, trigger or event has stopped, and the statement that called it
// waits. Commands work as at any prompt. Those that end or replace the program first leave everything that still runs.
#pragma once

#include "core/command_mode.h"
#include "core/inner_run.h"

namespace vlt {

class InnerPrompt {
 public:
  explicit InnerPrompt(Interpreter& in);
  ~InnerPrompt();

  // Call this after each command. Returns true if the program continues now, or everything that runs is left.
  bool IsOver() const { return isResumed_ || !in_.debugging->outside.empty(); }
  bool IsResumed() const { return isResumed_; }

  // Called by RUN and single steps. Returns true if the code that has stopped here continues. Returns
  // false if a program that was called from this prompt has stopped since: the caller continues that one.
  bool Resume();

 private:
  Interpreter& in_;
  const InnerRun run_;
  const Step* const step_;
  InnerPrompt* const around_;
  const Level* const level_;
  bool isResumed_ = false;
};

// Returns the inner prompt at which the running statement was typed, or null.
InnerPrompt* PromptOf(const Interpreter& in);

// A typed statement calls this before it ends or replaces the program. At an inner prompt, all runs
// are left, and the statement runs again at the outermost prompt.
void LeaveRunsFirst(Interpreter& in);

// The same for such a statement in an event's method. If the event has interrupted a function, the
// function can't end before its own run does. So everything is left, and `command` runs outside.
void LeaveInterruptedFunctions(Interpreter& in, std::string command);

}  // namespace vlt
