// Files that this process has open, but not as a File (file.h): those of libraries, such as
// database engines.
//
// The locks of such a library belong to the process. The system drops them when anything in the
// process closes the file, even if it was opened only for a look.
#pragma once

#include <vector>

#include "platform/folder.h"

namespace vlt {

std::vector<FileId> FilesOfLibraries();

}  // namespace vlt
