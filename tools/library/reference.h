// The description of the language for its users, made from the grammar.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "grammar_text.h"

namespace vlt::library {

// What the reference takes from the program itself.
struct ProgramFacts {
  std::function<bool(const Form&)> isBuilt;
  std::function<std::string(const std::string& name)> table;  // for a line {{name}}
  std::function<std::string(int error)> errorText;
};

// The pages by their names in the folder docs, without ".md".
std::map<std::string, std::string> Reference(const Grammar& grammar, const ProgramFacts& program);

}  // namespace vlt::library
