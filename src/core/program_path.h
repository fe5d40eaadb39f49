// Converts paths for programs. Internally, the separator is always "/". Programs get PATH_MARK,
// which is "\" unless the parameter "DD" is on.
#pragma once

#include <string_view>

namespace vlt {

class Interpreter;

char PathMark(const Interpreter& in);
// Returns a string that is valid until the end of the statement. Names that aren't full paths (a
// device, "*memory*") stay unchanged.
std::string_view PathForProgram(Interpreter& in, std::string_view path);

}  // namespace vlt
