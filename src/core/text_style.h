// How numbers are written, by the parameters of the process.
#pragma once

#include "core/interpreter.h"
#include "core/parameter_names.h"

namespace vlt {

// Every printed number asks for it.
inline NumberTextStyle TextStyle(const Interpreter& in) {
  return {.dropLeadingZero = in.parameters[param::kDropLeadingZero] != 0,
          .commasAsPlaces = in.parameters[param::kCommasAsPlaces] != 0,
          .overflowFill = static_cast<char>(in.parameters[param::kMaskOverflowFill]),
          .plainTextOnOverflow = in.parameters[param::kPlainWhereMaskOverflows] != 0};
}

}  // namespace vlt
