// What an object tells of its members: handle'* and handle'_TYPE$.
#pragma once

#include <string>

#include "builtins/objects/objects.h"

namespace vlt {

// "Area,Grow(),Name$," in the order of their bytes. Private ones only to the object itself, and of
// those only methods.
std::string ListMemberNames(const Objects& objects, const Object& object);
// The same with the kinds of parameters, once for each form: "Area,Grow(),Grow(N,S{ALL}),".
std::string ListMemberTypes(const Objects& objects, const Object& object);

// "Order has ADD(string,number), TOTAL", for people who have used a member that isn't there: all that the caller may use,
// or only the forms of that name if there are any.
std::string AdviceOnMembers(const Objects& objects, const Object& object, std::string_view name);

}  // namespace vlt
