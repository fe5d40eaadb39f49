// Types of values as 'VltDescribe calls them, from the way in which D-Bus writes them.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "ui/component.h"

namespace vlt::ocx {

// Cuts the first type off the front of several: "a{sv}i" gives a{sv}. Empty at the end, and for no type.
std::string_view TakeType(std::string_view& types);

std::string TypeName(std::string_view type);  // VT_I4; of an array that of its elements
std::string TypeNameOf(const Variant& value);
// The dictionaries with text keys in a type, also inside others.
void FindRecordTypes(std::string_view types, std::vector<std::string>& found);

// The members of a class: NAME$,TOTAL(N,S),COUNT%. Commas between parentheses part nothing.
std::vector<std::string> SplitList(std::string_view text);

}  // namespace vlt::ocx
