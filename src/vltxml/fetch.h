// Downloads documents.
#pragma once

#include <atomic>
#include <string>

namespace vlt::xml {

// Returns the document at an address of http: or https:. Throws ParseError, also if the server
// can't prove its identity.
std::string Fetch(const std::string& address);

// Downloads a document for the next Fetch of that address, which then returns at once. To be called
// on a thread of its own, so that the program continues. Ends within a second after it was
// cancelled.
void FetchAhead(const std::string& address, const std::atomic<bool>& isCancelled);

}  // namespace vlt::xml
