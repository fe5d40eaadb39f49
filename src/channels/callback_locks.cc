/*
 * Records which code holds a channel's record lock, by storing the scheduler's number for the
 * running code in the channel. Locking sets that holder, unlocking clears it, and the queries
 * compare it with the code that runs now. The owner of the open transaction is checked in the same
 * way.
 */
#include "channels/callback_locks.h"

#include <algorithm>

#include "channels/state.h"
#include "channels/transactions.h"
#include "core/ports.h"
#include "core/waiting.h"

namespace vlt {

static CallbackScheduler& SchedulerOf(Interpreter& in) {
  return in.host->waitPoint().callbackScheduler();
}

void OnRecordLocked(Channel& channel) {
  // Code that goes from one locked record to the next has had a lock all the time, so callbacks don't have to wait
  // anew.
  if (channel.holder == Channel::kNobody) channel.blocksCallbacks = true;
  channel.holder = SchedulerOf(channel.in).current();
}

void OnRecordUnlocked(Channel& channel) {
  channel.ReleaseRecordLock();
  // The lock and the holder are given up before the host hears of it. A second call finds nobody
  // here and tells the host nothing.
  if (std::exchange(channel.holder, Channel::kNobody) != Channel::kNobody)
    channel.in.host->CallbacksUnblocked();
}

bool IsHeldForProgram(const Channel& channel) {
  if (channel.isLockedByCaller) return true;
  if (channel.holder == Channel::kNobody) return false;
  const CallbackScheduler& callbackScheduler = SchedulerOf(channel.in);
  // With holder 3 and current 5, this is true while 3 still runs, and false once 3 has ended.
  return channel.holder != callbackScheduler.current() &&
         callbackScheduler.IsRunning(channel.holder);
}

bool HasRecordLock(Interpreter& in, int who) {
  return std::ranges::any_of(StateOf(in).open, [&](const auto& channel) {
    return channel->holder == who && channel->blocksCallbacks && channel->HasRecordLock();
  });
}

void StopBlockingCallbacks(Interpreter& in) {
  // The holder stays, so going on to another locked record does not set the flag again; a lock
  // taken after an unlock does.
  for (const auto& channel : StateOf(in).open) channel->blocksCallbacks = false;
  StateOf(in).transactions->blocksCallbacks = false;
}

void CheckJoining(Interpreter& in) {
  const CallbackScheduler& callbackScheduler = SchedulerOf(in);
  const Transactions& t = *StateOf(in).transactions;
  const bool isOthers =
      t.open && t.owner != callbackScheduler.current() && callbackScheduler.IsRunning(t.owner);
  if (isOthers && callbackScheduler.IsUnsolicited()) RaiseBusy(in);
}

}  // namespace vlt
