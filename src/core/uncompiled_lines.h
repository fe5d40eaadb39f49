// Lines that did not compile.
//
// Such a line raises its error when the program reaches it. A search for the end of a block or for
// a CASE must not skip it silently: it may be exactly the line that is searched for, and another
// branch would run.
#pragma once

#include "core/interpreter.h"

namespace vlt {

inline bool IsUnreadable(const Line& line) {
  return IsAt(line.FirstToken(), Token::None);
}

// Raises the line's error in the running statement. The line and what is wrong with it are shown
// below the message.
[[noreturn]] void RaiseUnreadable(Interpreter& in, const Line& line);

// Returns true if the line, or the text after its label, begins with the word of this statement,
// even if the word is misspelled: WENDD, CASES.
bool BeginsLike(const Interpreter& in, const Line& line, Token statement);

// Called by a search for the end of a block that has entered `depth` inner blocks of the same kind.
// Returns the depth after the line. Raises the line's error if the block ends in it.
int PassUnreadable(Interpreter& in, const Line& line, Token close, Token open, int depth);

}  // namespace vlt
