// Source text and token code, turned into each other as the program's settings say.
#pragma once

#include <string>
#include <string_view>

#include "core/compiler.h"
#include "core/lister.h"

namespace vlt {

class Interpreter;
class Program;
struct Line;

// A line for the running program, or for another one that is being read.
CompileResult CompileSource(Interpreter& in, std::string_view source);
CompileResult CompileSource(Interpreter& in, std::string_view source, const Program& program);
// Error::Code for what is no compiled line.
std::string ListText(Interpreter& in, std::string_view code, bool indent = false);
// What is wrong with a source line, from the place on where the compiler gave up.
std::string CompileErrorText(Interpreter& in, std::string_view source,
                             const CompileResult& compiled);
// The same for a line of a program; empty when nothing is. Behind it stands what people are told below it.
struct CompileFault {
  std::string text, advice;
};
CompileFault FaultOf(Interpreter& in, const Line& line);
// What may help with the mistake, or nothing.
std::string CompileAdvice(Interpreter& in, std::string_view source, const CompileResult& compiled);
ListSettings ListingSettings(const Interpreter& in);
// A line as errors and traces show it: nothing of a protected program.
std::string ShownLine(Interpreter& in, const Line& line);

}  // namespace vlt
