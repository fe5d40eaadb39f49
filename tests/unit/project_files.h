// Files of the project and of its build.
#pragma once

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>

namespace vlt {

inline std::string ProjectPath(const std::string& name) {
  const char* root = std::getenv("VLT_ROOT");
  return (root ? root : ".") + ("/" + name);
}
// There are several builds. A test uses the files of its own build.
inline std::string BuiltPath(const std::string& name) {
  const char* build = std::getenv("VLT_BUILD");
  return (build ? build : "build") + ("/" + name);
}

inline std::string FileBytes(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}
inline std::string ProjectFile(const std::string& name) {
  return FileBytes(ProjectPath(name));
}

}  // namespace vlt
