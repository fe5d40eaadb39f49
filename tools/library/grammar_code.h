// Turns the grammar into the table of operations that core/grammar.h tells.
#pragma once

#include <string>

#include "grammar_text.h"

namespace vlt::library {

// The C++ source of the tables.
std::string GrammarTables(const Grammar& grammar);

}  // namespace vlt::library
