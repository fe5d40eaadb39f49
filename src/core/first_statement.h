// The first statement of a line, after its label if it has one.
#pragma once

#include <string_view>

#include "core/code.h"
#include "core/program.h"

namespace vlt {

inline const uint8_t* FirstStatement(const Line& line) {
  return SkipLabel(line.FirstToken(), line.End());
}

// Returns true if no program continues after the last statement of the line.
bool EndsWithJump(const Line& line);

// The text of a line that didn't compile, with and without its label. Empty for all other lines.
std::string_view UnreadableText(const Line& line);
std::string_view UnreadableStatement(const Line& line);

}  // namespace vlt
