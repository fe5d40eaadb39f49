// LOCK and UNLOCK: exclusive use of a whole file.
#include <algorithm>

#include "channels/callback_locks.h"
#include "channels/side_effects.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "channels/trigger.h"
#include "core/waiting.h"

namespace vlt {
namespace {

// Returns true if another channel of this interpreter has the same keyed file open.
bool IsOpenTwice(Interpreter& in, const Channel& channel) {
  if (!channel.kind.IsKeyedFile()) return false;
  return std::ranges::count(StateOf(in).open, channel.path,
                            [](const auto& open) { return open->path; }) > 1;
}

void LockStatement(Interpreter& in, Cursor& c) {
  if (c.At(Token::On) || c.At(Token::Off)) {
    StateOf(in).locksReads = c.Take() == Token::On;
    return;
  }
  if (OnlyLabelIsLeft(in, c, Label::kPostLock)) return;
  if (!ReadChannelClause(in, c, Token::Lock)) return;
  Channel& channel = LiveChannel(in, CurrentRequest(in));
  if (channel.exclusive) return;
  if (channel.number == 0 || IsOpenTwice(in, channel)) RaiseBusy(in);  // no use in waiting
  OnRecordUnlocked(channel);
  if (RunLabelBefore(in, channel, Label::kPreLock)) {
    channel.exclusive = true;
    return;
  }
  RunOrRetryWhileBusy(in, [&] {
    if (!LiveChannel(in, CurrentRequest(in)).TryLockExclusive()) RaiseError(in, Error::Busy);
  });
  channel.exclusive = true;
  RunLabelAfter(in, channel, Label::kPostLock);
}

void UnlockStatement(Interpreter& in, Cursor& c) {
  if (OnlyLabelIsLeft(in, c, Label::kPostUnlock)) return;
  if (!ReadChannelClause(in, c, Token::Unlock)) return;
  Channel& channel = LiveChannel(in, CurrentRequest(in));
  if (!channel.trigger.empty()) {
    OnRecordUnlocked(channel);
    if (RunTrigger(in, channel, Label::kPreUnlock)) {
      channel.exclusive = false;
      return;
    }
    LiveChannel(in, CurrentRequest(in));
  }
  if (channel.kind.isPrivate) return;
  if (!channel.kind.unlocksAnyTime && (!channel.exclusive || channel.purgedAtOpen))
    RaiseErrorWithHint(
        in, Error::Channel,
        "LOCK has not locked this file; the next READ unlocks the record of an EXTRACT");
  OnRecordUnlocked(channel);
  channel.UnlockExclusive();
  channel.exclusive = false;
  RunLabelAfter(in, channel, Label::kPostUnlock);
}

}  // namespace

void RegisterLockStatements(Interpreter& in) {
  in.handlers.Set(Token::Lock, LockStatement);
  in.handlers.Set(Token::Unlock, UnlockStatement);
}

}  // namespace vlt
