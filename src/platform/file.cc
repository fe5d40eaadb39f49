// The bytes that represent locks. All are beyond what a file can contain:
//   2^61 + offset     locks for the whole file (Region::apart), above all its gate
//   2^62 + offset     the lock of the record at that offset
//   2^63 - 2          presence: shared if others may have the file open, too, exclusive if not
//
// Earlier versions have the gate on the first byte. To notice them, it is locked there as well, but
// only on local disks: on other computers, a lock may prevent reads and writes of the bytes that it
// covers.
//
// These are open file description locks. The classic ones belong to the process: they would let two
// channels of one process overwrite each other, and closing one channel would drop the other's.
#include "platform/file.h"

#include <fcntl.h>
#include <linux/fs.h>
#include <linux/magic.h>
#include <sys/ioctl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>
#include <sys/uio.h>
#include <sys/vfs.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>
#include <vector>

#include "platform/disk_room.h"
#include "platform/followed_links.h"
#include "platform/native_path.h"
#include "platform/path.h"
#include "platform/thread.h"
#include "platform/write_fault.h"

namespace vlt {
namespace {

constexpr int64_t kApart = int64_t{1} << 61;
constexpr int64_t kRecordLocks = int64_t{1} << 62;
constexpr int64_t kPresence = INT64_MAX - 1;

struct flock LockRange(short type, int64_t start, int64_t length) {
  struct flock range = {};
  range.l_type = type;
  range.l_whence = SEEK_SET;
  range.l_start = start;
  range.l_len = length;
  return range;
}

// The only function that knows where the lock of a region lies.
struct flock RangeOf(const Region& region, short type) {
  int64_t start = region.apart ? kApart : kRecordLocks;
  int64_t end = region.apart ? kRecordLocks : kPresence;
  if (region.offset >= static_cast<uint64_t>(end - start)) throw OsError(kOsInvalid);
  start += region.offset;
  return LockRange(type, start, std::min<uint64_t>(region.length, end - start));
}

bool HeldByOthers(int error) {
  return error == EAGAIN || error == EACCES;
}

bool TryRange(int descriptor, struct flock range) {
  if (fcntl(descriptor, F_OFD_SETLK, &range) == 0) return true;
  if (errno == EBADF) {
    range.l_type = range.l_type == F_RDLCK ? F_WRLCK : F_RDLCK;
    if (fcntl(descriptor, F_OFD_SETLK, &range) == 0) return true;
  }
  if (!HeldByOthers(errno)) FailOs();
  return false;
}

struct flock OldGate(short type) {
  return LockRange(type, 0, 1);
}

bool HasOldGate(const File& file, const Region& region) {
  return region.apart && region.offset == Region::Gate().offset && file.IsLocal();
}

// While a program on the server has locked the old gate, SMB requests can't access the byte under
// it. This is soon over, so the caller retries.
bool IsKeptOutByLock(const File& file, int& triesLeft) {
  if (errno != EACCES || triesLeft == 0 || file.IsLocal()) return false;
  --triesLeft;
  std::this_thread::sleep_for(std::chrono::milliseconds(1));
  return true;
}
constexpr int kTriesBesideLock = 1000;

// Returns where a conflicting lock of another object begins. This requires no right to the file.
std::optional<int64_t> FindCollision(int descriptor, struct flock range) {
  const bool isThere = fcntl(descriptor, F_OFD_GETLK, &range) == 0 && range.l_type != F_UNLCK;
  return isThere ? std::optional(range.l_start) : std::nullopt;
}

bool WouldCollide(int descriptor, const struct flock& range) {
  return FindCollision(descriptor, range).has_value();
}

// Descriptors 0 to 2 belong to the terminal: data must never go there, nor a message into a data
// file.
int AboveStandardStreams(int descriptor) {
  if (descriptor < 0 || descriptor > 2) return descriptor;
  int higher = fcntl(descriptor, F_DUPFD_CLOEXEC, 3);
  int error = errno;
  close(descriptor);
  errno = error;
  return higher;
}

// O_NONBLOCK prevents that opening a pipe or port waits for its peer.
int OpenDescriptor(const char* path, int flags, Links links = Links::kFollowed) {
  flags |= O_CLOEXEC | O_NOCTTY | O_NONBLOCK;
  return AboveStandardStreams(links == Links::kRefused ? OpenWithoutLinks(path, flags)
                                                       : OpenPath(path, flags));
}

bool IsMissingRight(int error) {
  return error == EACCES || error == EROFS || error == EPERM || error == ETXTBSY ||
         error == kRefusedLink;
}

// Opens a plain file for writing even if it is only to be read, since an exclusive lock requires
// that right. For a device or pipe, opening for writing has another meaning.
int OpenAsRightsAllow(const char* path, Access access, Links links, bool& readOnly) {
  readOnly = access == Access::kRead;
  struct stat status;
  if (readOnly && stat(path, &status) == 0 && !S_ISREG(status.st_mode)) {
    if (S_ISDIR(status.st_mode)) {
      errno = EISDIR;
      return -1;
    }
    return OpenDescriptor(path, O_RDONLY, links);
  }
  int descriptor = OpenDescriptor(path, O_RDWR, links);
  if (descriptor >= 0 || !IsMissingRight(errno)) return descriptor;
  int error = errno;
  descriptor = OpenDescriptor(path, O_RDONLY, links);
  if (descriptor < 0 && errno == kRefusedLink) error = errno;
  if (descriptor >= 0) {
    readOnly = true;
  } else if (!readOnly) {
    descriptor = OpenDescriptor(path, O_WRONLY, links);
  }
  if (descriptor < 0) errno = error;
  return descriptor;
}

// A kill stops the system between two pages of a write, never inside one.
size_t TornLength(uint64_t offset, size_t length) {
  constexpr uint64_t kPage = 4096;
  uint64_t end = (offset + length / 2) / kPage * kPage;
  return end > offset ? end - offset : 0;
}

// /dev/null and the like, and /dev/tty, which is another terminal for each session: no program can
// have them alone.
bool IsForEverybody(const struct stat& status) {
  constexpr unsigned kMemoryDevices = 1;
  return S_ISCHR(status.st_mode) &&
         (major(status.st_rdev) == kMemoryDevices || status.st_rdev == makedev(5, 0));
}

// Returns an empty path if the file has no name, or none any more.
std::string PathBeside(int descriptor, std::string_view suffix, struct stat& status) {
  if (fstat(descriptor, &status) != 0 || status.st_nlink == 0) return {};
  std::string path = PathNow(descriptor);
  if (!path.empty()) path.append(suffix);
  return path;
}

}  // namespace

File::File(File&& other) noexcept {
  *this = std::move(other);
}

File& File::operator=(File&& other) noexcept {
  if (this == &other) return *this;
  Close();
  descriptor_ = std::exchange(other.descriptor_, -1);
  readOnly_ = other.readOnly_;
  isExclusive_ = other.isExclusive_;
  seekable_ = other.seekable_;
  knownSize_ = other.knownSize_;
  name_ = std::exchange(other.name_, {});
  temporary_ = std::exchange(other.temporary_, {});
  folder_ = std::exchange(other.folder_, {});
  return *this;
}

void File::Close() noexcept {
  if (descriptor_ < 0) return;
  if (!temporary_.empty()) unlink(temporary_.c_str());
  close(descriptor_);
  descriptor_ = -1;
  ForgetNames();
}

void File::ForgetNames() noexcept {
  name_.clear();
  temporary_.clear();
  folder_ = {};
}

File File::Open(std::string_view name, Access access, Sharing sharing, Links links) {
  std::string path = PlainNativePath(name);
  // The file may have been erased between open and lock. Then the file that has the name now is opened.
  for (int triesLeft = 3;; --triesLeft) {
    File file;
    file.descriptor_ = CallOnPath(
        path, [&](const char* p) { return OpenAsRightsAllow(p, access, links, file.readOnly_); });
    if (file.descriptor_ < 0 && errno == ELOOP && links == Links::kRefused) Fail(Error::Access);
    if (file.descriptor_ < 0) FailOs();
    struct stat status;
    if (fstat(file.descriptor_, &status) != 0) FailOs();
    if (!IsForEverybody(status) && !file.TryPresence(sharing)) throw OsError(kOsBusy);
    if (!S_ISREG(status.st_mode)) {
      fcntl(file.descriptor_, F_SETFL, fcntl(file.descriptor_, F_GETFL) & ~O_NONBLOCK);
      file.seekable_ = lseek(file.descriptor_, 0, SEEK_CUR) >= 0;
    }
    if (status.st_nlink > 0 || triesLeft == 0) return file;
  }
}

File File::Create(std::string_view name, Sharing sharing) {
  constexpr int kFlags = O_RDWR | O_CLOEXEC | O_NOFOLLOW;
  File file;
  ResolvedPath held = ResolveParent(NativePath(name));
  file.name_ = std::move(held.path);
  file.folder_ = std::move(held.folder);
  struct stat status;
  if (lstat(file.name_.c_str(), &status) == 0) throw OsError(kOsExists);
  const std::string folder = file.folder_.PathOf("");
  file.descriptor_ = AboveStandardStreams(open(folder.c_str(), kFlags | O_TMPFILE, 0666));
  if (file.descriptor_ < 0 && (errno == EOPNOTSUPP || errno == EISDIR || errno == EINVAL)) {
    const std::string temporary =
        folder + '.' + file.name_.substr(folder.size()) + '.' + UniqueNumber();
    file.descriptor_ =
        AboveStandardStreams(open(temporary.c_str(), kFlags | O_CREAT | O_EXCL, 0666));
    if (file.descriptor_ >= 0) file.temporary_ = temporary;
  }
  if (file.descriptor_ < 0) FailOs();
  if (!file.TryPresence(sharing)) throw OsError(kOsBusy);
  return file;
}

void File::Publish() {
  if (name_.empty()) return;
  if (ChangeIsTorn()) DieNow();
  if (temporary_.empty()) {
    const std::string self = LinkTo(descriptor_);
    if (linkat(AT_FDCWD, self.c_str(), AT_FDCWD, name_.c_str(), AT_SYMLINK_FOLLOW) != 0) FailOs();
  } else {
    MoveWithoutReplacing(temporary_, name_);
  }
  ForgetNames();
}

FileInfo File::Info() const {
  struct statx status;
  if (statx(descriptor_, "", AT_EMPTY_PATH, kStatusWanted, &status) != 0) FailOs();
  return InfoFrom(status);
}

void File::OpenToNoMoreThan(const File& other) {
  struct stat own, theirs;
  if (fstat(descriptor_, &own) != 0 || fstat(other.descriptor_, &theirs) != 0) FailOs();
  uint32_t most = theirs.st_mode;
  if (own.st_gid != theirs.st_gid) most &= ~uint32_t{S_IRWXG};
  if ((own.st_mode & 0777 & ~most & (S_IRWXG | S_IRWXO)) == 0) return;
  if (fchmod(descriptor_, own.st_mode & (most | S_IRWXU) & 07777) != 0) FailOs();
}

std::string File::SystemPath() const {
  struct stat status;
  return PathBeside(descriptor_, "", status);
}

std::string File::Path() const {
  const std::string path = SystemPath();
  return PathOfEntry(path);
}

bool File::TryPresence(Sharing sharing) {
  if (sharing == Sharing::kUnseen) return true;
  // Over SMB, a second request for the same lock fails, even from the process that has it.
  if (sharing == Sharing::kExclusive && isExclusive_) return true;
  short type = sharing == Sharing::kExclusive ? F_WRLCK : F_RDLCK;
  struct flock range = LockRange(type, kPresence, 1);
  if (fcntl(descriptor_, F_OFD_SETLK, &range) == 0) {
    isExclusive_ = sharing == Sharing::kExclusive;
    return true;
  }
  if (HeldByOthers(errno)) return false;
  if (errno == EBADF) {
    // A file that can't be written gets a shared lock, if nobody else turns out to use it. A file
    // that can't be read gets none.
    if (WouldCollide(descriptor_, range)) return false;
    range = LockRange(F_RDLCK, kPresence, 1);
    return fcntl(descriptor_, F_OFD_SETLK, &range) == 0 || errno == EBADF;
  }
  // A file system without locks can still be used, but no file on it can be used alone.
  if (sharing == Sharing::kExclusive) FailOs();
  return true;
}

bool File::TryLockExclusive() {
  return TryPresence(Sharing::kExclusive);
}

void File::UnlockExclusive() {
  TryPresence(Sharing::kShared);
}

bool File::IsShared() const {
  return WouldCollide(descriptor_, LockRange(F_WRLCK, kPresence, 1));
}

bool File::IsAlone() const {
  struct flock range = LockRange(F_WRLCK, kPresence, 1);
  return fcntl(descriptor_, F_OFD_GETLK, &range) == 0 && range.l_type == F_UNLCK;
}

void File::GiveRightsTo(int descriptor) const {
  struct stat own;
  if (fstat(descriptor_, &own) != 0) FailOs();
  const bool isOwners = fchown(descriptor, own.st_uid, own.st_gid) == 0;
  [[maybe_unused]] const bool isGroups = isOwners || fchown(descriptor, -1, own.st_gid) == 0;
  fchmod(descriptor, own.st_mode & (isOwners ? 07777 : 0777));  // setuid lends the owner's rights
  // Rights of single users and groups (ACL).
  constexpr const char* kList = "system.posix_acl_access";
  char list[4096];
  const ssize_t size = fgetxattr(descriptor_, kList, list, sizeof list);
  if (size > 0)
    fsetxattr(descriptor, kList, list, size, 0);
  else
    fremovexattr(descriptor, kList);  // the folder may give some to every new file
}

File File::OpenSibling(std::string_view suffix, bool make) const {
  File file;
  struct stat own;
  std::string path = PathBeside(descriptor_, suffix, own);
  if (path.empty() || !name_.empty()) return file;  // a file without a name has none beside it
  file.descriptor_ = OpenDescriptor(path.c_str(), O_RDWR, Links::kRefused);
  if (file.descriptor_ >= 0) return file;
  if (errno == ENOENT && make) {
    file.descriptor_ = OpenDescriptor(path.c_str(), O_RDWR | O_CREAT, Links::kRefused);
    if (file.descriptor_ >= 0) GiveRightsTo(file.descriptor_);
  } else if (IsMissingRight(errno)) {
    file.descriptor_ = OpenDescriptor(path.c_str(), O_RDONLY, Links::kRefused);
    file.readOnly_ = true;
    if (file.descriptor_ < 0) FailOs();
  }
  return file;
}

void File::EraseSibling(std::string_view suffix) const {
  struct stat own;
  std::string path = PathBeside(descriptor_, suffix, own);
  if (!path.empty()) unlink(ResolveParent(path, Links::kRefused).path.c_str());
}

bool File::IsLocal() const {
  struct statfs status;
  return fstatfs(descriptor_, &status) == 0 && IsOwnDisk(status);
}

void File::KeepInPlace() {
  int flags = 0;
  if (ioctl(descriptor_, FS_IOC_GETFLAGS, &flags) != 0) return;
  flags |= FS_NOCOW_FL;
  ioctl(descriptor_, FS_IOC_SETFLAGS, &flags);  // only Btrfs knows this flag
}

bool File::MovesWhenWritten() const {
  struct statfs status;
  int flags = 0;
  return fstatfs(descriptor_, &status) == 0 && status.f_type == BTRFS_SUPER_MAGIC &&
         (ioctl(descriptor_, FS_IOC_GETFLAGS, &flags) != 0 || !(flags & FS_NOCOW_FL));
}

bool File::HasRoomFor(uint64_t length) const {
  return !RoomIsRefused() && DiskHasRoom(descriptor_, length);
}

size_t File::Read(uint64_t offset, void* buffer, size_t length) const {
  if (AccessIsRefused(DiskAccess::kRead)) FailOs();
  char* to = static_cast<char*>(buffer);
  size_t done = 0;
  int triesLeft = kTriesBesideLock;
  while (done < length) {
    ssize_t n = seekable_ ? pread(descriptor_, to + done, length - done, offset + done)
                          : read(descriptor_, to, length);
    if (n < 0 && errno == EINTR && seekable_) continue;
    if (n < 0 && IsKeptOutByLock(*this, triesLeft)) continue;
    if (n < 0) FailOs();
    done += n;
    if (n == 0 || !seekable_) break;
  }
  return done;
}

std::string File::Read(uint64_t offset, size_t length) const {
  std::string text(length, '\0');
  text.resize(Read(offset, text.data(), length));
  return text;
}

void File::Write(uint64_t offset, const void* data, size_t length) {
  if (readOnly_) throw OsError(kOsBusy);
  if (AccessIsRefused(DiskAccess::kChange)) FailOs();
  const char* from = static_cast<const char*>(data);
  bool torn = ChangeIsTorn();
  if (torn) length = TornLength(offset, length);
  if (DiskRecord* record = CurrentDiskRecord())
    record->Add(descriptor_, DiskEvent::kWrite, offset, {from, length});
  int triesLeft = kTriesBesideLock;
  for (size_t done = 0; done < length;) {
    ssize_t n = seekable_ ? pwrite(descriptor_, from + done, length - done, offset + done)
                          : write(descriptor_, from + done, length - done);
    if (n < 0 && errno != EINTR && !IsKeptOutByLock(*this, triesLeft)) FailOs();
    if (n > 0) done += n;
  }
  if (torn) DieNow();
}

void File::WriteWhole(uint64_t offset, std::string_view data) {
  const uint64_t end = offset + data.size();
  if (end > knownSize_) knownSize_ = Size();
  try {
    Write(offset, data);
  } catch (...) {
    if (!seekable_) throw;
    // Removes what was written beyond the old end. Before it, only a place that was never written
    // can be refused, and such a place is still a hole.
    if (Size() > knownSize_) Resize(knownSize_);
    const off_t hole = lseek(descriptor_, static_cast<off_t>(offset), SEEK_HOLE);
    if (hole >= 0 && static_cast<uint64_t>(hole) < std::min(end, Size()))
      fallocate(descriptor_, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, static_cast<off_t>(offset),
                static_cast<off_t>(data.size()));
    throw;
  }
  knownSize_ = std::max(knownSize_, end);
}

uint64_t File::Size() const {
  struct stat status;
  if (fstat(descriptor_, &status) != 0) FailOs();
  // Over SMB, the system caches the size for a second, but asks the server when a program seeks to the end.
  if (S_ISREG(status.st_mode) && major(status.st_dev) == 0) {
    const off_t end = lseek(descriptor_, 0, SEEK_END);
    if (end >= 0) return static_cast<uint64_t>(end);
  }
  return static_cast<uint64_t>(status.st_size);
}

void File::Resize(uint64_t size) {
  if (readOnly_) throw OsError(kOsBusy);
  if (ChangeIsTorn()) DieNow();
  knownSize_ = 0;
  if (ftruncate(descriptor_, size) != 0) FailOs();
  if (DiskRecord* record = CurrentDiskRecord()) record->Add(descriptor_, DiskEvent::kResize, size);
}

void File::Reserve(uint64_t size) {
  const uint64_t now = Size();
  if (size > now) Claim(now, size - now);
}

// XFS requires as much free space as if nothing were reserved yet. If that fails, the gaps that
// have no space yet are reserved one by one.
void File::Claim(uint64_t offset, uint64_t length) {
  const auto claim = [this](uint64_t begin, uint64_t end) {
    if (!HasRoomFor(end - begin)) {
      errno = ENOSPC;
      return false;
    }
    return fallocate(descriptor_, FALLOC_FL_KEEP_SIZE, begin, end - begin) == 0 ||
           errno == EOPNOTSUPP;
  };
  if (claim(offset, offset + length)) return;
  if (errno != ENOSPC) FailOs();
  ForEachGap(descriptor_, offset, offset + length, [&](uint64_t begin, uint64_t end) {
    if (!claim(begin, end)) FailOs();
  });
}

void File::WriteZeros(uint64_t offset, size_t length) {
  static constexpr char kZeros[65536] = {};
  if (ChangeIsTorn()) DieNow();
  if (DiskRecord* record = CurrentDiskRecord())
    record->Add(descriptor_, DiskEvent::kWrite, offset, std::string(length, '\0'));
  for (size_t done = 0; done < length;) {
    std::vector<iovec> parts;
    for (size_t at = done; at < length; at += sizeof kZeros)
      parts.push_back({const_cast<char*>(kZeros), std::min(sizeof kZeros, length - at)});
    ssize_t n = pwritev(descriptor_, parts.data(), parts.size(), offset + done);
    if (n < 0 && errno != EINTR) FailOs();
    if (n > 0) done += n;
  }
}

void File::Sync() {
  if (AccessIsRefused(DiskAccess::kChange)) FailOs();
  if (!SyncsAreLeftOut() && fdatasync(descriptor_) != 0) FailOs();
  if (DiskRecord* record = CurrentDiskRecord()) record->Add(descriptor_, DiskEvent::kSync);
}

void File::SyncAll(const std::vector<File*>& files) {
  if (SyncsAreLeftOut() || files.size() < 2) {
    for (File* file : files) file->Sync();
    return;
  }
  std::vector<std::thread> threads;
  threads.reserve(files.size());
  std::vector<int> errors(files.size());
  for (size_t i = 0; i < files.size(); ++i) {
    const auto sync = [&error = errors[i], descriptor = files[i]->descriptor_] {
      if (fdatasync(descriptor) != 0) error = errno;
    };
    try {
      threads.push_back(StartThread(sync));
    } catch (const OsError&) {  // no more threads are allowed: syncs here, while the others run
      sync();
    }
  }
  for (std::thread& thread : threads) thread.join();
  for (const int error : errors)
    if (error != 0) throw OsError(error);
}

bool File::TryLock(const Region& region, LockKind kind) {
  if (region.length == 0) return true;
  const short type = kind == LockKind::kShared ? F_RDLCK : F_WRLCK;
  if (!TryRange(descriptor_, RangeOf(region, type))) return false;
  if (!HasOldGate(*this, region) || TryRange(descriptor_, OldGate(type))) return true;
  Unlock(region);
  return false;
}

bool File::Lock(const Region& region, LockKind kind, int milliseconds, int64_t* failedTries) {
  using std::chrono::steady_clock;
  auto end = steady_clock::now() + std::chrono::milliseconds(milliseconds);
  // Most locks are held for some microseconds: retries at once, then less and less often.
  std::chrono::microseconds pause(0);
  for (int tries = 1; !TryLock(region, kind); ++tries) {
    if (failedTries) ++*failedTries;
    if (steady_clock::now() >= end) return false;
    if (tries <= 10) {
      std::this_thread::yield();
    } else {
      std::this_thread::sleep_for(pause);
      pause = std::min(pause * 2 + std::chrono::microseconds(5), std::chrono::microseconds(500));
    }
  }
  return true;
}

bool File::IsLocked(const Region& region, LockKind kind) const {
  const short type = kind == LockKind::kShared ? F_RDLCK : F_WRLCK;
  return WouldCollide(descriptor_, RangeOf(region, type)) ||
         (HasOldGate(*this, region) && WouldCollide(descriptor_, OldGate(type)));
}

std::optional<uint64_t> File::FindLock(const Region& region, LockKind kind) const {
  const struct flock range = RangeOf(region, kind == LockKind::kShared ? F_RDLCK : F_WRLCK);
  const std::optional<int64_t> found = FindCollision(descriptor_, range);
  if (!found) return std::nullopt;
  return region.offset + static_cast<uint64_t>(std::max<int64_t>(*found - range.l_start, 0));
}

void File::Unlock(const Region& region) {
  if (region.length == 0) return;
  struct flock range = RangeOf(region, F_UNLCK);
  if (fcntl(descriptor_, F_OFD_SETLK, &range) != 0) FailOs();
  if (!HasOldGate(*this, region)) return;
  range = OldGate(F_UNLCK);
  if (fcntl(descriptor_, F_OFD_SETLK, &range) != 0) FailOs();
}

}  // namespace vlt
