// The prompt's side of the language: a typed line is stored in the program, or runs at once.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "core/interpreter.h"

namespace vlt {

// Single steps (".", ";"), and the lines at which a run stops (">100").
struct Debugging {
  static constexpr size_t kMostStopLines = 10;
  std::vector<int> stopLines;
  int stepsLeft = 0;  // -1: until the level and loop where the steps began are left
  char lastStep = '.';
  bool byStatement = false;  // ";" counts statements, "." lines
  int steppedLine = 0;
  const Level* level = nullptr;
  size_t frames = 0;  // that are open around the loop or subroutine where the steps began

  // An expression of the debugger runs: a program that it calls does not stand still, and an interrupt ends the
  // expression alone.
  bool evaluates = false;
  // Another program has given this command, and decides itself when it is over: QUIT is refused.
  bool isCommanded = false;

  std::string outside;  // a command that waits for the outermost prompt: all runs are left for it

  // The program runs on another machine: that one finds out what the debugger shows here.
  bool isElsewhere = false;

  // Of the debugger, while it has something to look for.
  std::function<std::vector<int>(const Program&)> stopsIn;  // the lines of a program to ask about
  std::function<bool(const Step& next)> stops;              // whether it stands still before that
  std::function<void(const Step& next)> traced;             // each line that begins
  std::function<void()> resumes;                            // RUN: the program goes on, or begins
  std::function<void(bool begins)> valuesStand;  // likewise: only what changes from here on counts
  std::function<void()> ends;                    // the program, which still has its open loops

  // Whether somebody sits at the prompt and types these commands.
  std::function<bool()> hasPerson;
  bool HasPerson() const { return hasPerson && !isCommanded && hasPerson(); }
};

// Works on one line as the prompt does. Shows what is wrong with it and goes on; what it runs may end the
// interpreter (parameter "XT").
void ExecuteCommand(Interpreter& in, std::string line);
// The same for whoever wants to know what went wrong: nothing is shown of it.
std::optional<Error> TryCommand(Interpreter& in, std::string line);

// "." and ";" run a number of lines or statements, "..": to the end of this subroutine, "...": freely.
// False when the line is no such command.
bool PrepareSteps(Interpreter& in, const std::string& line);

// Stores a compiled line in the running program, or deletes it when it has no statements. False when there
// was none to delete. Error::Protected, Error::LineInUse before anything has changed.
bool StoreProgramLine(Interpreter& in, std::string code);

}  // namespace vlt
