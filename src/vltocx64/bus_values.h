// Values in messages. What a service sends may be anything that the bus lets through.
#pragma once

#include <string_view>

#include "vltocx64/bus.h"

namespace vlt::ocx {

// The next value of a message. Paths in it mean objects of who has sent it.
Variant ReadValue(Bus& bus, sd_bus_message& message);
// All that are left: nothing, the one, or a list.
Variant ReadValues(Bus& bus, sd_bus_message& message);

// Adds a value as the type that the receiver wants. A Failure names the parameter that does not fit.
void AppendValue(Bus& bus, sd_bus_message& message, std::string_view type, const Variant& value,
                 int parameter = 0);
// ... and as the type that the value has itself.
std::string OwnType(const Variant& value);

bool IsValidType(std::string_view types);  // one or more, complete

}  // namespace vlt::ocx
