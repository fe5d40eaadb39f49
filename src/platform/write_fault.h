// Test support: a process that dies in the middle of its work, at an exact place; and what a process
// asked of the disk, for tests of power cuts.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace vlt {

// Ends the process by SIGKILL at its n-th change of a file from now on (0: never). With torn, the
// pages of that write up to its middle still reach the file. The environment variable VLT_KILL_AT_WRITE does the same
// from the start of a process; "-5" there is the fifth write, torn.
void KillAtWrite(int64_t n, bool torn = false);
// Stops it (SIGSTOP) at its n-th change, or look at what others may be changing, until somebody lets it go on or
// kills it.
void StopAtStep(int64_t n);

// For whoever changes files, before every change of one. True when this one is to be torn: write half
// of it, then call DieNow.
bool ChangeIsTorn();
[[noreturn]] void DieNow();
void Looks();  // for whoever reads without a lock what others change in memory

// From now on Sync returns at once: what a test looks at afterwards is in the system's memory anyway.
void LeaveOutSyncs();
bool SyncsAreLeftOut();

// From now on the disk is full, for whoever claims room there.
void RefuseRoom(bool refuses);
bool RoomIsRefused();

// From now on the disk refuses the n-th read, or the n-th write or sync (0: none), and with `goesOn` all behind it. Tells
// whether it has come to the one before.
enum class DiskAccess { kRead, kChange };
bool RefuseAccess(DiskAccess access, int n, bool goesOn = false);
// For whoever is about to read, write or sync, and then fails with EIO.
bool AccessIsRefused(DiskAccess access);

struct DiskEvent {
  enum Kind { kWrite, kResize, kSync };
  std::string file;  // its name without the folder
  Kind kind;
  uint64_t offset;  // or the new size
  std::string bytes;
};

// While it exists it takes in what happens to plain files. What changes in shared memory (file_memory.h) may
// reach the disk at any time; whoever wants to know has to look.
class DiskRecord {
 public:
  DiskRecord();
  ~DiskRecord();
  void Add(int descriptor, DiskEvent::Kind kind, uint64_t offset = 0, std::string_view bytes = {});

  std::vector<DiskEvent> events;
  std::function<void()> lookAtMemory;  // called whenever it may have changed
};
DiskRecord* CurrentDiskRecord();  // mostly null
void MemoryChanged();

}  // namespace vlt
