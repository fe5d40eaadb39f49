// The shipped lexical table, for tests that compile or list.
#pragma once

#include <cstdlib>
#include <fstream>
#include <iterator>
#include <string>

#include "core/lexicon.h"

namespace vlt {

inline std::string ProjectFile(const std::string& name) {
  const char* root = std::getenv("VLT_ROOT");
  std::ifstream file((root ? std::string(root) : ".") + "/" + name, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

inline const Lexicon& ShippedLexicon() {
  static const Lexicon lexicon(ProjectFile("build/library/_lextbl.en"));
  return lexicon;
}

}  // namespace vlt
