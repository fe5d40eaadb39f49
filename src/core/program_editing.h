// What the statements share that show, search and change the program's lines.
#pragma once

#include "core/interpreter.h"

namespace vlt {

struct LineRange {
  int first = 1, last = kLastLine;
};

// [line] [, [line]]: one line, or all from the first to the last. Error::RangeReversed.
LineRange ReadLineRange(Cursor& c);
inline bool AtLine(const Cursor& c) {
  return c.At(Token::LineNumber) || c.At(Token::Label);
}

// Error::Protected for a program whose text may be neither seen nor changed.
void RequireChangeable(Interpreter& in);
// Error::LineInUse when an open loop or subroutine comes back to one of the lines.
void RequireUnused(Interpreter& in, const Program& program, LineRange range);

// The number that AUTO offers behind a line; 0 when there is none left.
int NextAutomaticLine(const Interpreter& in, int number);

}  // namespace vlt
