// The encoding of arguments for a program that is called at the other end of a link, and of the
// values that come back. Each is a letter and a string (fields.h):
//
//   N S   a number in its plain form, a string
//   R     a string and, as another one, the layout that splits it into fields: that of DIM, or an IOLIST as it is typed.
//         After an IOLIST follow the number of its fields (2 bytes) and, for each, its array with the bounds; an empty
//         string for a field that is no array
//   n s   a whole array, as fields with their types (tagged_field.h): the number of dimensions, the lowest index and the
//         size of each, then all elements; an empty string if there are none
#pragma once

#include "builtins/program/calls.h"
#include "channels/field_list.h"
#include "devices/remote/fields.h"

namespace vlt {

// Reads a field list of the other end. Throws Error::FieldList if it contains more than names and
// layouts, because it becomes part of programs here.
std::shared_ptr<StoredFieldList> ReadFieldList(std::string_view line);

// Layouts are only sent to peers with kExactLevel; others get the string alone.
void AppendArgument(Interpreter& in, FieldWriter& fields, const Argument& argument);
void AppendVariable(Interpreter& in, FieldWriter& fields, Variable& variable, bool isArray);

// A value as it was received, after validation.
struct SentValue {
  Kind kind = Kind::Number;
  bool isArray = false;
  vlt::Number number;
  std::string text, layout;
  std::vector<std::string> arrays;  // among the fields of a layout
  std::unique_ptr<Array> array;
};
// How a program calculates. Programs that it calls calculate the same way.
template <typename Fields, typename Arithmetic>
void DescribeArithmetic(Fields& f, Arithmetic& a) {
  f.Byte(a.precision);
  f.Byte(a.floating);
  f.Byte(a.unrounded);
  f.Byte(a.noRounding);
  f.Short(a.rounding);
  f.Byte(a.marks);
}

void DefineRecord(Interpreter& in, Variable& variable, const SentValue& value);  // sets its layout
SentValue TakeValue(FieldReader& fields);  // throws Error::ValueKind for malformed data

}  // namespace vlt
