// Format of a field in a record, for reading and writing. It is given after the item. Without a format, the field
// extends up to the separator. Without a separator, it carries its own length.
#pragma once

#include <string>
#include <string_view>

#include "channels/request.h"
#include "core/interpreter.h"

namespace vlt {

// Removes the next field from the front of `record`, and returns it. A field after the record's end is empty. `whole`
// is the whole record, with the zero bytes that fill it up. The last of them may belong to a binary number, such as
// -256.
// Requires: the cursor is after the item.
Value TakeField(Interpreter& in, Cursor& c, const Request& request, std::string_view whole,
                std::string_view& record);

// Appends the value of an item to a record, with what ends its field.
// Requires: the cursor is after the item.
void AppendField(Interpreter& in, Cursor& c, const uint8_t* item, const Request& request,
                 const Value& value, std::string& record);

// Reads what ends a field, as a statement names it: the first byte of a string. Returns -1 for * or an empty string:
// fields carry their own length.
int ReadSeparator(Cursor& c);

// Converts a string to a number for a numeric variable. An empty one is 0. Raises Error::ValueKind if it is no number.
vlt::Number NumberFromField(Interpreter& in, std::string_view text, const Variable* into = nullptr);

// Converts a number to a string: by the mask that may follow at the cursor, else in its plain form.
std::string_view TextOfNumber(Interpreter& in, Cursor& c, vlt::Number number);

}  // namespace vlt
