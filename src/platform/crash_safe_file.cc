#include "platform/crash_safe_file.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <optional>
#include <utility>

#include "platform/native_path.h"
#include "platform/path.h"
#include "platform/process.h"
#include "platform/sibling_file.h"
#include "platform/thread.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

constexpr uint64_t kPage = 4096;
constexpr size_t kPiece = 1 << 20;
constexpr uint64_t kShortEnd = 256;  // </orders> and the like
constexpr int kMillisecondsForOthers = 1000;
constexpr std::chrono::milliseconds kQuiet{10};  // without changes; then the gate is unlocked
// Editors and the like don't know the gate. The file is checked for their changes, but not so soon
// after the last check or change (nanoseconds).
constexpr uint64_t kTooSoonForOthers = 20000;

int64_t Now() {
  const auto now = std::chrono::system_clock::now().time_since_epoch();
  return std::chrono::duration_cast<std::chrono::nanoseconds>(now).count();
}

// Suffix of a copy. The number of its process and a random number follow.
constexpr std::string_view kCopy = ".new";
// Further suffix of the old file while the copy takes its name
constexpr std::string_view kOld = "-0";

struct ReplacedByOthers {};

std::optional<FileId> FindId(const std::string& path) {
  struct stat status;
  if (stat(path.c_str(), &status) != 0) return std::nullopt;
  return FileId{status.st_dev, status.st_ino};
}

// Returns true if nobody else has the file open, not even for reading: only then the system grants a lease.
bool IsAlone(const File& file) {
  fcntl(file.Descriptor(), F_SETSIG, SIGURG);  // does nothing if a program opens the file just now
  return fcntl(file.Descriptor(), F_SETLEASE, F_WRLCK) == 0 &&
         fcntl(file.Descriptor(), F_SETLEASE, F_UNLCK) == 0;
}

// Erases what killed processes have left beside the file. These copies do no harm.
void EraseLeftCopies(const std::string& path) try {
  const std::string name = PathOfEntry(path);
  const std::string_view folder = FolderPart(name);
  const std::string start = name.substr(folder.size()).append(kCopy);
  const bool keepsOld = !CanReplaceOpenFile(path);
  for (const FolderEntry& entry : ListFolder(folder)) {
    const std::string_view rest =
        std::string_view(entry.name).substr(std::min(start.size(), entry.name.size()));
    if (!entry.name.starts_with(start) || rest.find_first_not_of("0123456789-") != rest.npos)
      continue;
    // If the process died between the two renames of SwapNames(), this is the whole document.
    if (keepsOld && rest.ends_with(kOld)) continue;
    const int process = std::atoi(rest.data());
    if (process > 0 && kill(process, 0) != 0 && errno == ESRCH)
      EraseFile(std::string(folder) + entry.name);
  }
} catch (const OsError&) {
}

}  // namespace

CrashSafeFile::CrashSafeFile(std::string_view name, const FileInfo& whenRead)
    : name_(FullPath(name)), known_(whenRead) {}

CrashSafeFile::~CrashSafeFile() {
  {
    std::lock_guard lock(gate_);
    isOver_ = true;
  }
  wake_.notify_one();
  if (watcher_.joinable()) watcher_.join();
  DropCopy();
}

void CrashSafeFile::Open() {
  if (file_) return;
  File file = File::Open(name_);
  if (file.ReadOnly()) FailOs(EACCES);
  path_ = file.SystemPath();
  isLocal_ = file.IsLocal();
  file_ = std::move(file);
}

size_t CrashSafeFile::Read(uint64_t at, char* to, size_t room) {
  Open();
  return file_.Read(at, to, room);
}

// Looks at the file that has the name now: another program may have put its own file there.
FileInfo CrashSafeFile::ReadInfo() {
  struct statx status;
  const auto isThere = [&] {
    if (isLocal_) return statx(AT_FDCWD, path_.c_str(), 0, kStatusWanted, &status) == 0;
    // The system caches the status for seconds, but asks the server when a file is opened.
    const Descriptor now(open(path_.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK));
    return now && statx(now.Number(), "", AT_EMPTY_PATH, kStatusWanted, &status) == 0;
  };
  if (isThere()) return InfoFrom(status);
  // The folder may have been renamed.
  if (const std::string path = file_.SystemPath(); FileNamePart(path) == FileNamePart(path_))
    path_ = path;
  return isThere() ? InfoFrom(status) : FileInfo();
}

// A renamed file has a new version, too. After a change of our own, the version is between the one
// before the change and the time when the change was done.
bool CrashSafeFile::IsAsKnown() {
  const FileInfo now = ReadInfo();
  known_.links = now.links;
  const uint64_t last = std::max(known_.version, static_cast<uint64_t>(changedAt_));
  return now.id == known_.id && now.size == known_.size && now.version >= known_.version &&
         now.version <= last;
}

bool CrashSafeFile::Replace(uint64_t from, uint64_t to, std::string_view text) {
  Open();
  const uint64_t size = known_.size + text.size() - (to - from);
  const bool isInPlace = from / kPage == (size - 1) / kPage;
  std::lock_guard lock(gate_);
  if (!isShut_ && !IsAsKnown()) return false;  // at once, even if others keep the gate locked
  // The clock of a file server may be ahead of ours. Our own changes are then in the future.
  const bool isSoon = isShut_ && known_.version <= static_cast<uint64_t>(changedAt_) &&
                      static_cast<uint64_t>(Now() - changedAt_) < kTooSoonForOthers;
  ShutGate();
  if (!(isSoon && isInPlace) && !IsAsKnown()) return false;
  try {
    Write(from, to, text, isInPlace);
  } catch (const ReplacedByOthers&) {
    return false;
  }
  same_ = std::min(same_, from);
  changedAt_ = Now();
  if (!isSoon) known_ = file_.Info();
  known_.size = size;
  return true;
}

