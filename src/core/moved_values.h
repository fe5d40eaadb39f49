// Finds stale pointers to values in the sanitizer build (./test sanitize).
//
// If program code runs within a statement, it can change any value that the statement points to.
// Few tests do that at exactly the right moment. So in this build, every such run ends by moving
// all strings, arrays and layouts to new memory. Any test that uses a stale pointer then fails.
#pragma once

namespace vlt {

class Interpreter;

#ifdef VLT_SANITIZE
inline constexpr bool kMovesValues = true;
#else
inline constexpr bool kMovesValues = false;
#endif

void RelocateValues(Interpreter& in);

}  // namespace vlt
