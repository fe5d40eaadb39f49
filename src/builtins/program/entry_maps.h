// Code that runs whenever a program reaches a certain place: EXECUTE string ON "PROGRAM;PLACE", or
// PERFORM program ON for a program in place of the string.
//
// When a program is entered, an extra step is inserted before the first statement of each such
// line.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "core/interpreter.h"
#include "core/step.h"

namespace vlt {

class EntryMaps {
 public:
  // Reads the rest of the statement after ON. An empty text removes the code from this place.
  void Map(Interpreter& in, Cursor& c, std::string_view text, bool isProgram);
  bool IsEmpty() const { return entries_.empty(); }
  void Clear() {
    for (auto& entry : entries_) entry->text.clear();
  }

  // Inserts the extra steps into a program that is about to run.
  void Attach(Interpreter& in, Program& program);
  // Returns the step that runs first when a program starts, at whatever entry: `first`, or a step
  // that runs the mapped code.
  const Step* Start(Interpreter& in, Program& program, const Step* first);

 private:
  struct Entry {
    std::string program;
    int line = 0;       // 0: `label`, or the program as a whole
    std::string label;  // instead of a line number
    std::string text;
    bool isProgram = false;
    bool keepsPlace = false;  // BEGIN, END: the original code of that place runs as well
    Step start;               // used if the entry is for the program as a whole

    Line* LineIn(const Program& program) const;  // null: not in this program
  };

  static const Step* RunAtLine(Interpreter& in, const Step& step);
  static const Step* RunAtStart(Interpreter& in, const Step& step);
  static const Step* Run(Interpreter& in, const Entry& entry, const Step* behind);

  Entry& FindOrMake(std::string_view target);
  const Entry* EntryAt(const Line& line) const;  // null: no entry with code

  std::vector<std::unique_ptr<Entry>> entries_;  // `start.name` is the entry's own index
};

}  // namespace vlt
