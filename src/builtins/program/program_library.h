// Where program files are kept: each in a file of its own, or many of them in one, a library.
//
// "[lib:FILE]NAME" is the program NAME in the library FILE. With the prefix "[lib:FILE]" the names
// of programs are looked up there as well. A library is made with its first program. All numbers
// are big-endian:
//
//   0-7    "[Vltlib]"
//   8      for each program: length of its name (two bytes), the name, length of its file (four
//          bytes), the file
//
// The functions take a path as FileName gives it.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/folder.h"

namespace vlt {

class WaitPoint;

bool IsInLibrary(std::string_view path);
std::string_view FileOfProgram(std::string_view path);  // that of the library for one in there

std::optional<FileInfo> FindProgramFile(std::string_view path);  // of the library, for one in there
std::string ReadProgramBytes(std::string_view path);
std::string ReadFileTag(std::string_view path);  // the first eight bytes
void WriteProgramBytes(std::string_view path, std::string_view content, WaitPoint* wait = nullptr);

// Of one in a library. False when it isn't there.
bool EraseProgram(std::string_view path);
// Likewise; Error::NoFile when the new name is taken. It may name the library again.
bool RenameProgram(std::string_view path, std::string_view newName);

}  // namespace vlt
