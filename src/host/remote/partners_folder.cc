#include "host/remote/partners_folder.h"

#include "builtins/program/program_files.h"
#include "platform/file.h"
#include "platform/native_mark.h"

namespace vlt {

static bool IsKeyed(const std::string& path) {
  const std::optional<FileInfo> info = FindFile(path);
  if (!info || info->kind != FileKind::kFile) return false;
  const File file = File::Open(path, Access::kRead, Sharing::kUnseen, Links::kRefused);
  const std::string head = file.Read(0, 8);
  return head == NativeMark("key") || head == NativeMark("ky2");
}

AllowedFile FolderPermissions::Allow(const std::string& path, Use use) {
  if (use == kMake || use == kErase) Fail(Error::Access);
  const bool isInside = path == folder_ || path.starts_with(folder_ + "/");
  if (!isInside) Fail(Error::Access);
  return {path, !IsKeyed(path), true};
}

// If the file is a link to another program, it is followed as in CALL, and the permissions for that
// program are checked, too.
std::string FolderPermissions::Program(vlt::Interpreter& in, std::string_view name) {
  const std::string_view file = name.substr(0, name.find(';'));
  const std::string path = File(in, FollowLinks(in, File(in, file, kRead).path), kRead).path;
  if (path.find(';') != path.npos) Fail(Error::Access);
  return path + std::string(name.substr(file.size()));
}

}  // namespace vlt
