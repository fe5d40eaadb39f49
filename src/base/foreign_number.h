// Converts numbers for other programs, which have doubles where the language has exact decimals.
#pragma once

#include "base/number.h"

namespace vlt {

// Returns the nearest double, so 19.99 is 19.99 there, too.
double ToForeign(Number x);

// Returns the decimal number that a double from another program stands for. A whole number keeps
// all its digits. A fraction is rounded to the precision, unless the program works with 18 digits.
// Throws Error::Arithmetic if the value is infinite, NaN or too large for a Number.
Number FromForeign(const Arithmetic& a, double value);

}  // namespace vlt
