/*
 * Reads and writes whole files in binary mode, so that line ends stay as they are, and reports
 * failures through Complain.
 */
#include "files.h"

#include <fstream>
#include <iterator>

#include "words.h"

namespace vlt::library {

std::string ReadFile(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  if (!file) Complain("cannot read " + path);
  return {std::istreambuf_iterator<char>(file), {}};
}

void WriteFile(const std::string& path, const std::string& contents) {
  std::ifstream present(path, std::ios::binary);
  // Equal contents aren't written again, so the file keeps its time.
  if (present && std::string(std::istreambuf_iterator<char>(present), {}) == contents) return;
  std::ofstream file(path, std::ios::binary);
  file << contents;
  if (!file.flush()) Complain("cannot write " + path);
}

}  // namespace vlt::library
