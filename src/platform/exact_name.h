// What lies in folders under names that mean something else to programs.
#pragma once

#include <string_view>

namespace vlt {

// Whether something there is called so, letter for letter: "\" is one of its letters and parts no folders. An empty folder is
// the current one; else a path with its separator behind it.
bool IsCalledExactly(std::string_view folder, std::string_view name);

}  // namespace vlt
