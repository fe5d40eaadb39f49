// The arguments of a program that is called at the other end of a link, and what has become of them. Each is a
// letter and a text:
//
//   N S   a number in its plain form, a text
//   n s   a whole array: fields that tell their kind (tagged_field.h): the number of its dimensions, the lowest
//         index and the size of each, then all elements; nothing for one without any
#pragma once

#include "builtins/program/calls.h"
#include "devices/remote/fields.h"

namespace vlt {

void AppendArgument(FieldWriter& fields, const Argument& argument);
void AppendVariable(FieldWriter& fields, const Variable& variable, bool isArray);

// A value as it was sent, checked.
struct SentValue {
  Kind kind = Kind::Number;
  bool isArray = false;
  vlt::Number number;
  std::string text;
  std::unique_ptr<Array> array;
};
SentValue TakeValue(FieldReader& fields);  // Error::ValueKind for one that makes no sense

}  // namespace vlt
