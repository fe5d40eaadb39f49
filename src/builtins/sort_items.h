// Sorting what is kept in one string.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

namespace vlt {

// Items of a fixed size. Error::Range below 1, Error::Length when it doesn't divide the length.
std::string SortFixedItems(std::string_view items, int64_t size);
// Items that each end with the delimiter. Error::TextNotFound when the last one has none.
std::string SortDelimitedItems(std::string_view items, char delimiter);

}  // namespace vlt
