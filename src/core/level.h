// What belongs to one running program: its variables, open loops and calls, and what it has set for
// errors. A call puts a new level on top of the caller's; the return takes it away again.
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

// What an open record selection owns; its room derives from it.
struct SelectionLoop {
  virtual ~SelectionLoop() = default;
};

// An open call, loop or block. What only one kind needs lies on a stack of its own, so that calls
// are cheap.
struct ControlFrame {
  FrameKind kind;
  uint32_t locals;   // saved variables below this frame
  const Step* back;  // where a return or the next round goes on
};

struct CountingLoop {
  vlt::Number* slot = nullptr;  // null: counter
  vlt::Number counter;
  vlt::Number step, limit;
  uint32_t name = 0;
  int8_t direction = 0;           // 1 upwards, -1 downwards
  bool countsInVariable = false;  // FOR :N
};

// A variable's value while a level, loop or function has its own under the same name.
struct SavedVariable {
  Variable* variable;
  bool isArray;  // its elements alone; else all but them
  uint8_t flags = 0;
  uint16_t accessMask = 0;
  uint16_t attribute = 0;
  vlt::Number number;
  std::unique_ptr<Array> array;
};

// What a saved string has besides, on a stack of its own.
struct SavedText {
  std::string text;
  std::shared_ptr<RecordTemplate> layout;
};

// The statement that RETRY runs again.
struct FailedStatement {
  const Step* retry = nullptr;
  int retryLine = 0;
  std::shared_ptr<RetryState> retryState;  // by that statement
};

struct ErrorHandling : FailedStatement {
  LineReference handler;  // SETERR: a line, or *RETRY, *PROCEED
  bool inHandler = false;
};

// Where READ_DATA goes on among the program's DATA lines.
struct DataPlace {
  int line = 0;
  int taken = 0;     // items of that line
  int restored = 0;  // so many times by RESTORE
};

struct CallData;       // arguments and what else program calls keep with a level
struct UserFunctions;  // what the program has defined with DEF FN

struct Level {
  explicit Level(std::shared_ptr<Program> p);
  ~Level();

  std::unique_ptr<Level> caller;
  std::shared_ptr<Program> program;
  std::shared_ptr<VariableTables> variables;  // shared with the caller where it lends them
  std::vector<Variable*> cells;    // by index in the program's name table; null: look it up
  std::vector<Variable*> resting;  // likewise, from earlier calls; this one has not used them yet
  std::vector<uint32_t> found;     // names whose cells lead to variables of this level

  std::vector<ControlFrame> frames;
  std::vector<CountingLoop> loops;                         // one for each frame of FOR
  std::vector<std::shared_ptr<SelectionLoop>> selections;  // one for each frame of SELECT
  std::vector<SavedVariable> locals;
  std::vector<SavedText> localTexts;
  std::vector<std::unique_ptr<Line>> texts;  // that EXECUTE runs, the innermost last
  ErrorHandling errors;
  LineReference interrupt;            // SETESC
  const Step* callingStep = nullptr;  // in the caller: the statement that called
  const Step* returnStep = nullptr;   // in the caller: where it goes on; null: the prompt
  Standing standing;
  std::vector<std::shared_ptr<const Step>> resumeSteps;  // into statements that were interrupted
  DataPlace data;
  std::shared_ptr<const LeftText> leftText;  // where an error left the last one
  uint16_t accessMask = 0xFFFF;
  int functionDepth = 0;               // user functions being evaluated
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
