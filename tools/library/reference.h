// The description of the language for its users, made from the grammar.
#pragma once

#include <functional>
#include <string>

#include "grammar_text.h"

namespace vlt::library {

// What the reference takes from the program itself.
struct ProgramFacts {
  std::function<bool(const Form&)> isBuilt;
  std::function<std::string(const std::string& name)> table;  // for a line {{name}}
};

std::string Reference(const Grammar& grammar, const ProgramFacts& program);

}  // namespace vlt::library
