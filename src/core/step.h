// Lines, prepared for running: a chain of steps, one for each statement.
//
// A step is made when control first reaches its statement. The frequent statements have steps of
// their own with their operands resolved; all others call their handler with a cursor on their
// token code.
#pragma once

#include <memory>
#include <vector>

#include "core/expression.h"
#include "core/program.h"
#include "core/token.h"

namespace vlt {

struct HandlerTables;
struct Step;
enum class FrameKind : uint8_t { Gosub, For, While, Repeat, Switch, Function, Selection };

// A place in the program that a step has found once. It holds until the program is edited.
struct CachedStep {
  const Step* step = nullptr;
  uint32_t edition = 0;
};

// The same for BREAK and CONTINUE, by the kind of the open block. Any statement may go there on an
// error.
struct LoopJump : CachedStep {
  FrameKind block{};
  Token word{};
};

struct Step {
  using Run = const Step* (*)(Interpreter& in, const Step& step);

  Run run;                        // does the statement; gives the next step, null to end the run
  const uint8_t* code = nullptr;  // the statement's first token
  Line* line = nullptr;
  mutable const Step* next = nullptr;    // the statement behind this one
  mutable const uint8_t* end = nullptr;  // where that one begins

  // What the frequent statements need; each uses what it names.
  const Expression* value = nullptr;
  const Expression* place = nullptr;
  uint32_t name = 0;
  Token change{};  // of S+=X: the operator
  void (*handler)(Interpreter&, class Cursor&) = nullptr;
  mutable CachedStep jump;
  mutable LoopJump loopJump;
  mutable std::shared_ptr<struct SwitchBlock> block;  // of SWITCH
  bool reachesOut = false;  // of the interpreter: to files, devices, other programs
};

struct PreparedLine {
  struct Parsed {
    std::unique_ptr<Expression> root;
    uint32_t end;
    ParseMode mode;
    std::unique_ptr<Parsed> other;  // the same place read in another mode
  };

  explicit PreparedLine(const Line& line);

  std::vector<std::unique_ptr<Parsed>> expressions;  // by offset in the line's code
  std::vector<std::unique_ptr<Step>> steps;          // likewise
  bool runsCode;          // some function or member in it runs program code: texts must be copied
  bool isLinked = false;  // see Program::StepsAreLinked
};

// Whether a function has to do with anything outside the interpreter.
bool ReachesOut(Token function);

// Whether a statement that begins with these two tokens does anything yet, or gives error 99.
bool IsBuilt(const HandlerTables& tables, Token statement, Token next);

PreparedLine& Prepare(Line& line);
// The step of the statement at this place; made when it isn't there yet.
const Step* StepAt(Interpreter& in, Line& line, const uint8_t* code);
// The expression there, and where it ends.
const PreparedLine::Parsed& ExpressionAt(Interpreter& in, Line& line, const uint8_t* code,
                                         ParseMode mode);

}  // namespace vlt
