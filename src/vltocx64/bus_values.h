// Reads and writes values in messages. A service may send anything that the bus lets through.
#pragma once

#include <string_view>

#include "vltocx64/bus.h"

namespace vlt::ocx {

// Reads the next value of a message. Paths in it mean objects of the sender.
Variant ReadValue(Bus& bus, sd_bus_message& message);
// Reads all values that are left: returns nothing, the only one, or a list.
Variant ReadValues(Bus& bus, sd_bus_message& message);

// Adds a value as the type that the receiver wants. Throws a Failure that names the parameter if
// the value doesn't fit.
void AppendValue(Bus& bus, sd_bus_message& message, std::string_view type, const Variant& value,
                 int parameter = 0);
// Returns the type that the value has itself.
std::string OwnType(const Variant& value);

bool IsValidType(std::string_view types);  // one or more, complete

}  // namespace vlt::ocx
