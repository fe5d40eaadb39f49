// Reads and writes the memory of this process at addresses that a program names. For a wrong
// address, the functions return false; they never crash.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

namespace vlt {

bool ReadOwnMemory(uint64_t address, size_t length, std::string& bytes);
bool ReadOwnText(uint64_t address, std::string& text);  // up to the next zero byte
bool WriteOwnMemory(uint64_t address, std::string_view bytes);

}  // namespace vlt
