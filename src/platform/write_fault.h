// Test support: kills the process at an exact place in the middle of its work, and records what a
// process asks of the disk, for tests of power cuts.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace vlt {

// Kills the process (SIGKILL) at its n-th change of a file from now on (0: never). With `torn`, the
// pages up to the middle of that write still reach the file. The environment variable
// VLT_KILL_AT_WRITE does the same from the start of a process; "-5" is the fifth write, torn.
void KillAtWrite(int64_t n, bool torn = false);
// Stops the process (SIGSTOP) at its n-th change of a file or look at data that others may be
// changing, until it is continued or killed.
void StopAtStep(int64_t n);

// Call this before every change of a file. If it returns true, the change must be torn: write half
// of it, then call DieNow().
bool ChangeIsTorn();
[[noreturn]] void DieNow();
void Looks();  // call this before reading, without a lock, what others change in memory

// From now on, Sync returns at once: what a test reads afterwards is in the system's memory anyway.
void LeaveOutSyncs();
bool SyncsAreLeftOut();

// From now on, the disk is full for all code that reserves space.
void RefuseRoom(bool refuses);
bool RoomIsRefused();

// From now on, the disk refuses the n-th read, or the n-th write or sync (0: none), and with
// `goesOn` all after it. Returns true if the refusal that was set before has happened.
enum class DiskAccess { kRead, kChange };
bool RefuseAccess(DiskAccess access, int n, bool goesOn = false);
// Call this before a read, write or sync. If it returns true, errno is EIO, and the operation must fail.
bool AccessIsRefused(DiskAccess access);

struct DiskEvent {
  enum Kind { kWrite, kResize, kSync };
  std::string file;  // its name without the folder
  Kind kind;
  uint64_t offset;  // or the new size
  std::string bytes;
};

// Records what happens to plain files while it exists. Changes in shared memory (file_memory.h) may
// reach the disk at any time, so a test has to look at them itself.
class DiskRecord {
 public:
  DiskRecord();
  ~DiskRecord();
  void Add(int descriptor, DiskEvent::Kind kind, uint64_t offset = 0, std::string_view bytes = {});

  std::vector<DiskEvent> events;
  std::function<void()> lookAtMemory;  // called whenever it may have changed
};
DiskRecord* CurrentDiskRecord();  // usually null
void MemoryChanged();

}  // namespace vlt
