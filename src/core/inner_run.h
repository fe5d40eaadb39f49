// Save the state of the running statement while other code runs inside it, and restore it however that code ends.
#pragma once

#include <string>
#include <vector>

#include "core/interpreter.h"

namespace vlt {

class EvaluatorGuard {
 public:
  explicit EvaluatorGuard(Interpreter& i)
      : in(i),
        functions(i.errors.functions.size()),
        held(i.held),
        index(i.elementIndex),
        count(i.elementCount) {}
  ~EvaluatorGuard() {
    in.errors.functions.resize(functions);
    in.held = held;
    in.elementIndex = index;
    in.elementCount = count;
  }

 private:
  Interpreter& in;
  size_t functions;
  Value held;
  int64_t index, count;
};

class InnerRun {
 public:
  explicit InnerRun(Interpreter& in, bool hasRoom = false);  // Error::Nesting, unless hasRoom
  ~InnerRun();
  InnerRun(const InnerRun&) = delete;

 private:
  NestedEvaluation nested_;
  EvaluatorGuard evaluator_;
  Interpreter& in_;
  RunErrors errors_;
};

// For code that interrupts the running statement without being a part of it: an event's method, or a request
// of another machine. It has its own waiting time, and what it writes doesn't count for the statement.
class AttemptGuard {
 public:
  explicit AttemptGuard(Interpreter& in);
  ~AttemptGuard();
  AttemptGuard(const AttemptGuard&) = delete;

 private:
  Interpreter& in_;
  const Attempt attempt_;
  const int written_;
};

// Saves what a program can ask about its last statements: ERR, CTL, LFO, MATCH_LENGTH and the like. Events, triggers
// and delete methods interrupt a program that doesn't expect them, so they must leave these values unchanged.
class LastStatements {
 public:
  explicit LastStatements(Interpreter& in);
  ~LastStatements();
  LastStatements(const LastStatements&) = delete;
  // Restores the values. Call it at most once.
  void PutBack();

 private:
  Interpreter& in_;
  LastError error_;
  const int control_, inputColumn_, inputLine_;
  const int64_t matchLength_;
  std::string terminator_, lastPath_;
  Pattern pattern_;
};

}  // namespace vlt
