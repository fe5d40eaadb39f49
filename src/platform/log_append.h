// Where several write to one log, in a folder in which each may make names.
#pragma once

#include <string_view>

namespace vlt {

// As AppendToFile. Of links only those count that this user or root has made: another one may lead to a file of his that
// runs.
void AppendToLog(std::string_view name, std::string_view text);

}  // namespace vlt
