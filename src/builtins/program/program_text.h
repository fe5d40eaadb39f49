// Programs as text files, one line of source in each line of the file.
//
// A file whose first line begins with a digit has its line numbers. In any other the lines are
// numbered here, by the step of automatic numbering, and one that begins with ":" belongs to the
// line before it. A line that ends with "\" or ";" goes on in the next.
#pragma once

#include <string>
#include <string_view>

#include "core/interpreter.h"

namespace vlt {

// Adds the lines of a file's text to a program. Error::FileType for bytes that no text has,
// Error::LineNumber, Error::NoProgram when there is none. A line that does not compile is kept as
// it is, and raises its error when it runs. With `endsAtEnd` nothing behind a line END counts.
void ReadProgramText(Interpreter& in, std::string_view file, Program& program,
                     bool endsAtEnd = false);

// Tells which lines of its file a program does not hold as they are.
void ReportLossyLines(Interpreter& in, const Program& program);

// The file's text for a program; one that came without line numbers goes without them.
std::string WriteProgramText(Interpreter& in, const Program& program);

}  // namespace vlt
