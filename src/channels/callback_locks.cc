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
  if (channel.holder == Channel::kNobody) channel.keepsOthersOut = true;
  channel.holder = SchedulerOf(channel.in).current();
}

void OnRecordUnlocked(Channel& channel) {
  channel.ReleaseRecordLock();
  if (std::exchange(channel.holder, Channel::kNobody) != Channel::kNobody)
    channel.in.host->DoorsOpen();
}

bool IsHeldForProgram(const Channel& channel) {
  if (channel.isLockedByCaller) return true;
  if (channel.holder == Channel::kNobody) return false;
  const CallbackScheduler& callbackScheduler = SchedulerOf(channel.in);
  return channel.holder != callbackScheduler.current() &&
         callbackScheduler.IsInside(channel.holder);
}

bool HoldsRecord(Interpreter& in, int who) {
  return std::ranges::any_of(StateOf(in).open, [&](const auto& channel) {
    return channel->holder == who && channel->keepsOthersOut && channel->HoldsRecord();
  });
}

void KeepNobodyOut(Interpreter& in) {
  for (const auto& channel : StateOf(in).open) channel->keepsOthersOut = false;
  StateOf(in).transactions->keepsOthersOut = false;
}

void CheckJoining(Interpreter& in) {
  const CallbackScheduler& callbackScheduler = SchedulerOf(in);
  const Transactions& t = *StateOf(in).transactions;
  const bool isOthers =
      t.open && t.owner != callbackScheduler.current() && callbackScheduler.IsInside(t.owner);
  if (isOthers && callbackScheduler.IsUnsolicited()) RaiseBusy(in);
}

}  // namespace vlt
