// Texts that run whenever a program reaches a place: EXECUTE text ON "PROGRAM;PLACE", and the same
// with a program in place of the text, PERFORM program ON.
//
// A line with such a text begins with a step of its own, put in front of its first statement when
// its program is entered.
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
  // The statement's end, behind ON. An empty text removes what is tied to the place.
  void Map(Interpreter& in, Cursor& c, std::string_view text, bool isProgram);
  bool IsEmpty() const { return entries_.empty(); }
  void Clear() {
    for (auto& entry : entries_) entry->text.clear();
  }

  // Puts the steps into a program that is about to run.
  void Attach(Interpreter& in, Program& program);
  // What runs at the start of a program, whatever its entry: `first`, or a text in front of it.
  const Step* Start(Interpreter& in, Program& program, const Step* first);

 private:
  struct Entry {
    std::string program;
    int line = 0;       // 0 for the program as a whole
    std::string label;  // in its place
    std::string text;
    bool isProgram = false;
    bool keepsPlace = false;  // what stands there runs as well
    Step start;               // for the program as a whole

    Line* LineIn(const Program& program) const;  // null if the program doesn't have it
  };

  static const Step* RunAtLine(Interpreter& in, const Step& step);
  static const Step* RunAtStart(Interpreter& in, const Step& step);
  static const Step* Run(Interpreter& in, const Entry& entry, const Step* behind);

  Entry& FindOrMake(std::string_view target);
  const Entry* EntryAt(const Line& line) const;  // with a text, or null

  std::vector<std::unique_ptr<Entry>> entries_;  // `start` names its own by the index
};

}  // namespace vlt
