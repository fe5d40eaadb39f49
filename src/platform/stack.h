// Limits recursion by the stack of the running thread. Programs, objects and layouts that use each
// other can be nested as deeply as the stack allows: threads of host programs may have a small one,
// and sanitizer builds need more of it.
#pragma once

#include <cstddef>

namespace vlt {

// Returns true if there is room for another level. Half of the stack is kept for what is called
// from there: libraries for windows, printers and databases. `more`: bytes that must be left in addition.
bool HasStackToNest(size_t more = 0);

}  // namespace vlt
