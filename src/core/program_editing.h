// Helpers of the statements that show, search and change program lines.
#pragma once

#include "core/interpreter.h"

namespace vlt {

struct LineRange {
  int first = 1, last = kLastLine;
};

// [line] [, [line]]: one line, or all from the first to the last. Raises Error::RangeReversed.
LineRange ReadLineRange(Cursor& c);
inline bool AtLine(const Cursor& c) {
  return c.At(Token::LineNumber) || c.At(Token::Label);
}

// Raises Error::Protected if the program's text may not be seen or changed.
void RequireChangeable(Interpreter& in);
// Raises Error::LineInUse if an open loop or subroutine returns to one of the lines.
void RequireUnused(Interpreter& in, const Program& program, LineRange range);

// Returns the number that AUTO offers after a line, or 0 if there is none left.
int NextAutomaticLine(const Interpreter& in, int number);

}  // namespace vlt
