/*
 * Counts the changes and accesses that callers announce, and makes a chosen one fail. ChangeIsTorn
 * counts down to a kill, a stop or a torn write, while RefuseAccess sets a separate countdown that
 * AccessIsRefused uses up. A DiskRecord registers itself as the current one, and callers find it
 * through CurrentDiskRecord.
 */
#include "platform/write_fault.h"

#include <signal.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <utility>

#include "platform/native_path.h"

namespace vlt {
namespace {

struct Fault {
  int64_t changesLeft = 0;
  bool torn = false;
  bool stops = false;
};

Fault FromEnvironment() {
  const char* text = std::getenv("VLT_KILL_AT_WRITE");
  int64_t n = text ? std::atoll(text) : 0;
  // A missing variable or one without a number gives 0, which switches the fault off.
  return {n < 0 ? -n : n, n < 0};
}

// The only state here that outlives an interpreter: a kill belongs to the process.
Fault& TheFault() {
  static Fault fault = FromEnvironment();
  return fault;
}

DiskRecord* currentRecord = nullptr;
bool leavesOutSyncs = false;
bool refusesRoom = false;

struct Refused {
  DiskAccess access = DiskAccess::kRead;
  int left = 0;  // accesses until the first refusal
  bool goesOn = false;
  bool hasBegun = false;
} refused;

}  // namespace

void KillAtWrite(int64_t n, bool torn) {
  TheFault() = {n, torn};
}

void StopAtStep(int64_t n) {
  TheFault() = {.changesLeft = n, .stops = true};
}

bool ChangeIsTorn() {
  Fault& fault = TheFault();
  // The test for 0 comes first, so a spent or unset counter stays at 0. With 3, two calls return
  // false and the third goes on.
  if (fault.changesLeft == 0 || --fault.changesLeft > 0) return false;
  if (fault.stops) {
    raise(SIGSTOP);
    return false;
  }
  if (!fault.torn) DieNow();
  return true;
}

void Looks() {
  // Looks count only towards a stop, so the n of KillAtWrite numbers changes alone.
  if (TheFault().stops) ChangeIsTorn();
}

void DieNow() {
  kill(getpid(), SIGKILL);
  for (;;) pause();
}

void LeaveOutSyncs() {
  leavesOutSyncs = true;
}

bool SyncsAreLeftOut() {
  return leavesOutSyncs;
}

void RefuseRoom(bool refuses) {
  refusesRoom = refuses;
}

bool RoomIsRefused() {
  return refusesRoom;
}

bool RefuseAccess(DiskAccess access, int n, bool goesOn) {
  // One exchange sets the new refusal and tells whether the old one happened.
  return std::exchange(refused, {access, n, goesOn, false}).hasBegun;
}

bool AccessIsRefused(DiskAccess access) {
  if (refused.access != access) return false;
  const bool isFirst = refused.left > 0 && --refused.left == 0;
  refused.hasBegun |= isFirst;
  if (!isFirst && !(refused.hasBegun && refused.goesOn)) return false;
  errno = EIO;
  return true;
}

DiskRecord::DiskRecord() {
  currentRecord = this;
}

DiskRecord::~DiskRecord() {
  currentRecord = nullptr;
}

void DiskRecord::Add(int descriptor, DiskEvent::Kind kind, uint64_t offset,
                     std::string_view bytes) {
  // Runs first, so that whatever it adds to the events stands before this one.
  if (lookAtMemory) lookAtMemory();
  const std::string path = PathNow(descriptor);
  events.push_back({path.substr(path.rfind('/') + 1), kind, offset, std::string(bytes)});
}

DiskRecord* CurrentDiskRecord() {
  return currentRecord;
}

void MemoryChanged() {
  if (currentRecord && currentRecord->lookAtMemory) currentRecord->lookAtMemory();
}

}  // namespace vlt
