// Compiles the grammar to the table of operations that core/grammar.h describes.
#pragma once

#include <string>

#include "grammar_text.h"

namespace vlt::library {

// Returns the C++ source of the tables.
std::string GrammarTables(const Grammar& grammar);

}  // namespace vlt::library
