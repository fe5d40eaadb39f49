// Names of files that mean something else to programs.
#pragma once

#include <string_view>

namespace vlt {

// Returns true if a program that reads a list of the names in a folder can get exactly this name.
// "\" is an ordinary character there and doesn't separate folders. A line end or a field separator
// in a name splits it in such a list. An empty folder is the current one; any other ends with its separator.
bool IsInListOf(std::string_view folder, std::string_view name);

}  // namespace vlt
