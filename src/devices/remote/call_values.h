// The arguments of a program that is called at the other end of a link, and what has become of them. Each is a
// letter and a text:
//
//   N S   a number in its plain form, a text
//   R     a text and, as another one, the layout that takes it apart: that of DIM, or an IOLIST as it is typed. Behind
//         that the number of its fields (2 bytes), and each as an array, which has its bounds; an empty text for others
//   n s   a whole array: fields that tell their kind (tagged_field.h): the number of its dimensions, the lowest
//         index and the size of each, then all elements; nothing for one without any
#pragma once

#include "builtins/program/calls.h"
#include "channels/field_list.h"
#include "devices/remote/fields.h"

namespace vlt {

// A field list of the other end. It becomes part of programs here, so it may hold names and layouts only.
std::shared_ptr<StoredFieldList> ReadFieldList(std::string_view line);

// Layouts go to who has kExactLevel; others get the text.
void AppendArgument(Interpreter& in, FieldWriter& fields, const Argument& argument);
void AppendVariable(Interpreter& in, FieldWriter& fields, Variable& variable, bool isArray);

// A value as it was sent, checked.
struct SentValue {
  Kind kind = Kind::Number;
  bool isArray = false;
  vlt::Number number;
  std::string text, layout;
  std::vector<std::string> arrays;  // among the fields of a layout
  std::unique_ptr<Array> array;
};
// How a program calculates, which those that it calls do as well.
template <typename Fields, typename Arithmetic>
void DescribeArithmetic(Fields& f, Arithmetic& a) {
  f.Byte(a.precision);
  f.Byte(a.floating);
  f.Byte(a.unrounded);
  f.Byte(a.noRounding);
  f.Short(a.rounding);
  f.Byte(a.marks);
}

void DefineRecord(Interpreter& in, Variable& variable, const SentValue& value);  // its layout
SentValue TakeValue(FieldReader& fields);  // Error::ValueKind for one that makes no sense

}  // namespace vlt
