// Names that strangers have made. A program takes in what others have left in a folder, and gets the names by a command such
// as "ls". One of them may be "*pdf*;FILE=..\wages;.txt": as the name of a file it means that file, to OPEN it means another.
#pragma once

#include <string_view>

#include "core/interpreter.h"

namespace vlt {

// Error::NotAllowed when a file is called exactly so and the name means something else. It never means that file: else
// somebody could put a "data\rates" in the place of data/rates.
enum class LibraryNames { kPass, kChecked };
void RefuseMistakenName(Interpreter& in, std::string_view typed,
                        LibraryNames ofLibrary = LibraryNames::kChecked);

}  // namespace vlt
