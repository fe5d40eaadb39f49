// Numbers that leave the program, and those that come in: other programs have doubles where the language has
// exact decimals.
#pragma once

#include "base/number.h"

namespace vlt {

// The double that is nearest: 19.99 is 19.99 there too.
double ToForeign(Number x);

// The decimal number that such a double stands for. One without a fraction keeps all its digits; a fraction is
// rounded to the precision. Error::Arithmetic beyond what numbers hold.
Number FromForeign(const Arithmetic& a, double value);

}  // namespace vlt
