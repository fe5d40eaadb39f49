// Source text and token code, turned into each other as the program's settings say.
#pragma once

#include <string>
#include <string_view>

#include "core/compiler.h"

namespace vlt {

class Interpreter;

CompileResult CompileSource(Interpreter& in, std::string_view source);
// Error::Code for what is no compiled line.
std::string ListText(Interpreter& in, std::string_view code, bool indent = false);

}  // namespace vlt
