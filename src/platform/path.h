// Converts names of files and folders between the form of programs and that of the system.
//
// Programs write "\" or "/", may begin with the drive "C:", and don't care about case: if the exact
// name doesn't exist, the only one that differs just in case is used. Their names are Windows-1252
// bytes; on disk they are UTF-8. Every function of folder.h and file.h takes names of programs and
// converts them itself.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

// Returns an absolute path with "/" as the only separator and without "." and "..". The ports COMn
// and LPTn stay as they are. "_winprt_", "_windev_" and "_bitmap_" get their "*" back at both ends.
std::string FullPath(std::string_view name);

// Does the same and follows all symbolic links. If the file doesn't exist yet, follows those on the
// way to it. Returns an empty string if there is no way, or if the name is a link that leads nowhere.
std::string RealPath(std::string_view name);

// Returns true for COM1 to COM99 and LPT1 to LPT9, with or without a colon.
bool IsPortName(std::string_view name);

// Return what is after the last separator of either kind, and what is before it, including the
// separator.
std::string_view FileNamePart(std::string_view path);
std::string_view FolderPart(std::string_view path);

// Drives are counted from 0 for "A". There is only this one.
inline constexpr int kDrive = 2;
// All other functions here throw kOsNotFound for names on another drive.
bool IsOnOurDrive(std::string_view name);

// Convert between the two encodings. A part of a name with a character that has no byte stays
// UTF-8, so that every name leads back to its file. Strings that contain names are converted here,
// too: arguments, the environment, commands, messages.
std::string NameFromNative(std::string_view native);
std::string NameToNative(std::string_view name);
// Converts the name of an entry in a folder. It may contain characters that mean something else to
// programs, such as "\", "*" or a line feed, or one of the `others`. These are replaced by other
// characters, so that the name leads back to this file and to no other.
std::string NameOfEntry(std::string_view native, std::string_view others = {});
// Does the same for a whole path.
std::string PathOfEntry(std::string_view native);
// Converts a name to the system's form. If it doesn't exist, uses the only name that differs just in case.
std::string NativePath(std::string_view name);

}  // namespace vlt
