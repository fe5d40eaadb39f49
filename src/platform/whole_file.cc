#include "platform/whole_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <climits>
#include <cstdio>
#include <cstdlib>
#include <utility>

#include "platform/followed_links.h"
#include "platform/native_path.h"
#include "platform/path.h"
#include "platform/wait.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

constexpr int kMillisecondsForOthers = 500;

// Retries for half a second: a program that reads or replaces the whole file is done soon. Only one
// that keeps it open is in the way.
File OpenPatiently(std::string_view name, Access access, Sharing sharing, WaitPoint* wait,
                   Links links = Links::kFollowed) {
  WaitPoint own;
  if (!wait) wait = &own;
  for (const int64_t end = wait->Now() + kMillisecondsForOthers;; wait->Rest()) {
    try {
      return File::Open(name, access, sharing, links);
    } catch (const OsError& refused) {
      const bool isInUse = refused.number == kOsBusy && !refused.missesRight;
      if (!isInUse || wait->Now() >= end) throw;
    }
  }
}

// Opens a file alone. Until it is closed, nobody else changes the file of that name.
File OpenAlone(std::string_view name, WaitPoint* wait = nullptr, Links links = Links::kFollowed) {
  for (int triesLeft = 10; triesLeft > 0; --triesLeft) {
    File file = OpenPatiently(name, Access::kReadWrite, Sharing::kExclusive, wait, links);
    if (file.ReadOnly()) {
      if (links == Links::kFollowed) RequireWritableByLinks(name);
      FailOs(EACCES);
    }
    const std::optional<FileInfo> named = FindFile(name);
    if (named && named->id == file.Id()) return file;  // otherwise, others have just replaced it
  }
  throw OsError(kOsBusy);
}

void WriteAll(int descriptor, std::string_view text) {
  bool torn = ChangeIsTorn();
  if (torn) text = text.substr(0, text.size() / 2);
  while (!text.empty()) {
    ssize_t done = write(descriptor, text.data(), text.size());
    if (done < 0 && errno != EINTR) FailOs();
    if (done > 0) text.remove_prefix(done);
  }
  if (torn) DieNow();
}

// Closes its descriptor, and erases the file unless the work has succeeded (then `path` is empty).
struct Output {
  std::string path;
  int descriptor;
  ~Output() {
    if (descriptor >= 0) close(descriptor);
    if (!path.empty()) unlink(path.c_str());
  }
};

bool IsRefused(int error) {
  return error == EACCES || error == EPERM;
}

// Renames a file over another one, which is open here, or erases it if that fails. Returns false if
// the user may not replace files in that folder.
bool RenameOver(const std::string& temporary, const std::string& path) {
  if (ChangeIsTorn()) DieNow();
  const bool isMoved = !CanReplaceOpenFile(path);
  const std::string old = temporary + "-0";
  int error = isMoved && std::rename(path.c_str(), old.c_str()) != 0 ? errno : 0;
  if (error == 0 && std::rename(temporary.c_str(), path.c_str()) != 0) {
    error = errno;
    if (isMoved) std::rename(old.c_str(), path.c_str());
  }
  if (error == 0) {
    if (isMoved) unlink(old.c_str());
    return true;
  }
  unlink(temporary.c_str());
  if (!IsRefused(error)) FailOs(error);
  return false;
}

// Returns false if the user may write the file, but not create or replace one in its folder.
bool PutInPlaceOf(const File& old, std::string_view content) {
  const ResolvedPath held = ResolveParent(old.SystemPath(), Links::kRefused);
  const std::string& path = held.path;
  // Nobody can predict this name and put a link there.
  std::string temporary = path + ".newXXXXXX";
  Output file = {{}, mkostemp(temporary.data(), O_CLOEXEC)};
  if (file.descriptor < 0 && IsRefused(errno)) return false;
  if (file.descriptor < 0) FailOs();
  file.path = temporary;
  WriteAll(file.descriptor, content);
  old.GiveRightsTo(file.descriptor);
  if (fsync(file.descriptor) != 0) FailOs();
  file.path.clear();
  return RenameOver(temporary, path);
}

// Reserves the space first, so that a full disk is noticed before any of the old content is gone.
void WriteInPlace(File& file, std::string_view content) {
  const uint64_t size = file.Size();
  try {
    if (content.size() > size) file.Reserve(content.size());
  } catch (...) {
    file.Resize(size);
    throw;
  }
  file.Write(0, content);
  file.Resize(content.size());
  file.Sync();
}

