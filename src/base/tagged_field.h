// Fields that contain their own type and length, in records without separators. Integers are
// big-endian.
//
//   0                             an empty string
//   1-127                         a string of that many bytes
//   242  length[2]                a longer string
//   244  length[4]                a string above 32767 bytes
//   128+n  mantissa[n]            a number without decimal places; n is 1, 2, 4, 6 or 8
//   144+n  scale[1] mantissa[n]   any other number
#pragma once

#include <string>
#include <string_view>

#include "base/error.h"
#include "base/number.h"

namespace vlt {

constexpr Error kBadTaggedField{116};

struct TaggedField {
  bool isNumber = false;
  std::string_view text;
  Number number;
};

void AppendTaggedField(std::string& out, std::string_view text);
void AppendTaggedField(std::string& out, Number x);

// Removes the first field from the bytes and returns it; without any bytes, returns an empty
// string. Throws kBadTaggedField if the type is unknown or the field is longer than the bytes.
TaggedField TakeTaggedField(std::string_view& bytes);

}  // namespace vlt
