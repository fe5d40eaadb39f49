// Open files, with the sharing and locking that programs rely on.
//
// Linux lets anybody open, erase or rename a file that others use. Here every open file holds a
// lock on one reserved byte far behind the data: shared by all who use the file together, exclusive
// for whoever wants it alone. Region locks lie beside the data in the same way, so they never block
// a plain read. Both belong to the File object: two channels of one process exclude each other as
// two processes do, and both end with the object, also when the process is killed.
//
// Names are the program's (path.h). A refusal is an OsError (os_error.h); a file that somebody else
// uses gives kOsBusy.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/folder.h"
#include "platform/held_folder.h"
#include "platform/os_error.h"

namespace vlt {

enum class Access { kReadWrite, kRead };
enum class Sharing {
  kShared,
  kAlone,
  kUnseen
};  // kUnseen: just to look, others don't count it as a user
// kRefused: for somebody else, see held_folder.h.
enum class Links { kFollowed, kRefused };
enum class LockKind { kShared, kExclusive };

// What a region lock stands for. The gate of a whole file lies apart from all records.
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

  // Where the right to write is missing the file opens for reading, and where the right to read is
  // missing for writing, whatever was asked for: ReadOnly tells. Sole use of a file without the
  // right to write means that nobody else had it then; it cannot keep out who comes later.
  static File Open(std::string_view name, Access access = Access::kReadWrite,
                   Sharing sharing = Sharing::kShared, Links links = Links::kFollowed);

  // A new file; kOsExists when there is one of that name. It gets its name by Publish: nobody sees
  // it half made, and nothing is left of it when the process dies before.
  static File Create(std::string_view name, Sharing sharing = Sharing::kShared);
  void Publish();
  bool HasName() const { return name_.empty(); }
  std::string Path() const;  // as it is called now; empty when it is no longer called anything
  std::string SystemPath() const;  // the same as the system has it

  explicit operator bool() const { return descriptor_ >= 0; }
  int Descriptor() const { return descriptor_; }  // never 0, 1 or 2
  void Close() noexcept;

  bool ReadOnly() const { return readOnly_; }
  FileInfo Info() const;
  void OpenToNoMoreThan(const File& other);  // users who may read that one, at most
  FileId Id() const { return Info().id; }

  // Sole use of a file that is open already, and back again; region locks stay. False when somebody
  // else has it open: it then stays shared.
  bool TryTakeAlone();
  void Share();

  // Somebody else has it open too.
  bool IsShared() const;
  // Nobody else has it open. Always false on a file system without locks, where nobody can tell.
  bool IsAlone() const;

  // A further file that belongs to this one: of the same name with a suffix, beside it, with the
  // same rights. Not open when there is none, or when it may not be made.
  File OpenBeside(std::string_view suffix, bool make) const;
  void EraseBeside(std::string_view suffix) const;
  // Whoever may write this file must be able to write the other one, which stands beside it or takes its place.
  // An owner or group that cannot be given is no reason to do without.
  void GiveRightsTo(int descriptor) const;

  // Other computers cannot have it open too, and what was written once can be changed in memory
  // (file_memory.h) whatever the disk has left.
  bool IsLocal() const;

  // Btrfs writes what changes to another place, which a full disk may lack, so that no claim holds. A new, empty file
  // can be kept from that, as those of databases are. Its copies are files like any other again.
  void KeepInPlace();
  bool MovesWhenWritten() const;
  bool HasRoomFor(uint64_t length) const;  // its disk; true where only a claim can tell

  // Gives less than asked for only at the end of the file. A device or pipe knows no offset: it
  // gives what it has, and waits for the first byte.
  size_t Read(uint64_t offset, void* buffer, size_t length) const;
  std::string Read(uint64_t offset, size_t length) const;
  void Write(uint64_t offset, const void* data, size_t length);
  void Write(uint64_t offset, std::string_view data) { Write(offset, data.data(), data.size()); }

  // A record is there as a whole or not at all: when the disk is full, the file is as it was.
  void WriteWhole(uint64_t offset, std::string_view data);

  uint64_t Size() const;
  void Resize(uint64_t size);  // what is added reads as zeros
  // Claims the disk space up to there: a full disk shows before a write.
  void Reserve(uint64_t size);
  void WriteZeros(uint64_t offset, size_t length);  // at once, so that it lies in large pages
  // Claims the disk space of bytes that may never have been written. The file becomes no longer.
  void Claim(uint64_t offset, uint64_t length);
  // Returns when the data would survive a power cut. So would the name of a new file: local file systems
  // write both down together.
  void Sync();
  // Several at the same time: each waits for the disk.
  static void SyncAll(const std::vector<File*>& files);

  // Locking again changes the kind of a lock that this object holds. Without the right to write
  // only shared locks exist: an exclusive one is then granted as a shared one.
  bool TryLock(const Region& region, LockKind kind);
  // The same, waiting at most that long; counts the tries that failed.
  bool Lock(const Region& region, LockKind kind, int milliseconds, int64_t* failedTries = nullptr);
  void Unlock(const Region& region);

  // Somebody else holds a lock that this one would run into. Nothing is taken.
  bool IsLocked(const Region& region, LockKind kind) const;
  // Where such a lock begins: of several, any of them.
  std::optional<uint64_t> FindLock(const Region& region, LockKind kind) const;

 private:
  bool TryPresence(Sharing sharing);
  void ForgetNames() noexcept;

  int descriptor_ = -1;
  bool readOnly_ = false;
  bool seekable_ = true;
  uint64_t knownSize_ = 0;  // the file has that many bytes at least
  std::string name_;        // what Publish will call the file, in folder_
  std::string temporary_;   // its name until then, where a file cannot be without one
  HeldFolder folder_;
};

}  // namespace vlt
