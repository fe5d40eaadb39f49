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

}  // namespace vlt
