// Paths on their way to a program. Inside the system "/" stands between the parts of a path; programs
// take it apart at PATH_MARK, which is "\" unless the parameter "DD" is on.
#pragma once

#include <string_view>

namespace vlt {

class Interpreter;

char PathMark(const Interpreter& in);
// Lives until the end of the statement. What is no full path (a device, "*memory*") stays as it is.
std::string_view PathForProgram(Interpreter& in, std::string_view path);

}  // namespace vlt
