// What a running statement needs is set aside while something else runs inside it, and put back whatever
// way that ends.
#pragma once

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
  explicit InnerRun(Interpreter& in);  // Error::Nesting
  ~InnerRun();
  InnerRun(const InnerRun&) = delete;

 private:
  NestedEvaluation nested_;
  EvaluatorGuard evaluator_;
  Interpreter& in_;
  RunErrors errors_;
};

}  // namespace vlt
