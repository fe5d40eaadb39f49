// For the build that looks for wrong accesses to memory (./test sanitize).
//
// While program code runs inside a statement, it may change whatever that statement points into. Few tests
// do so in the very place. So there every such run ends with all texts, arrays and layouts in new memory:
// whoever has kept an address is found by any test that runs him.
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
