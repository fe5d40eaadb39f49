// Statements that do the same with several things, such as OPEN with its files.
#pragma once

#include "core/interpreter.h"
#include "core/ports.h"

namespace vlt {

// Behind each part or element of a statement that begins at the next one when that fails: where it has led channels is
// where the next one finds them. `increments`: so many stood in front of the first one.
inline void EndPart(Interpreter& in, size_t increments = 0) {
  if (in.pending & kPendingIncrements) [[unlikely]]
    KeepIncrements(in, increments);
  if (in.pending & kPendingAgain) [[unlikely]]
    in.channels->EndStatement();
}

// Runs `part` with the cursor on each of them. They are parted by commas. When the statement runs again, it begins with
// the one that failed.
template <typename Part>
void ForEachPart(Interpreter& in, Cursor& c, Part part) {
  const uint8_t* const line = c.InLine().Begin();
  Progress& at = in.errors.attempt.at;
  if (at.part) {
    c.Move(line + at.part);
    if ((in.errors.branch = at.branch)) in.errors.clauses = nullptr;
  }
  part();
  while (c.Accept(Token::Comma)) {
    EndPart(in);
    at.part = static_cast<uint32_t>(c.Code() - line);
    at.branch = in.errors.branch;
    part();
  }
  EndParts(in);
}

}  // namespace vlt
