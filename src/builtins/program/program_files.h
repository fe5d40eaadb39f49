// The statements that load, save and keep programs.
#pragma once

#include <string>
#include <string_view>

#include "builtins/program/program_cache.h"
#include "core/interpreter.h"
#include "platform/file.h"

namespace vlt {

// Puts a loaded program in the place of the running one. Its variables stay; what was open in the
// old program is forgotten.
void ReplaceProgram(Interpreter& in, LoadedProgramPtr loaded);
// Before an edit: whoever else runs the same program keeps it as it is.
void OwnProgram(Interpreter& in);

void LoadForRun(Cursor& c);  // RUN, before the name

// The first place that has a file of this name; empty when none has.
std::string FindOnSearchPath(Interpreter& in, std::string_view name);
// Whether there is a program that the system itself calls, such as "*start.up". It stands in the library or where
// PREFIX says: one in the current folder may be anybody's, and is none.
bool HasSystemProgram(Interpreter& in, std::string_view name);
// A link file stands for the one that it names. All who may write it must have at least this access to that one.
std::string FollowLinks(Interpreter& in, std::string path, Access least = Access::kRead);
// The content of a file; the path of a link becomes that of the file that it stands for.
std::string ReadLinkedFile(Interpreter& in, std::string& path);
// Adds the lines of a file that is no program file: a text, or an indexed file with a line in each
// record.
void ReadSourceFile(Interpreter& in, const std::string& path, std::string_view content,
                    Program& program);
// Makes a new one in the first place where that is possible, and gives its path.
std::string CreateFile(Interpreter& in, std::string_view name, std::string_view content);

void RegisterProgramFiles(HandlerTables& t);

}  // namespace vlt
