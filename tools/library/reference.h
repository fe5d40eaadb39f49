// Generates the reference of the language from the grammar.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "grammar_text.h"

namespace vlt::library {

// Facts for the reference that come from the program itself.
struct ProgramFacts {
  std::function<bool(const Form&)> isBuilt;
  // Returns the text for a line {{name}}.
  std::function<std::string(const std::string& name)> table;
  std::function<std::string(int error)> errorText;
};

// Returns the pages by their names in the folder docs, without ".md".
std::map<std::string, std::string> Reference(const Grammar& grammar, const ProgramFacts& program);

}  // namespace vlt::library
