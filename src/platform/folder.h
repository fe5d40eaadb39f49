// Files and folders as they lie on disk: found, listed, made, renamed, erased.
// Names are the program's (path.h); a refusal is an OsError (os_error.h).
#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace vlt {

enum class FileKind { kFile, kFolder, kCharacterDevice, kPipe, kOther };

// What tells two files apart, whatever their names are.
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
  int64_t created = 0;   // 0 where the file system doesn't keep it
  uint64_t version = 0;  // nanoseconds since 1970 at the last change of the file or its rights
  uint32_t links = 0;
  uint32_t user = 0;
  uint32_t group = 0;
};

// Nothing when there is no file or folder of that name.
std::optional<FileInfo> FindFile(std::string_view name);

struct FolderEntry {
  std::string name;
  bool isFolder = false;
};
// ".", ".." first, then the others in order without regard to case.
std::vector<FolderEntry> ListFolder(std::string_view name);

void MakeFolder(std::string_view name);    // kOsExists
void RemoveFolder(std::string_view name);  // kOsNotEmpty while something is in it

// A file belongs to this user, the system or the folder's owner, and nobody else may write it.
bool IsFromTrusted(std::string_view name);

// A keyed file may go on in others beside it, whose names end so: ".001" for part 1.
std::string PartSuffix(uint32_t part);

// Neither works on a file that is open anywhere (kOsBusy). Rename never replaces (kOsExists). The
// further files in which a keyed one goes on share its fate.
void EraseFile(std::string_view name);
void RenameFile(std::string_view from, std::string_view to);

std::string CurrentFolder();
std::string PathFromHere(std::string_view path);  // as short as people would write it
void ChangeFolder(std::string_view name);
int FolderChanges();  // so far, by this process

// The current folder of a drive, without drive and root: "home/mary". Error::FileType when there is
// no such drive.
std::string DriveFolder(int drive);

}  // namespace vlt
