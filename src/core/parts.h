// Loop over the parts of a statement that does the same with several things, such as OPEN with its
// files.
#pragma once

#include "core/interpreter.h"
#include "core/ports.h"

namespace vlt {

// Call this after each part or element of a statement. If the next one fails, the retry begins with
// that one, and finds the channels where this one has left them. `increments`: number of pending ++
// and -- from before the first part.
inline void EndPart(Interpreter& in, size_t increments = 0) {
  if (in.pending & kPendingIncrements) [[unlikely]]
    KeepIncrements(in, increments);
  if (in.pending & kPendingAgain) [[unlikely]]
    in.channels->EndStatement();
}

// Runs `part` with the cursor on each of the parts, which are separated by commas. If the statement
// is retried, it begins with the part that has failed.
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
