// What a running statement needs is set aside while something else runs inside it, and put back whatever
// way that ends.
#pragma once

#include <string>
#include <vector>

#include "core/interpreter.h"

namespace vlt {

// Where the evaluator stood.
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
  explicit InnerRun(Interpreter& in, bool hasRoom = false);  // Error::Nesting, unless it has
  ~InnerRun();
  InnerRun(const InnerRun&) = delete;

 private:
  NestedEvaluation nested_;
  EvaluatorGuard evaluator_;
  Interpreter& in_;
  RunErrors errors_;
};

// Code that is no part of the running statement runs in its midst: an event's method, or what another machine asks for.
// Whether that has to wait, and for how long, counts for it alone, and so does what it writes.
class AttemptAside {
 public:
  explicit AttemptAside(Interpreter& in);
  ~AttemptAside();
  AttemptAside(const AttemptAside&) = delete;

 private:
  Interpreter& in_;
  const Attempt attempt_;
  const int written_;
};

// What a program can ask about its last statements: ERR, CTL, LFO, MATCH_LENGTH and the like. Events, triggers and delete
// methods come in the midst of a program that does not expect them, and leave all this as it was.
class LastStatements {
 public:
  explicit LastStatements(Interpreter& in);
  ~LastStatements();
  LastStatements(const LastStatements&) = delete;
  void PutBack();  // once

 private:
  Interpreter& in_;
  LastError error_;
  const int control_, inputColumn_, inputLine_;
  const int64_t matchLength_;
  std::string terminator_, lastPath_;
  Pattern pattern_;
};

}  // namespace vlt
