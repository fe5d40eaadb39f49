// Finds the text on the screen where a field begins. The first typed character replaces it: it is a value
// that the program has printed in any format, or an answer that it has rejected.
#pragma once

#include <cstddef>
#include <string>

#include "terminal/terminal.h"

namespace vlt {

// The characters from the start of the field to the end of the text that was written together with them.
struct WrittenText {
  std::string text;
  bool beginsHere = false;
};

// Numbers of cells from the start of the field.
struct OldValue {
  size_t own = 0;  // the variable's own value: also cleared when the variable becomes empty
  size_t any = 0;  // this or any other value
};
OldValue FindOldValue(const LineRequest& request, const WrittenText& written);

}  // namespace vlt
