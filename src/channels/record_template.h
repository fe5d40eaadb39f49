// Record templates: a string variable that is made of fields, DIM R$:"CODE:C(6),PRICE:N(8)".
//
// The fields are variables of their own, R.CODE$ and R.PRICE. Assigning the string takes it apart into
// them, reading it puts them together.
#pragma once

#include <string>
#include <string_view>

#include "channels/field_list.h"
#include "core/interpreter.h"

namespace vlt {

struct RecordTemplate {
  StoredFieldList fields;  // with the names of the field variables in full
  std::string text;        // that it was made from; empty when it came from an IOLIST
};

// The items of a list with a name in front of each variable that an item begins with: A$ becomes R.A$.
std::string QualifiedItems(std::string_view items, std::string_view prefix);

std::string JoinRecord(Interpreter& in, Variable& variable);
void SplitRecord(Interpreter& in, Variable& variable, std::string_view record);
// DIM variable:template, the cursor behind the colon.
void DefineTemplate(Interpreter& in, Cursor& c, Variable& variable);

}  // namespace vlt
