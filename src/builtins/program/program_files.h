// Statements that load, save and merge programs.
#pragma once

#include <string>
#include <string_view>

#include "builtins/program/program_cache.h"
#include "core/interpreter.h"
#include "platform/file.h"

namespace vlt {

// Replaces the running program. The level keeps its variables, but loops and GOSUBs of the old
// program end.
void ReplaceProgram(Interpreter& in, LoadedProgramPtr loaded);
// Call this before an edit. If other code runs the same program, it keeps the unchanged one.
void OwnProgram(Interpreter& in);

void LoadForRun(Cursor& c);  // RUN, with the cursor on the name

// Returns the path in the first folder that has a file of this name, or an empty string.
std::string FindOnSearchPath(Interpreter& in, std::string_view name);
// Returns true if there is a program that the system itself may call, such as "*start.up". It must
// be in the library or in a folder of PREFIX: anybody may have put a program into the current
// folder.
bool HasSystemProgram(Interpreter& in, std::string_view name);
// Follows a link file to the file that it names. Everybody who may write the link file must have at
// least this access to that file.
std::string FollowLinks(Interpreter& in, std::string path, Access least = Access::kRead);
// Returns the content of a file. If it is a link file, `path` becomes that of the file that it
// names.
std::string ReadLinkedFile(Interpreter& in, std::string& path);
// Adds the lines of a file that isn't a program file: a text file, or an indexed file with one line
// in each record.
void ReadSourceFile(Interpreter& in, const std::string& path, std::string_view content,
                    Program& program);
// Creates a file in the first folder where that is possible, and returns its path.
std::string CreateFile(Interpreter& in, std::string_view name, std::string_view content);

void RegisterProgramFiles(HandlerTables& t);

}  // namespace vlt
