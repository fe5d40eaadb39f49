// Compiles source text and lists token code, with the settings of the interpreter.
#pragma once

#include <string>
#include <string_view>

#include "core/compiler.h"
#include "core/lister.h"

namespace vlt {

class Interpreter;
class Program;
struct Line;

// Compiles a line for the running program, or for another one that is being loaded.
CompileResult CompileSource(Interpreter& in, std::string_view source);
CompileResult CompileSource(Interpreter& in, std::string_view source, const Program& program);
// Raises Error::Code if `code` isn't a compiled line.
std::string ListText(Interpreter& in, std::string_view code, bool indent = false);
// Returns the error message for a source line, with the text where the compiler stopped.
std::string CompileErrorText(Interpreter& in, std::string_view source,
                             const CompileResult& compiled);
// The same for a line of a program, with a hint for the user. Both are empty if the line has
// compiled, or if the program is protected.
struct CompileFault {
  std::string text, advice;
};
CompileFault FaultOf(Interpreter& in, const Line& line);
// Returns a hint on how to correct a syntax error, or an empty string.
std::string CompileAdvice(Interpreter& in, std::string_view source, const CompileResult& compiled);
ListSettings ListingSettings(const Interpreter& in);
// Returns a line as errors and traces show it, or an empty string if the program is protected.
std::string ShownLine(Interpreter& in, const Line& line);

}  // namespace vlt
