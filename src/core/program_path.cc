/*
 * Gives programs their form of a path: full paths get the mark that the parameter selects, and
 * others keep their text.
 */
#include "core/program_path.h"

#include <algorithm>

#include "core/interpreter.h"
#include "core/parameter_names.h"

namespace vlt {

char PathMark(const Interpreter& in) {
  return in.parameters[param::kSlashInPaths] ? '/' : '\\';
}

std::string_view PathForProgram(Interpreter& in, std::string_view path) {
  if (!path.starts_with('/') || PathMark(in) == '/') return in.scratch.Copy(path);
  char* copy = in.scratch.Allocate(path.size());
  // With "\" as the mark, "/a/b" becomes "\a\b".
  std::replace_copy(path.begin(), path.end(), copy, '/', PathMark(in));
  return {copy, path.size()};
}

}  // namespace vlt
