// Lines that did not compile, for whoever passes them on the way to another one.
//
// Such a line raises its error when the program gets there. Who looks for the end of a block or for a CASE is looking
// for that very line: passed over in silence it would let another branch run.
#pragma once

#include "core/interpreter.h"

namespace vlt {

inline bool IsUnreadable(const Line& line) {
  return IsAt(line.FirstToken(), Token::None);
}

// In the statement that has come upon the line, which stands below the message with what is wrong there.
[[noreturn]] void RaiseUnreadable(Interpreter& in, const Line& line);

// Whether the line, or what stands behind its label, begins with the word of that statement, also with a slip in it:
// WENDD, CASES.
bool BeginsLike(const Interpreter& in, const Line& line, Token statement);

// For who looks for the end of a block, `depth` blocks of the same kind within it. Gives the depth behind the line, and
// raises its error where the block ends in it.
int PassUnreadable(Interpreter& in, const Line& line, Token close, Token open, int depth);

}  // namespace vlt
