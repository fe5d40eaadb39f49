// Gives program lines new numbers and mends what refers to them.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "core/code.h"
#include "core/program.h"

namespace vlt {

// Each number by which a compiled line names a line becomes what `change` gives for it.
template <class Change>
void ChangeReferences(std::string& line, Change change) {
  const uint8_t* const begin = reinterpret_cast<const uint8_t*>(line.data());
  const uint8_t* const end = begin + line.size();
  for (const uint8_t* at = begin + 2; at < end && !EndsLine(at); at = SkipToken(at, end))
    if (IsAt(at, Token::LineNumber))
      WriteBig<uint16_t>(line.data() + (at + 1 - begin),
                         static_cast<uint16_t>(change(ShortAt(at + 1))));
}

struct Renumbering {
  int start = 10;
  int step = 10;
  int first = 1, last = kLastLine;  // the lines to change
};

struct RenumberedProgram {
  std::vector<std::string> lines;
  // Lines whose remark asked for a number that they could not get, by their new numbers.
  std::vector<int> refused;
  // A line for which there is no number left, or only one that another line has: its old number.
  // Nothing is renumbered then.
  int stuck = 0;
  std::vector<std::pair<int, int>> numbers;  // old and new, of the lines that were changed

  int NumberOf(int old) const {
    for (auto& [before, now] : numbers)
      if (before == old) return now;
    return old;
  }
};

// The lines are compiled ones in the order of their numbers, without the end line. A line that begins
// with a remark can ask for its number by the digits there:
//
//   REM 1000      this number
//   REM ^100      the next multiple of 100
//   REM 1000,5    this number, and then steps of 5
//   REM 0         this line and those behind it keep their numbers
//
// A step of 0 is Error::Range.
RenumberedProgram Renumber(std::vector<std::string> lines, const Renumbering& how);

}  // namespace vlt
