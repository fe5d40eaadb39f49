#pragma once

#include <cstdlib>

namespace vlt {

// ./test long has the patience for everything.
inline bool IsLongRun() {
  const char* text = std::getenv("VLT_TEST_LONG");
  return text && *text;
}

}  // namespace vlt
