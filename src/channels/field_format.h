// How one field of a record is cut off and how it is written: by the format behind the item, up to
// a separator, or, without one, as a field that carries its own length.
#pragma once

#include <string>
#include <string_view>

#include "channels/request.h"
#include "core/interpreter.h"

namespace vlt {

// Takes the next field off the front of a record, of which `whole` is all; the cursor stands behind the item. A field
// behind the record's end is empty.
Value TakeField(Interpreter& in, Cursor& c, const Request& request, std::string_view whole,
                std::string_view& record);

// Adds the value of an item, behind which the cursor stands, to a record, with what ends its field.
void AppendField(Interpreter& in, Cursor& c, const uint8_t* item, const Request& request,
                 const Value& value, std::string& record);

// What ends a field, as a statement names it: the first byte of a text. -1 for * or an empty text:
// fields carry their own length.
int ReadSeparator(Cursor& c);

// A text as the number for a numeric variable: an empty one is 0. Error::ValueKind for none.
vlt::Number NumberFromField(Interpreter& in, std::string_view text, const Variable* into = nullptr);

// A number as text: by the mask that may follow at the cursor, else in its plain form.
std::string_view TextOfNumber(Interpreter& in, Cursor& c, vlt::Number number);

}  // namespace vlt
