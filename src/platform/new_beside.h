// A new file beside an open one.
#pragma once

#include <string_view>

#include "platform/file.h"

namespace vlt {

// Of the same name with a suffix, and with the same rights. In a shared folder a stranger may have put one there,
// open to himself: that is never taken. Not open when none could be made.
File MakeBeside(const File& file, std::string_view suffix);

}  // namespace vlt
