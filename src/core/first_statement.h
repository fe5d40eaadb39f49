// Where the first statement of a line begins: behind its label, when it has one.
#pragma once

#include "core/code.h"
#include "core/program.h"

namespace vlt {

inline const uint8_t* FirstStatement(const Line& line) {
  return SkipLabel(line.FirstToken(), line.End());
}

}  // namespace vlt
