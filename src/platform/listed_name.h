// What lies in folders under names that mean something else to programs.
#pragma once

#include <string_view>

namespace vlt {

// Whether a program that reads a list of the names there can get this one, letter for letter: "\" is one of them and parts no
// folders. A line end or a separator of fields in a name parts it in such a list. An empty folder is the current one; else a
// path with its separator behind it.
bool IsInListOf(std::string_view folder, std::string_view name);

}  // namespace vlt
