// Documents from the network.
#pragma once

#include <atomic>
#include <string>

namespace vlt::xml {

// What stands at an address of http: or https:. The other side must be who it says it is. ParseError.
std::string Fetch(const std::string& address);

// Gets it for the next Fetch of that address, which then waits for nothing. For a thread of its own, so that the
// program lives on meanwhile; it ends within a second once that is wished.
void FetchAhead(const std::string& address, const std::atomic<bool>& isCancelled);

}  // namespace vlt::xml
