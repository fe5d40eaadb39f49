// Temporary files, for data that doesn't fit into memory or waits to be passed on.
#pragma once

#include <string>
#include <string_view>

#include "platform/file.h"

namespace vlt {

// A new file that only this user can access, in the folder for temporary files. Without Publish()
// nobody sees it, and it is gone when it is closed.
struct TemporaryFile {
  File file;
  std::string path;  // valid after Publish(); nobody can guess it before
};
TemporaryFile NewTemporaryFile(std::string_view begin = "", std::string_view end = "");

}  // namespace vlt