// If this fails, the file stays as it was.
void CrashSafeFile::Write(uint64_t from, uint64_t to, std::string_view text, bool isInPlace) {
  if (from < known_.size - tail_.size()) tail_ = file_.Read(from, known_.size - from);
  const uint64_t tailAt = known_.size - tail_.size();
  const size_t at = from - tailAt;
  const std::string old = tail_.substr(at, to - from);
  tail_.replace(at, old.size(), text);
  try {
    if (isInPlace)
      file_.Write(from, std::string_view(tail_).substr(at));
    else
      WriteCopy(from, tailAt);
  } catch (...) {
    tail_.replace(at, text.size(), old);
    DropCopy();
    if (isInPlace) {  // a size limit may have let a part of it pass
      file_.Write(from, std::string_view(tail_).substr(at));
      file_.Resize(known_.size);
      known_ = file_.Info();
    }
    throw;
  }
  if (tail_.size() > kPiece) tail_ = {};
}

void CrashSafeFile::MakeCopy() {
  if (suffix_.empty()) EraseLeftCopies(path_);
  suffix_ = std::string(kCopy) + std::to_string(ProcessId()) + "-" + UniqueNumber();
  copy_ = CreateSiblingAt(path_ + suffix_, file_);
  if (!copy_) FailOs(EACCES);
  copyId_ = copy_.Id();
  same_ = 0;
  copy_.TryLock(Region::Gate(), LockKind::kExclusive);
}

void CrashSafeFile::DropCopy() {
  if (!copy_) return;
  unlink((path_ + suffix_).c_str());
  copy_ = File();
}

// The file and its copy exchange their names. Returns false if the copy could only take the name of
// the file, which now has none.
bool CrashSafeFile::SwapNames() const {
  const std::string copy = path_ + suffix_;
  if (ChangeIsTorn()) DieNow();
  if (renameat2(AT_FDCWD, copy.c_str(), AT_FDCWD, path_.c_str(), RENAME_EXCHANGE) == 0) return true;
  if (errno != EINVAL && errno != ENOSYS) FailOs();
  // File servers can't exchange names. There, a second name keeps the file meanwhile.
  const std::string second = copy + std::string(kOld);
  const bool isMoved = !CanReplaceOpenFile(path_);
  const bool isKept = (isMoved ? std::rename : link)(path_.c_str(), second.c_str()) == 0;
  if (isMoved && !isKept) FailOs();
  // The system may have cached which file has the name. After a change of the folder, it asks the server.
  if (isKept && FindId(isMoved ? second : path_) != file_.Id()) {
    isMoved ? std::rename(second.c_str(), path_.c_str()) : unlink(second.c_str());
    throw ReplacedByOthers{};
  }
  if (ChangeIsTorn()) DieNow();
  if (std::rename(copy.c_str(), path_.c_str()) != 0) {
    const int error = errno;
    isMoved ? std::rename(second.c_str(), path_.c_str()) : unlink(second.c_str());
    FailOs(error);
  }
  if (ChangeIsTorn()) DieNow();
  return isKept && std::rename(second.c_str(), copy.c_str()) == 0;
}

void CrashSafeFile::WriteCopy(uint64_t from, uint64_t tailAt) {
  // A program that began to read this copy when it was the file continues in the new text. This
  // fits what it has read only if nothing but the end of the document has moved. Otherwise it would
  // get elements twice.
  if (copy_ && copySize_ - std::min(same_, from) > kShortEnd && !IsAlone(copy_)) DropCopy();
  const bool isFirst = !copy_;
  if (isFirst) MakeCopy();
  while (same_ < tailAt) {
    const std::string piece = file_.Read(same_, std::min<uint64_t>(kPiece, tailAt - same_));
    copy_.Write(same_, piece);
    same_ += piece.size();
  }
  same_ = std::min(same_, from);
  copy_.Write(same_, std::string_view(tail_).substr(same_ - tailAt));
  same_ = from;
  if (isFirst) copy_.Sync();  // a power cut must not take the whole document
  if (SwapNames()) {
    std::swap(file_, copy_);
  } else {
    file_ = std::move(copy_);
    copy_ = File();
  }
  std::swap(known_.id, copyId_);
  copySize_ = known_.size;
  if (known_.links > 1) DropCopy();  // hard links still refer to its content
  tail_.erase(0, from - tailAt);
}

void CrashSafeFile::Sync() {
  if (file_) file_.Sync();
}

// The gate
// ------------------------------------------------------------------------------------------------

void CrashSafeFile::ShutGate() {
  isQuiet_ = false;
  if (isShut_) return;
  // Without this thread, nothing would unlock the gate again.
  if (!watcher_.joinable()) watcher_ = StartThread([this] { WatchGate(); });
  for (File* file : {&file_, &copy_}) {  // the copy will be the file
    if (!*file || file->Lock(Region::Gate(), LockKind::kExclusive, kMillisecondsForOthers))
      continue;
    OpenGate();
    throw OsError(kOsBusy);
  }
  isShut_ = true;
  wake_.notify_one();
}

void CrashSafeFile::OpenGate() {
  for (File* file : {&file_, &copy_})
    if (*file) file->Unlock(Region::Gate());
  isShut_ = false;
}

void CrashSafeFile::WatchGate() {
  std::unique_lock lock(gate_);
  while (!isOver_) {
    wake_.wait(lock, [this] { return isShut_ || isOver_; });
    while (!isOver_ && !std::exchange(isQuiet_, true)) wake_.wait_for(lock, kQuiet);
    OpenGate();
  }
}

}  // namespace vlt
