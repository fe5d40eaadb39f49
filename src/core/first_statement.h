// Where the first statement of a line begins: behind its label, when it has one.
#pragma once

#include <string_view>

#include "core/code.h"
#include "core/program.h"

namespace vlt {

inline const uint8_t* FirstStatement(const Line& line) {
  return SkipLabel(line.FirstToken(), line.End());
}

// Whether the line ends with a statement behind which no program goes on.
bool EndsWithJump(const Line& line);

// The text of a line that did not compile, and what stands behind its label; nothing for any other line.
std::string_view UnreadableText(const Line& line);
std::string_view UnreadableStatement(const Line& line);

}  // namespace vlt
