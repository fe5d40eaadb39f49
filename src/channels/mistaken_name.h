// Names of files from untrusted sources. A program processes what others have left in a folder, and gets the names from
// a command such as "ls". One of them may be "*pdf*;FILE=..\wages;.txt": as the name of a file it means that file, but
// to OPEN it means another.
#pragma once

#include <string_view>

#include "core/interpreter.h"

namespace vlt {

// Raises Error::NotAllowed if a file has exactly this name and the name means something else. The name is never taken
// for that file: otherwise somebody could put a "data\rates" in the place of data/rates.
enum class LibraryNames { kPass, kChecked };
void RefuseMistakenName(Interpreter& in, std::string_view typed,
                        LibraryNames ofLibrary = LibraryNames::kChecked);

}  // namespace vlt
