// Files for what does not fit into memory, or waits to be handed on.
#pragma once

#include <string>
#include <string_view>

#include "platform/file.h"

namespace vlt {

// A new file for this user alone, in the folder for such files. Without Publish nobody sees it, and it is gone
// when it is closed.
struct TemporaryFile {
  File file;
  std::string path;  // behind Publish; nobody can guess it before
};
TemporaryFile NewTemporaryFile(std::string_view begin = "", std::string_view end = "");

}  // namespace vlt
