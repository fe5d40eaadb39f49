// Who hears of slips: statements that run without an error and do what nobody has meant (core/slips.h).
//
// People do, behind what their program prints, at the prompt or in a shell. Where nobody sits they go into the log, once
// for each program. A called program is looked at when it is loaded, the main one when it ends, too.
#pragma once

#include <set>
#include <string>
#include <vector>

#include "core/interpreter.h"

namespace vlt {

class SlipReports {
 public:
  explicit SlipReports(Interpreter& in) : in_(in) {}

  void Loaded(const Program& program);
  void Interrupted();  // the program that runs, by a person; it may go on
  void Ended();        // likewise, also by an error
  // What a person is to read now.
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
