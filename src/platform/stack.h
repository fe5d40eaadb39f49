// The stack of the running thread. Programs, objects and layouts that use each other go as deep as it allows:
// threads of other programs may have little of it, and builds that look for faults need more.
#pragma once

#include <cstddef>

namespace vlt {

// Half of it stays for what is called from there: libraries for windows, printers and databases.
// With a number, so many bytes must be left besides.
bool HasStackToNest(size_t more = 0);

}  // namespace vlt