// A link to the file stays a link.
void Replace(File old, std::string_view content) {
  if (!PutInPlaceOf(old, content)) WriteInPlace(old, content);
}

void WriteNewFile(std::string_view name, std::string_view content) {
  File file = File::Create(name);
  file.Write(0, content);
  file.Sync();
  file.Publish();
}

}  // namespace

std::string ReadWholeFile(std::string_view name, Links links) {
  File file = OpenPatiently(name, Access::kRead, Sharing::kShared, nullptr, links);
  std::string content;
  if (const uint64_t size = file.Size(); size > 0) {
    content = file.Read(0, size + 1);
    if (content.size() <= size) return content;  // the additional byte has shown the end
  }
  // The size of a pipe or of a system file is unknown before it is read.
  for (std::string more; !(more = file.Read(content.size(), 65536)).empty();) content += more;
  return content;
}

std::optional<std::string> ReadWithin(const std::string& folder, const std::string& name) {
  char inside[PATH_MAX], target[PATH_MAX];
  if (!realpath(folder.c_str(), inside)) return std::nullopt;
  if (!realpath((folder + "/" + name).c_str(), target)) return std::nullopt;
  struct stat status;
  if (!std::string_view(target).starts_with(std::string(inside) + "/") ||
      stat(target, &status) != 0 || !S_ISREG(status.st_mode))
    return std::nullopt;
  try {
    return ReadWholeFile(PathOfEntry(target));
  } catch (const OsError&) {
    return std::nullopt;
  }
}

void WriteWholeFile(std::string_view name, std::string_view content, WaitPoint* wait) {
  const std::optional<FileInfo> there = FindFile(name);
  if (!there) return WriteNewFile(name, content);
  // A file in the place of a device or pipe would be useless to its readers.
  if (there->kind != FileKind::kFile) return File::Open(name).Write(0, content);
  Replace(OpenAlone(name, wait), content);
}

void WriteCheckedFile(std::string_view path, std::string_view content) {
  const FolderHandle folder(FolderPart(path));
  const std::string name = folder.PathOf(FileNamePart(path));
  const std::optional<FileInfo> there = FindFile(name);
  if (!there) return WriteNewFile(name, content);
  if (there->kind == FileKind::kFile)
    return Replace(OpenAlone(path, nullptr, Links::kRefused), content);
  File::Open(path, Access::kReadWrite, Sharing::kShared, Links::kRefused).Write(0, content);
}

void ChangeWholeFile(std::string_view name,
                     const std::function<std::string(std::string_view old)>& change) {
  std::optional<FileInfo> there = FindFile(name);
  if (!there) {
    try {
      return WriteNewFile(name, change({}));
    } catch (const OsError& refused) {
      there = FindFile(name);
      if (refused.number != kOsExists || !there) throw;
    }
  }
  if (there->kind != FileKind::kFile) return WriteWholeFile(name, change({}));
  File old = OpenAlone(name);
  const std::string content = change(old.Read(0, old.Size()));
  Replace(std::move(old), content);
}

ReplacementFile::ReplacementFile(File old, std::string_view name)
    : old_(std::move(old)), path_(old_.SystemPath()), temporary_(path_ + ".new" + UniqueNumber()) {
  if (old_.ReadOnly()) RequireWritableByLinks(name, old_);
  try {
    file = File::Create(PathOfEntry(temporary_), Sharing::kExclusive);
  } catch (const OsError& refusal) {
    if (!refusal.missesRight || old_.ReadOnly()) throw;
    file = std::move(old_);
    file.Resize(0);
  }
}

void ReplacementFile::TakePlace() {
  if (!old_) return;
  old_.GiveRightsTo(file.Descriptor());
  file.Publish();
  if (!RenameOver(temporary_, path_)) WriteInPlace(old_, file.Read(0, file.Size()));
  old_.Close();
}

void AppendToFile(std::string_view name, std::string_view text) {
  std::string path = PlainNativePath(name);
  constexpr int kFlags = O_WRONLY | O_APPEND | O_CLOEXEC | O_NOCTTY;
  Descriptor file(CallOnPath(path, [](const char* p) { return OpenPath(p, kFlags); }));
  if (!file && errno == ENOENT) file = Descriptor(OpenPath(path.c_str(), kFlags | O_CREAT));
  if (!file) FailOs();
  WriteAll(file.Number(), text);
}

}  // namespace vlt
