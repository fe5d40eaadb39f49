// Files with the sharing and locking that programs rely on.
//
// Linux lets any program open, erase or rename a file that others use. Here, every open file has a
// lock on a reserved byte far beyond the data: a shared lock if others may use the file, too, and
// an exclusive one if not. Region locks lie beyond the data in the same way, so they never block a
// plain read. Both belong to the File object: two channels of one process exclude each other as two
// processes do, and the locks end with the object, also when the process is killed.
//
// Names are those of programs (path.h). Functions throw OsError (os_error.h) if the system refuses
// something; its number is kOsBusy if another program uses the file.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/folder.h"
#include "platform/folder_handle.h"
#include "platform/os_error.h"

namespace vlt {

enum class Access { kReadWrite, kRead };
enum class Sharing {
  kShared,
  kExclusive,
  kUnseen
};  // kUnseen: just to look; for others, this doesn't count as a user of the file
// kRefused: on behalf of another user, see folder_handle.h.
enum class Links { kFollowed, kRefused };
enum class LockKind { kShared, kExclusive };

// The range that a region lock protects. The gate of a whole file lies apart from all records.
struct Region {
  uint64_t offset = 0;
  uint64_t length = 1;
  bool apart = false;

  static constexpr Region Gate() { return {0, 1, true}; }
};

class File {
 public:
  File() = default;
  File(File&& other) noexcept;
  File& operator=(File&& other) noexcept;
  ~File() { Close(); }

  // Without the right to write, opens the file for reading, and without the right to read for
  // writing, whatever `access` asks for: see ReadOnly(). Without the right to write, kExclusive means
  // that nobody else has the file open now; it can't keep out those that come later.
  static File Open(std::string_view name, Access access = Access::kReadWrite,
                   Sharing sharing = Sharing::kShared, Links links = Links::kFollowed);

  // Creates a new file without a name, or throws kOsExists if there is a file of that name.
  // Publish() gives it the name. Until then nobody sees it, and if the process dies, nothing is
  // left of it. (A file system that requires names keeps a hidden file then.)
  static File Create(std::string_view name, Sharing sharing = Sharing::kShared);
  void Publish();
  bool HasName() const { return name_.empty(); }
  std::string Path() const;        // its current path; empty if it has no name any more
  std::string SystemPath() const;  // the same in the system's form

  explicit operator bool() const { return descriptor_ >= 0; }
  int Descriptor() const { return descriptor_; }  // never 0, 1 or 2
  void Close() noexcept;

  bool ReadOnly() const { return readOnly_; }
  FileInfo Info() const;
  // Removes the rights of group and others that `other` doesn't give.
  void OpenToNoMoreThan(const File& other);
  FileId Id() const { return Info().id; }

  // Locks an open file exclusively; UnlockExclusive() undoes this. Region locks stay. Returns false if
  // another program has the file open: it then stays shared.
  bool TryLockExclusive();
  void UnlockExclusive();

  // Returns true if others have the file open, too.
  bool IsShared() const;
  // Returns true if nobody else has the file open. Always false on a file system without locks,
  // where this can't be known.
  bool IsAlone() const;

  // Opens another file that belongs to this one: beside it, with its name plus a suffix, and with
  // the same rights. Returns a closed File if there is none, or (with `make`) if it can't be created.
  File OpenSibling(std::string_view suffix, bool make) const;
  void EraseSibling(std::string_view suffix) const;
  // Gives the owner, group and rights of this file to another one, which stands beside it or
  // replaces it: whoever can write this file must be able to write the other one. If owner or group
  // can't be changed, the rights are set all the same.
  void GiveRightsTo(int descriptor) const;

  // Returns true if no other computer can have the file open, and if data that was written once can
  // be changed in memory (file_memory.h), however full the disk is.
  bool IsLocal() const;

  // Btrfs writes changed data to another place, for which a full disk may have no room, so
  // reserving space doesn't help. KeepInPlace() prevents this for a new, empty file, as databases
  // do. Copies of the file are ordinary files again.
  void KeepInPlace();
  bool MovesWhenWritten() const;
  bool HasRoomFor(uint64_t length) const;  // on its disk; true if only Claim() can tell

  // Returns less than `length` only at the end of the file. A device or pipe has no offset: it
  // returns what is there, and waits for the first byte.
  size_t Read(uint64_t offset, void* buffer, size_t length) const;
  std::string Read(uint64_t offset, size_t length) const;
  void Write(uint64_t offset, const void* data, size_t length);
  void Write(uint64_t offset, std::string_view data) { Write(offset, data.data(), data.size()); }

  // Writes a record completely or not at all: if the disk is full, the file stays as it was.
  void WriteWhole(uint64_t offset, std::string_view data);

  uint64_t Size() const;
  void Resize(uint64_t size);  // added bytes are zeros
  // Reserves disk space up to this size, so that a full disk is noticed before a write.
  void Reserve(uint64_t size);
  void WriteZeros(uint64_t offset, size_t length);  // in one call, so that they lie in large pages
  // Reserves disk space for bytes that may never have been written. The size of the file doesn't change.
  void Claim(uint64_t offset, uint64_t length);
  // Returns when the data would survive a power cut. The same holds for the name of a new file,
  // since local file systems write both together.
  void Sync();
  // Syncs several files at the same time, since each of them waits for the disk.
  static void SyncAll(const std::vector<File*>& files);

  // Locks a region. Returns false if another object has a conflicting lock. Locking again changes
  // the kind of a lock that this object has. Without the right to write, only shared locks exist: a
  // request for an exclusive lock then gets a shared one.
  bool TryLock(const Region& region, LockKind kind);
  // Does the same, but retries until the timeout. Counts the failed attempts.
  bool Lock(const Region& region, LockKind kind, int milliseconds, int64_t* failedTries = nullptr);
  void Unlock(const Region& region);

  // Returns true if another object has a conflicting lock. Takes no lock.
  bool IsLocked(const Region& region, LockKind kind) const;
  // Returns where such a lock begins; if there are several, any of them.
  std::optional<uint64_t> FindLock(const Region& region, LockKind kind) const;

 private:
  bool TryPresence(Sharing sharing);
  void ForgetNames() noexcept;

  int descriptor_ = -1;
  bool readOnly_ = false;
  bool isExclusive_ = false;
  bool seekable_ = true;
  uint64_t knownSize_ = 0;  // the file has at least this size
  std::string name_;        // the name that Publish() gives the file, in folder_
  std::string temporary_;   // its name until then, if the file system requires one
  FolderHandle folder_;
};

}  // namespace vlt
