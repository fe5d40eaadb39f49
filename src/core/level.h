// State of one running program: its variables, open loops and calls, and its settings for errors. A
// call pushes a new level on top of the caller's; the return removes it.
#pragma once

#include <algorithm>
#include <memory>
#include <vector>

#include "core/attempt.h"
#include "core/cursor.h"
#include "core/program.h"
#include "core/standing.h"
#include "core/step.h"
#include "core/variable.h"

namespace vlt {

// State of an open SELECT loop. The channels module derives its own type from it.
struct SelectionLoop {
  virtual ~SelectionLoop() = default;
};

// An open subroutine call, loop or block. Data that only one kind needs is on a stack of its own,
// so that calls are cheap.
struct ControlFrame {
  FrameKind kind;
  uint32_t locals;   // number of saved variables below this frame
  const Step* back;  // where RETURN or the next iteration continues
};

struct CountingLoop {
  vlt::Number* slot = nullptr;  // null: uses `counter`
  vlt::Number counter;
  vlt::Number step, limit;
  uint32_t name = 0;
  int8_t direction = 0;           // 1 upwards, -1 downwards
  bool countsInVariable = false;  // FOR :N
};

// Value of a variable while a level, loop or function has its own under the same name.
struct SavedVariable {
  Variable* variable;
  bool isArray;  // only the elements are saved; otherwise everything except them
  uint8_t flags = 0;
  uint16_t accessMask = 0;
  uint16_t attribute = 0;
  vlt::Number number;
  std::unique_ptr<Array> array;
};

// The additional data of a saved string variable, on a stack of its own.
struct SavedText {
  std::string text;
  std::shared_ptr<LifetimeToken> existence;
  std::shared_ptr<RecordTemplate> layout;
};

// The statement that RETRY repeats.
struct FailedStatement {
  const Step* retry = nullptr;
  int retryLine = 0;
  std::shared_ptr<RetryState> retryState;  // what that statement has already done
};

struct ErrorHandling : FailedStatement {
  LineReference handler;  // SETERR: a line, or *RETRY, *PROCEED
  bool inHandler = false;
};

// Position of READ_DATA in the program's DATA lines.
struct DataPlace {
  int line = 0;
  int taken = 0;     // number of items already read from that line
  int restored = 0;  // number of RESTORE statements so far
};

struct CallData;       // arguments and other data of a program call
struct UserFunctions;  // functions that the program has defined with DEF FN

struct Level {
  explicit Level(std::shared_ptr<Program> p);
  ~Level();

  std::unique_ptr<Level> caller;
  std::shared_ptr<Program> program;
  std::shared_ptr<VariableTables> variables;  // shared with the caller if it lends them
  std::vector<Variable*> cells;  // by index in the program's name table; null: not looked up yet
  // The same from earlier calls, for names that this call hasn't used yet.
  std::vector<Variable*> resting;
  std::vector<uint32_t> found;  // names in `cells` that lead to variables of this level

  std::vector<ControlFrame> frames;
  std::vector<CountingLoop> loops;                         // one for each frame of FOR
  std::vector<std::shared_ptr<SelectionLoop>> selections;  // one for each frame of SELECT
  std::vector<SavedVariable> locals;
  std::vector<SavedText> localTexts;
  std::vector<std::unique_ptr<Line>> texts;  // strings that EXECUTE runs, the innermost last
  ErrorHandling errors;
  LineReference interrupt;            // SETESC
  const Step* callingStep = nullptr;  // in the caller: the calling statement
  const Step* returnStep = nullptr;   // in the caller: where it continues; null: the prompt
  Standing standing;
  std::vector<std::shared_ptr<const Step>> resumeSteps;  // lead back to interrupted statements
  DataPlace data;
  std::shared_ptr<const LeftText> leftText;  // where an error has left a string of EXECUTE
  uint16_t accessMask = 0xFFFF;
  int functionDepth = 0;               // number of user functions being evaluated
  std::vector<vlt::Number> outerWith;  // handles of the WITH blocks around the innermost one
  Variable with{Kind::Number, "."};    // the handle that .'name means
  std::shared_ptr<CallData> call;
  std::shared_ptr<UserFunctions> functions;

  void InvalidateVariableCache() {
    std::fill(cells.begin(), cells.end(), nullptr);
    std::fill(resting.begin(), resting.end(), nullptr);
    found.clear();
  }
};

}  // namespace vlt
