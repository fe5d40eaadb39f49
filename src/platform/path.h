// Names of files and folders, from the program's form to the system's and back.
//
// Programs write "\" or "/", may put the drive "C:" in front, and don't care about capitals: when
// the exact name is missing, the only one that differs in nothing but case is taken. Their names
// are Windows-1252 bytes; on disk they are UTF-8. Every function of folder.h and file.h takes
// program names and translates them itself.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

// Absolute, with "/" throughout and without "." and "..". The ports COMn and LPTn stay as they are;
// "_winprt_", "_windev_" and "_bitmap_" get their "*" back at both ends.
std::string FullPath(std::string_view name);

// The same with all symbolic links followed; of a file that is yet to be made those on the way to it. Empty when
// there is no way, or a link at its end leads nowhere.
std::string RealPath(std::string_view name);

// COM1 to COM99 and LPT1 to LPT9, with a colon or without.
bool IsPortName(std::string_view name);

// What stands behind the last separator of either kind, and what stands before it, with the
// separator.
std::string_view FileNamePart(std::string_view path);
std::string_view FolderPart(std::string_view path);

// Drives count from 0 for "A". There is one.
inline constexpr int kDrive = 2;
// Names on another one are refused by everything else here with kOsNotFound.
bool IsOnOurDrive(std::string_view name);

// The border itself. A part of a name that holds a letter without a byte keeps its UTF-8, so that every name leads
// back to its file. Texts that hold names go this way too: arguments, the environment, commands, messages.
std::string NameFromNative(std::string_view native);
std::string NameToNative(std::string_view name);
// A file's own name in its folder may hold what means something else to programs, such as "\", "*" or a line feed, or one
// of the `others`: another letter stands for that, so that the name leads back to this file and to no other.
std::string NameOfEntry(std::string_view native, std::string_view others = {});
// The same for a whole path.
std::string PathOfEntry(std::string_view native);
// The file's own name: where nothing is called so, its only namesake's.
std::string NativePath(std::string_view name);

}  // namespace vlt
