/*
 * Notes in each channel who holds something there, and tells whether that concerns others.
 * NoteHold and LetGo set and clear the holder; a new hold starts with keepsOthersOut set, until
 * KeepNobodyOut clears that for the open channels and the transactions. HoldsRecord counts a
 * channel only while it is set.
 */
#include "channels/visits.h"

#include <algorithm>

#include "channels/state.h"
#include "channels/transactions.h"
#include "core/ports.h"
#include "core/waiting.h"

namespace vlt {

static Visitors& VisitorsOf(Interpreter& in) {
  return in.host->waitPoint().visitors();
}

void NoteHold(Channel& channel) {
  // Who goes from one record to the next has held something all the time.
  if (channel.holder == Channel::kNobody) channel.keepsOthersOut = true;
  channel.holder = VisitorsOf(channel.in).current();
}

void LetGo(Channel& channel) {
  channel.ReleaseRecordLock();
  // The exchange lets DoorsOpen run once for a hold, however often this is called.
  if (std::exchange(channel.holder, Channel::kNobody) != Channel::kNobody)
    channel.in.host->DoorsOpen();
}

bool IsHeldForProgram(const Channel& channel) {
  if (channel.isVisitorsThere) return true;
  if (channel.holder == Channel::kNobody) return false;
  const Visitors& visitors = VisitorsOf(channel.in);
  // A holder who is no longer inside does not count.
  return channel.holder != visitors.current() && visitors.IsInside(channel.holder);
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
  const Visitors& visitors = VisitorsOf(in);
  const Transactions& t = *StateOf(in).transactions;
  // One's own transaction, or one whose owner is no longer inside, is no obstacle.
  const bool isOthers = t.open && t.owner != visitors.current() && visitors.IsInside(t.owner);
  if (isOthers && visitors.IsStranger()) GiveUpWaiting(in);
}

}  // namespace vlt
