// Record templates: a string variable that consists of fields, DIM R$:"CODE:C(6),PRICE:N(8)".
//
// The fields are variables that belong to the string (Record): R.CODE$ and R.PRICE. An assignment to the string splits
// it into the fields; reading the string joins them.
#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "channels/field_list.h"
#include "core/interpreter.h"

namespace vlt {

// Shared by strings with the same layout
struct RecordLayout {
  StoredFieldList list;  // the names of the fields begin with a point
  std::string text;      // from which it was made; empty if it came from an IOLIST
  std::vector<StoredFieldList::Name> fields;  // in the order of the list, with their points
};
struct RecordTemplate {
  std::shared_ptr<RecordLayout> layout;
  std::vector<Variable*> fields;  // of the string that has it
};

// An item of a field list: its code without the comma, and the variable that it begins with
struct ListItem {
  std::string code;
  Kind kind = Kind::Either;
  std::string name;     // empty: it begins with something else
  size_t nameSize = 0;  // of the name in the code, with its token
};
std::vector<ListItem> ItemsOf(std::string_view items);
// Returns the same list with other names for those variables.
std::string ItemsWithNames(std::string_view items,
                           const std::function<std::string(std::string_view)>& rename);

// Returns the items of a list with a prefix for each variable that begins one: A$ becomes R.A$.
std::string QualifiedItems(std::string_view items, std::string_view prefix);

std::string JoinRecord(Interpreter& in, Variable& variable);
void SplitRecord(Interpreter& in, Variable& variable, std::string_view record);
// DIM variable:template.
// Requires: the cursor is after the colon.
void DefineTemplate(Interpreter& in, Cursor& c, Variable& variable, bool isLocal);
void DefineTemplate(Interpreter& in, Variable& variable, std::string text, bool isLocal);
std::string TemplateText(const Variable& variable);  // to give another string the same fields
void TakeLayout(Interpreter& in, Variable& variable, std::shared_ptr<RecordLayout> layout,
                bool isLocal = false);
// Takes the layout of another string, with the bounds and lengths of its fields.
// Requires: those fields still exist.
void TakeLayout(Interpreter& in, Variable& variable, const RecordTemplate& from);
Variable* FieldInHand(Interpreter& in, Kind kind, std::string_view name);
// Returns the items of a string's layout, with names that a program can use.
std::string ItemsOfRecord(const Variable& variable, std::string_view prefix);

}  // namespace vlt
