// Reads and writes whole files.
#pragma once

#include <string>

namespace vlt::library {

std::string ReadFile(const std::string& path);
// Doesn't touch a file that already has these contents, so that nothing that depends on it is
// rebuilt.
void WriteFile(const std::string& path, const std::string& contents);

}  // namespace vlt::library
