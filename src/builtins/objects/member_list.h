// Lists of an object's members, for handle'* and handle'_TYPE$.
#pragma once

#include <string>

#include "builtins/objects/objects.h"

namespace vlt {

// Returns "Area,Grow(),Name$," in byte order. Private methods are listed only for the object
// itself, private properties never.
std::string ListMemberNames(const Objects& objects, const Object& object);
// The same with the types of the parameters, and one item for each signature:
// "Area,Grow(),Grow(N,S{ALL}),".
std::string ListMemberTypes(const Objects& objects, const Object& object);

// Returns a hint for users who have used a member that doesn't exist: "Order has
// ADD(string,number), TOTAL". It lists all members that the caller may use, or only those with this
// name if there are any.
std::string AdviceOnMembers(const Objects& objects, const Object& object, std::string_view name);

}  // namespace vlt
