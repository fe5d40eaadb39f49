// Converts D-Bus types to the names that 'VltDescribe uses.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ui/component.h"

namespace vlt::ocx {

// Removes the first of several types and returns it: a{sv} of "a{sv}i". Returns an empty string if
// there is none.
std::string_view TakeType(std::string_view& types);

std::string TypeName(std::string_view type);  // VT_I4; for an array, the type of its elements
std::string TypeNameOf(const Variant& value);
// Collects the dictionaries with string keys in a type, also nested ones.
void FindRecordTypes(std::string_view types, std::vector<std::string>& found);

// Splits the list of a class's members: NAME$,TOTAL(N,S),COUNT%. Commas in parentheses don't
// separate.
std::vector<std::string> SplitList(std::string_view text);

}  // namespace vlt::ocx
