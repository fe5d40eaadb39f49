// Number format that the process parameters define.
#pragma once

#include "core/interpreter.h"
#include "core/parameter_names.h"

namespace vlt {

// Called for every printed number, so it must be fast.
inline NumberTextStyle TextStyle(const Interpreter& in) {
  return {.dropLeadingZero = in.parameters[param::kDropLeadingZero] != 0,
          .commasAsPlaces = in.parameters[param::kCommasAsPlaces] != 0,
          .overflowFill = static_cast<char>(in.parameters[param::kMaskOverflowFill]),
          .plainTextOnOverflow = in.parameters[param::kPlainWhereMaskOverflows] != 0};
}

}  // namespace vlt
