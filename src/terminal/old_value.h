// What stands at a field's place when somebody begins to type there, and goes with the first character: a value that was
// printed in whatever format, or an answer that the program has refused.
#pragma once

#include <cstddef>
#include <string>

#include "terminal/terminal.h"

namespace vlt {

// Characters from the field's place on, up to the end of what was written together with them.
struct WrittenText {
  std::string text;
  bool beginsHere = false;
};

// Numbers of places from the field's first one.
struct OldValue {
  size_t own = 0;  // the variable's own value: it also goes when the variable becomes empty
  size_t any = 0;  // this or another value
};
OldValue FindOldValue(const LineRequest& request, const WrittenText& written);

}  // namespace vlt
