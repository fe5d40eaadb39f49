#pragma once

#include <cstdlib>

namespace vlt {

// Returns true in ./test long, where tests may take minutes.
inline bool IsLongRun() {
  const char* text = std::getenv("VLT_TEST_LONG");
  return text && *text;
}

}  // namespace vlt
