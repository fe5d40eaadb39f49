// Program lines, prepared for execution: a chain of steps, one for each statement.
//
// A step is created when control first reaches its statement. Frequent statements have steps of
// their own with resolved operands. All others call their handler with a cursor on their token
// code.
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

// Cached target of a jump. Valid until the program is edited.
struct CachedStep {
  const Step* step = nullptr;
  uint32_t edition = 0;
};

// The same for BREAK and CONTINUE, which depend on the kind of the open block. Any statement can
// jump there on an error.
struct LoopJump : CachedStep {
  FrameKind block{};
  Token word{};
};

struct Step {
  using Run = const Step* (*)(Interpreter& in, const Step& step);

  Run run;  // executes the statement; returns the next step, or null to end the run
  const uint8_t* code = nullptr;  // the statement's first token
  Line* line = nullptr;
  mutable const Step* next = nullptr;    // the statement after this one
  mutable const uint8_t* end = nullptr;  // where `next` begins

  // Operands of the frequent statements. Each statement uses only some of them.
  const Expression* value = nullptr;
  const Expression* place = nullptr;
  uint32_t name = 0;
  Token change{};  // of S+=X: the operator
  void (*handler)(Interpreter&, class Cursor&) = nullptr;
  mutable CachedStep jump;
  mutable LoopJump loopJump;
  mutable std::shared_ptr<struct SwitchBlock> block;  // of SWITCH
  bool reachesOut = false;                            // uses files, devices or other programs
};

struct PreparedLine {
  struct Parsed {
    std::unique_ptr<Expression> root;
    uint32_t end;
    ParseMode mode;
    std::unique_ptr<Parsed> other;  // the same place parsed in another mode
  };

  explicit PreparedLine(const Line& line);

  std::vector<std::unique_ptr<Parsed>> expressions;  // by offset in the line's code
  std::vector<std::unique_ptr<Step>> steps;          // also by offset
  // Contains a function or member that can run program code, so strings must be copied.
  bool runsCode;
  bool isLinked = false;  // see Program::StepsAreLinked
};

// Returns true if a function uses anything outside the interpreter.
bool ReachesOut(Token function);

// Returns true if a statement that begins with these two tokens is implemented. Otherwise it raises
// error 99.
bool IsBuilt(const HandlerTables& tables, Token statement, Token next);

PreparedLine& Prepare(Line& line);
// Returns the step of the statement at this place. Creates it if necessary.
const Step* StepAt(Interpreter& in, Line& line, const uint8_t* code);
// Returns the expression at this place, and where it ends.
const PreparedLine::Parsed& ExpressionAt(Interpreter& in, Line& line, const uint8_t* code,
                                         ParseMode mode);

}  // namespace vlt
