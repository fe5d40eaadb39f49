// Where the first statement of a line begins: behind its label, when it has one.
#pragma once

#include "core/code.h"
#include "core/program.h"

namespace vlt {

inline const uint8_t* FirstStatement(const Line& line) {
  const uint8_t* at = line.FirstToken();
  return IsAt(at, Token::Label) ? SkipToken(at, line.End()) + 1 : at;
}

}  // namespace vlt
