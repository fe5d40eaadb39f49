// A prompt in the middle of a run: a function, method, trigger or event stands still, and the statement that needs
// it waits. Commands do there what they do at any prompt; those that end or replace the program leave first what still
// runs.
#pragma once

#include "core/command_mode.h"
#include "core/inner_run.h"

namespace vlt {

class InnerPrompt {
 public:
  explicit InnerPrompt(Interpreter& in);
  ~InnerPrompt();

  // Asked behind each command: the program goes on now, or all that runs is left.
  bool IsOver() const { return goesOn_ || !in_.debugging->outside.empty(); }
  bool GoesOn() const { return goesOn_; }

  // RUN, or a step. False where something else stands still that was called since: that goes on by itself.
  bool Resume();

 private:
  Interpreter& in_;
  const InnerRun run_;
  const Step* const step_;
  InnerPrompt* const around_;
  const Level* const level_;
  bool goesOn_ = false;
};

// Where the running statement was typed at such a prompt; else null.
InnerPrompt* PromptOf(const Interpreter& in);

// For a typed statement, before it ends or replaces the program: at such a prompt it runs once more outside, when all
// runs have been left.
void LeaveRunsFirst(Interpreter& in);

// For such a statement in an event's method. The function that the event has interrupted cannot be over before its own
// run is, so the command runs outside of that.
void LeaveInterruptedFunctions(Interpreter& in, std::string command);

}  // namespace vlt
