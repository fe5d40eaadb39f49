// Reports of the linter (core/lint.h), which finds statements that run without an error but do
// something unintended.
//
// Users see them after the program's output, at the prompt or in a shell. Without a user they are
// logged, once for each program. A called program is checked when it is loaded, the main program
// also when it ends.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "core/interpreter.h"

namespace vlt {

class LintReports {
 public:
  explicit LintReports(Interpreter& in) : in_(in) {}

  void Loaded(const Program& program);
  void Interrupted();  // the running program, by the user; it may continue
  void Ended();        // the running program, also by an error
  // Returns the reports that the user should read now.
  std::vector<std::string> Take();

 private:
  struct Report {
    std::string path, text;
  };
  bool IsWanted() const;
  void Add(Report report);
  void AddOfRun(std::string text);

  Interpreter& in_;
  std::vector<Report> reports_;
  std::set<std::string> logged_;
};

}  // namespace vlt
