// Files that this process has open otherwise than as a File (file.h), as a library does that knows databases.
//
// The locks of such a library belong to the process. The system drops them when anything in it closes the file, even one
// that was opened just to look.
#pragma once

#include <vector>

#include "platform/folder.h"

namespace vlt {

std::vector<FileId> FilesOfLibraries();

}  // namespace vlt
