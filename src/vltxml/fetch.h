// Documents from the network.
#pragma once

#include <string>

namespace vlt::xml {

// What stands at an address of http: or https:. The other side must be who it says it is. ParseError.
std::string Fetch(const std::string& address);

}  // namespace vlt::xml
