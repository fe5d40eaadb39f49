// Whole files, read and written.
#pragma once

#include <string>

namespace vlt::library {

std::string ReadFile(const std::string& path);
// Leaves a file alone that is as it should be, so that nothing is built anew for it.
void WriteFile(const std::string& path, const std::string& contents);

}  // namespace vlt::library
