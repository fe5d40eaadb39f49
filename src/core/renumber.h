// Renumbers program lines and updates all references to them.
#pragma once

#include <string>
#include <utility>
#include <vector>

#include "base/bytes.h"
#include "core/code.h"
#include "core/program.h"

namespace vlt {

// Replaces each line number that a compiled line refers to by the result of `change`.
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
  int first = 1, last = kLastLine;  // the lines to renumber
};

struct RenumberedProgram {
  std::vector<std::string> lines;
  // New numbers of lines whose remark asked for a number that they could not get.
  std::vector<int> refused;
  // Old number of a line for which there is no free number. Nothing is renumbered then. 0: none.
  int stuck = 0;
  std::vector<std::pair<int, int>> numbers;  // old and new numbers of the lines that were changed

  int NumberOf(int old) const {
    for (auto& [before, now] : numbers)
      if (before == old) return now;
    return old;
  }
};

// `lines`: compiled lines in the order of their numbers, without the end line. A line that begins
// with a remark can ask for its number by the digits there:
//
//   REM 1000      this number
//   REM ^100      the next multiple of 100
//   REM 1000,5    this number, then steps of 5
//   REM 0         this line and those after it keep their numbers
//
// Raises Error::Range if the step is 0.
RenumberedProgram Renumber(std::vector<std::string> lines, const Renumbering& how);

}  // namespace vlt
