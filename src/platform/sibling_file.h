// Creates a file beside an open one.
#pragma once

#include <string>
#include <string_view>

#include "platform/file.h"

namespace vlt {

// The new file has the name of the open one plus a suffix, and the same rights. In a shared folder,
// an untrusted user may have put a file there that they can access: an existing file is never used.
// Returns a closed File if none could be created.
File CreateSibling(const File& file, std::string_view suffix);
// Creates a file with this native path and the rights of the open one. For files on a file server,
// where the system can lose the path of an open file.
File CreateSiblingAt(const std::string& path, const File& file);

}  // namespace vlt
