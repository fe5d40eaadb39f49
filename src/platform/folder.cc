/*
 * Carries out requests on program names by translating them to native paths and calling the
 * system, with failures passed on from errno by FailOs. Making, removing, erasing and renaming go
 * through ResolveParent, whose result must stay alive while its path is used, because the path
 * depends on the folder it holds. Erasing and renaming also open a file exclusively before they
 * touch its name, and collect the further parts of a keyed file while its first file can still be
 * read under the old name. The current folder is state of the whole process, and successful
 * changes of it are counted here.
 */
#include "platform/folder.h"

#include <dirent.h>
#include <fcntl.h>
#include <linux/fs.h>
#include <linux/magic.h>
#include <stdio.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <memory>

#include "base/text.h"
#include "platform/file.h"
#include "platform/followed_links.h"
#include "platform/native_mark.h"
#include "platform/native_path.h"
#include "platform/os_error.h"
#include "platform/path.h"

namespace vlt {
namespace {

FileKind KindOf(uint32_t mode) {
  if (S_ISREG(mode)) return FileKind::kFile;
  if (S_ISDIR(mode)) return FileKind::kFolder;
  if (S_ISCHR(mode)) return FileKind::kCharacterDevice;
  return S_ISFIFO(mode) ? FileKind::kPipe : FileKind::kOther;
}

// stat() follows links, so a link to a folder counts as a folder, and a link that leads nowhere
// doesn't.
bool IsFolder(const std::string& path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

std::optional<FileId> IdOf(const std::string& path) {
  struct stat status;
  if (stat(path.c_str(), &status) != 0) return std::nullopt;
  return FileId{status.st_dev, status.st_ino};
}

// The name of a device belongs to the system, whatever rights a user has. A link to a device counts as a file.
void RefuseDevice(const std::string& path) {
  // lstat() looks at the name itself, so a link to a device passes. A name that doesn't exist
  // passes too, and the caller's next step reports it.
  struct stat status;
  if (lstat(path.c_str(), &status) == 0 && (S_ISCHR(status.st_mode) || S_ISBLK(status.st_mode)))
    FailOs(EACCES);
}

bool BeginsWith(const std::string& path, const std::string& mark) {
  struct stat status;
  // Checked before opening, because opening a pipe could block until somebody writes to it.
  if (stat(path.c_str(), &status) != 0 || !S_ISREG(status.st_mode)) return false;
  // If the file is shorter than the mark, the rest of this text stays zero.
  std::string begin(mark.size(), '\0');
  std::ifstream(path).read(begin.data(), static_cast<std::streamsize>(begin.size()));
  return begin == mark;
}

// Returns the suffixes of the further files in which a keyed file continues.
std::vector<std::string> SuffixesOfParts(const std::string& path) {
  std::vector<std::string> suffixes;
  if (!BeginsWith(path, NativeMark("key"))) return suffixes;
  // Parts are counted from 1 without gaps: if .001 and .003 exist but .002 doesn't, only .001 is
  // returned.
  for (uint32_t part = 1;; ++part) {
    const std::string suffix = PartSuffix(part), name = path + suffix;
    if (!BeginsWith(name, NativeMark("seg")) && !BeginsWith(name, NativeMark("lnk")))
      return suffixes;
    suffixes.push_back(suffix);
  }
}

File OpenAlone(const std::string& path) {
  return File::Open(PathOfEntry(path), Access::kReadWrite, Sharing::kExclusive);
}

}  // namespace

std::string PartSuffix(uint32_t part) {
  // Pads to three digits: 12 has two, so one zero is put before it, which gives ".012".
  const std::string digits = std::to_string(part);
  return '.' + std::string(3 - digits.size(), '0') + digits;
}

FileInfo InfoFrom(const struct statx& status) {
  FileInfo info;
  info.kind = KindOf(status.stx_mode);
  info.size = status.stx_size;
  info.modified = status.stx_mtime.tv_sec;
  info.accessed = status.stx_atime.tv_sec;
  // The mask tells which fields the file system has really filled in.
  info.created = status.stx_mask & STATX_BTIME ? status.stx_btime.tv_sec : 0;
  // The factor is 64 bits wide and unsigned, so the product is, too: 2 seconds and 5 nanoseconds
  // give 2000000005.
  info.version = status.stx_ctime.tv_sec * uint64_t{1'000'000'000} + status.stx_ctime.tv_nsec;
  info.id.device = makedev(status.stx_dev_major, status.stx_dev_minor);
  info.id.inode = status.stx_ino;
  info.links = status.stx_nlink;
  info.user = status.stx_uid;
  info.group = status.stx_gid;
  return info;
}

std::optional<FileInfo> FindFile(std::string_view name) {
  if (name.empty() || !IsOnOurDrive(name)) return std::nullopt;
  std::string path = PlainNativePath(name);
  struct statx status;
  // Without flags, statx() follows a link at the end of the path. A link whose target is gone
  // therefore counts as no file.
  if (CallOnPath(path,
                 [&](const char* p) { return statx(AT_FDCWD, p, 0, kStatusWanted, &status); })) {
    if (errno == ENOENT || errno == ENOTDIR) return std::nullopt;
    FailOs();
  }
  return InfoFrom(status);
}

std::vector<FolderEntry> ListFolder(std::string_view name) {
  std::string path = NativePath(name);
  Descriptor opened(OpenPath(path.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  if (!opened) FailOs();
  std::unique_ptr<DIR, int (*)(DIR*)> folder(fdopendir(opened.Number()), closedir);
  if (!folder) FailOs();
  // From here on closedir() closes the descriptor. Releasing it earlier would leak it if
  // fdopendir() failed; keeping it would close it twice.
  opened.Release();
  std::vector<FolderEntry> entries = {{".", true}, {"..", true}};
  while (const dirent* entry = readdir(folder.get())) {
    std::string_view native = entry->d_name;
    if (native == "." || native == "..") continue;
    bool isFolder = entry->d_type == DT_DIR;
    // The type of a link says nothing about its target, and some file systems report no type at
    // all. Only these entries cost a further call.
    if (entry->d_type == DT_LNK || entry->d_type == DT_UNKNOWN)
      isFolder = IsFolder(path + '/' + entry->d_name);
    entries.push_back({NameOfEntry(native), isFolder});
  }
  // Sorting starts after "." and "..", which stay in front. Names that differ only in case are
  // ordered by their bytes, so the result doesn't depend on the order on disk.
  std::sort(entries.begin() + 2, entries.end(), [](const FolderEntry& a, const FolderEntry& b) {
    int order = CompareIgnoringCase(a.name, b.name);
    return order ? order < 0 : a.name < b.name;
  });
  return entries;
}

void MakeFolder(std::string_view name) {
  const ResolvedPath held = ResolveParent(NativePath(name));
  if (mkdir(held.path.c_str(), 0777) != 0) FailOs();
}

void RemoveFolder(std::string_view name) {
  const ResolvedPath held = ResolveParent(NativePath(name));
  if (rmdir(held.path.c_str()) != 0) FailOs();
}

void EraseFile(std::string_view name) {
  const ResolvedPath held = ResolveParent(NativePath(name));
  const std::string& path = held.path;
  RefuseDevice(path);
  const File alone = OpenAlone(path);
  // RequireWritableByLinks comes first because it can name the link that is to blame. If it finds
  // none, the plain refusal follows.
  if (alone.ReadOnly()) {
    RequireWritableByLinks(PathOfEntry(path));
    FailOs(EACCES);
  }
  // Must come before unlink(): the mark that tells whether there are parts is read from the file
  // under this name.
  const std::vector<std::string> parts = SuffixesOfParts(path);
  // The first file goes first, so if this fails, all parts are still there. Failures to erase a
  // part afterwards are ignored.
  if (unlink(path.c_str()) != 0) FailOs();
  for (const std::string& part : parts) unlink((path + part).c_str());
}

void MoveWithoutReplacing(const std::string& from, const std::string& to) {
  if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) == 0) return;
  // These two errors mean that the rename isn't supported. Others, such as an existing target, are
  // final.
  if (errno != EINVAL && errno != ENOSYS) FailOs();
  // Some file systems lack such a rename. A hard link never replaces a file either, but folders can't have any.
  if (IsFolder(from)) {
    // rename() would replace an empty folder without an error, so an existing target is refused
    // here.
    if (IdOf(to)) throw OsError(kOsExists);
    if (rename(from.c_str(), to.c_str()) != 0) FailOs();
  } else if (link(from.c_str(), to.c_str()) != 0 || unlink(from.c_str()) != 0) {
    FailOs();
  }
}

bool CanReplaceOpenFile(const std::string& path) {
  struct statfs status;
  if (statfs(path.c_str(), &status) != 0) return true;
  // The cast drops a sign extension: these numbers have their highest bit set and could be
  // negative in f_type.
  const auto type = static_cast<uint32_t>(status.f_type);
  return type != CIFS_SUPER_MAGIC && type != SMB2_SUPER_MAGIC;
}

void RenameFile(std::string_view from, std::string_view to) {
  const std::string source = NativePath(from);
  std::string target = PlainNativePath(to);
  const ResolvedPath old = ResolveParent(source);
  const std::string& oldPath = old.path;
  RefuseDevice(oldPath);
  File alone;
  // A folder can't be opened this way, so alone stays empty for it, which also skips the parts
  // below.
  if (!IsFolder(oldPath)) alone = OpenAlone(oldPath);

  // A file whose name differs from the new one only in case is in the way, unless it is the renamed file itself.
  std::string namesake = target;
  if (FindNamesake(namesake)) {
    std::optional<FileId> other = IdOf(namesake);
    if (other && other != IdOf(oldPath)) throw OsError(kOsExists);
    // Takes the folder from the name found, but the last part as requested, so that a rename can
    // change only the case of a name.
    target = namesake.substr(0, namesake.rfind('/') + 1) + target.substr(target.rfind('/') + 1);
  }
  const ResolvedPath renamed = ResolveParent(target);
  const std::string& newPath = renamed.path;
  // The parts have both names until the file has its new one.
  std::vector<std::string> oldNames, newNames;
  try {
    for (const std::string& part : SuffixesOfParts(oldPath)) {
      // Folders have no parts, and linking a part to its own name would fail.
      if (!alone || source == target) break;
      if (link((oldPath + part).c_str(), (newPath + part).c_str()) != 0) FailOs();
      oldNames.push_back(oldPath + part);
      newNames.push_back(newPath + part);
    }
    MoveWithoutReplacing(oldPath, newPath);
  } catch (...) {
    // Removes only the new names made here. The old names are still complete at this point.
    for (const std::string& name : newNames) unlink(name.c_str());
    throw;
  }
  for (const std::string& name : oldNames) unlink(name.c_str());
}

std::string CurrentFolder() {
  std::unique_ptr<char, void (*)(void*)> folder(getcwd(nullptr, 0), std::free);
  if (!folder) FailOs();
  return PathOfEntry(folder.get());
}

std::string PathFromHere(std::string_view path) {
  const std::string here = CurrentFolder() + '/';
  // The slash at the end of here keeps "/home/ab/x" from counting as a file in "/home/a".
  return std::string(path.substr(path.starts_with(here) ? here.size() : 0));
}

static int folderChanges = 0;

void ChangeFolder(std::string_view name) {
  // fchdir() enters the very folder that OpenPath has checked, even if its name refers to another
  // one by now.
  const Descriptor folder(OpenPath(NativePath(name).c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
  if (!folder || fchdir(folder.Number()) != 0) FailOs();
  ++folderChanges;
}

int FolderChanges() {
  return folderChanges;
}

std::string DriveFolder(int drive) {
  if (drive != kDrive) Fail(Error::FileType);
  return CurrentFolder().substr(1);
}

}  // namespace vlt
