// Sorts the items of a list that is stored in one string.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vlt {

// Sorts items of a fixed size. Throws Error::Range if it is below 1, Error::Length if it doesn't
// divide the length.
std::string SortFixedItems(std::string_view items, int64_t size);
// Sorts items that each end with the delimiter. Throws Error::TextNotFound if the last one doesn't.
std::string SortDelimitedItems(std::string_view items, char delimiter);

}  // namespace vlt
