// Programs as text files, one line of source in each line of the file.
//
// If the first line begins with a digit, the file has line numbers. Otherwise lines are numbered
// here, by the step of automatic numbering, and a line that begins with ":" belongs to the line
// before it. A line that ends with "\" or ";" continues in the next one.
#pragma once

#include <string>
#include <string_view>

#include "core/interpreter.h"

namespace vlt {

// Adds the lines of a text file to a program. Throws Error::FileType for characters that don't
// occur in text, Error::LineNumber, and Error::NoProgram if no line contains code. A line that
// doesn't compile is kept as it is and raises its error when it runs. With `endsAtEnd`, everything
// after a line END is ignored.
void ReadProgramText(Interpreter& in, std::string_view file, Program& program,
                     bool endsAtEnd = false);

// Warns of the lines in which characters of the file could not be represented.
void ReportLossyLines(Interpreter& in, const Program& program);

// Returns the program as the content of a text file. If it was read without line numbers, it is
// written without them where possible.
std::string WriteProgramText(Interpreter& in, const Program& program);

}  // namespace vlt
