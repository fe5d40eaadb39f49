// Command mode: a line typed at the prompt is stored in the program, or runs at once.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "core/interpreter.h"

namespace vlt {

// State of the prompt's debugger: single steps (".", ";"), and the lines at which a run stops (">100").
struct Debugging {
  static constexpr size_t kMostStopLines = 10;
  std::vector<int> stopLines;
  int stepsLeft = 0;  // -1: until the program leaves the level and loop where the steps began
  char lastStep = '.';
  bool byStatement = false;  // ";" counts statements, "." lines
  int steppedLine = 0;
  const Level* level = nullptr;
  size_t frames = 0;  // open around the loop or subroutine where the steps began

  // The debugger evaluates an expression. Programs that it calls don't stop, and an interrupt ends only the expression.
  bool evaluates = false;
  // Another program has given this command, and decides itself when it ends. So QUIT is refused.
  bool isCommanded = false;

  std::string outside;  // a command for the outermost prompt, which leaves all runs first

  // The program runs on another machine, which evaluates what the debugger shows here.
  bool isElsewhere = false;

  // Set by the debugger while it needs them.
  std::function<std::vector<int>(const Program&)> stopsIn;  // lines at which to call `stops`
  std::function<bool(const Step& next)> stops;   // returns true to stop before this statement
  std::function<void(const Step& next)> traced;  // called for each line that begins
  std::function<void()> resumes;  // called by RUN, before the program begins or continues
  // Called by RUN as well. Changes of values count from here on.
  std::function<void(bool begins)> valuesStand;
  std::function<void()> ends;  // called at the end of the program, while its open loops still exist

  // Returns true if a user types these commands at the prompt.
  std::function<bool()> hasPerson;
  bool HasPerson() const { return hasPerson && !isCommanded && hasPerson(); }
};

// Handles a line as the prompt does, and shows its errors. A statement in it may end the interpreter (parameter "XT").
void ExecuteCommand(Interpreter& in, std::string line);
// The same, but returns the error instead of showing it.
std::optional<Error> TryCommand(Interpreter& in, std::string line);

// Sets up the steps that a command of the debugger asks for: "." and ";" run a number of lines or statements, ".." runs
// to the end of the current subroutine or loop, "..." ends the steps. Returns false if the line is no such command.
bool PrepareSteps(Interpreter& in, const std::string& line);

// Stores a compiled line in the running program, or deletes the line if `code` has no statements.
// Returns false if there was none to delete. Raises an error before anything changes if the program
// is locked by a password and isn't running, or if an open loop or subroutine returns to the line (Error::LineInUse).
bool StoreProgramLine(Interpreter& in, std::string code);

}  // namespace vlt
