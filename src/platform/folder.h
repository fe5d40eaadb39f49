// Finds, lists, creates, renames and erases files and folders.
// Names are those of programs (path.h). Functions throw OsError (os_error.h) if the system refuses something.
#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vlt {

enum class FileKind { kFile, kFolder, kCharacterDevice, kPipe, kOther };

// Identifies a file, whatever its names are.
struct FileId {
  uint64_t device = 0;
  uint64_t inode = 0;
  auto operator<=>(const FileId&) const = default;
};

struct FileInfo {
  FileId id;
  FileKind kind = FileKind::kFile;
  uint64_t size = 0;
  int64_t modified = 0;  // seconds since 1970, UTC
  int64_t accessed = 0;
  int64_t created = 0;   // 0 if the file system doesn't store it
  uint64_t version = 0;  // nanoseconds since 1970 at the last change of the file or its rights
  uint32_t links = 0;
  uint32_t user = 0;
  uint32_t group = 0;
};

// Returns nothing if there is no file or folder of that name.
std::optional<FileInfo> FindFile(std::string_view name);

struct FolderEntry {
  std::string name;
  bool isFolder = false;
};
// Returns "." and "..", then the others in order, ignoring case.
std::vector<FolderEntry> ListFolder(std::string_view name);

void MakeFolder(std::string_view name);    // throws kOsExists
void RemoveFolder(std::string_view name);  // throws kOsNotEmpty if it isn't empty

// Returns true if the file belongs to this user, root or the owner of its folder, and nobody else
// can write or replace it. If this user is root, it must belong to root.
bool IsFromTrusted(std::string_view name);

// A keyed file may continue in further files beside it. Returns the end of their names: ".001" for part 1.
std::string PartSuffix(uint32_t part);

// Both throw kOsBusy if the file is open anywhere. RenameFile never replaces a file (kOsExists).
// The further files of a keyed file are erased or renamed, too.
void EraseFile(std::string_view name);
void RenameFile(std::string_view from, std::string_view to);

std::string CurrentFolder();
std::string PathFromHere(std::string_view path);  // relative if it is in the current folder
void ChangeFolder(std::string_view name);
int FolderChanges();  // by this process, so far

// Returns the current folder of a drive, without drive and root: "home/mary". Throws
// Error::FileType if there is no such drive.
std::string DriveFolder(int drive);

}  // namespace vlt
