// Statements that do the same with several things, such as OPEN with its files.
#pragma once

#include "core/interpreter.h"

namespace vlt {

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
    at = {.part = static_cast<uint32_t>(c.Code() - line), .branch = in.errors.branch};
    part();
  }
  at = {};
}

}  // namespace vlt
