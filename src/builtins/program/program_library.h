// Storage of program files: each in a file of its own, or many of them in one file, a library.
//
// "[lib:FILE]NAME" is the program NAME in the library FILE. With the prefix "[lib:FILE]", names of
// programs are also looked up in that library. A library is created with its first program. All
// numbers are big-endian:
//
//   0-7    "[Vltlib]"
//   8      for each program: length of its name (two bytes), the name, length of its file (four
//          bytes), the file
//
// The functions take a path as returned by FileName.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/folder.h"

namespace vlt {

class WaitPoint;

bool IsInLibrary(std::string_view path);
// Returns the path of the library that contains the program, or `path` for a file of its own.
std::string_view FileOfProgram(std::string_view path);

// For a program in a library, returns the facts of the library's file.
std::optional<FileInfo> FindProgramFile(std::string_view path);
std::string ReadProgramBytes(std::string_view path);
std::string ReadFileTag(std::string_view path);  // the first eight bytes
void WriteProgramBytes(std::string_view path, std::string_view content, WaitPoint* wait = nullptr);

// For a program in a library. Returns false if it doesn't exist.
bool EraseProgram(std::string_view path);
// For a program in a library. Returns false if it doesn't exist; throws kOsExists if the new name
// is taken. The new name may include the library, which must be the same.
bool RenameProgram(std::string_view path, std::string_view newName);

}  // namespace vlt
