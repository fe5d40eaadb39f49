// The description of the language for its users, made from the grammar.
#pragma once

#include <string>

#include "grammar_text.h"

namespace vlt::library {

std::string Reference(const Grammar& grammar);

}  // namespace vlt::library
