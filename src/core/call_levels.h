// The running program and its callers, with the numbers that programs and users see. The main
// program has number 1, or 0 with parameter B0.
#pragma once

#include <vector>

#include "core/interpreter.h"
#include "core/parameter_names.h"

namespace vlt {

class CallLevels {
 public:
  explicit CallLevels(const Interpreter& in)
      : first(1 - in.parameters[param::kCountFromZero]), in_(in) {
    for (Level* level = in.level.get(); level; level = level->caller.get())
      levels_.push_back(level);
  }

  int Count() const { return static_cast<int>(levels_.size()); }
  int Last() const { return first + Count() - 1; }  // the running program's
  bool Has(int number) const { return number >= first && number <= Last(); }
  Level& At(int number) const { return *levels_[static_cast<size_t>(Last() - number)]; }

  // Returns the line where the program stands. For a caller, that is the line of its CALL.
  int LineOf(int number) const {
    if (number == Last() && !in_.IsRunningProgram()) {
      const Line* standing = At(number).standing.InLine();
      return standing ? standing->Number() : 0;
    }
    if (number == Last()) return in_.CurrentLine();
    const Step* calling = At(number + 1).callingStep;
    return calling && calling->line ? calling->line->Number() : 0;
  }

  const int first;

 private:
  const Interpreter& in_;
  std::vector<Level*> levels_;  // the running program's first
};

// Returns false if the program has been left or ended.
inline bool IsOnStack(const Interpreter& in, const Level* level) {
  const Level* at = in.level.get();
  while (at && at != level) at = at->caller.get();
  return at;
}

}  // namespace vlt
