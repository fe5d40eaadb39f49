// Locks against callbacks: keeps the record that a program has locked by EXTRACT, and its transaction, from callbacks
// that interrupt the program (platform/callback_scheduler.h). What a callback leaves locked or open when it ends
// belongs to nobody.
#pragma once

#include "channels/channel.h"

namespace vlt {

// Call this when EXTRACT or WRITE LOCK has locked a record. The lock belongs to the running callback, or to the program
// itself.
void OnRecordLocked(Channel& channel);
// Unlocks the channel's record, if it has one. Callbacks that were held back for that can run then.
void OnRecordUnlocked(Channel& channel);
// Returns true if the channel's record is locked by code that the running callback has interrupted, on this machine or
// on that of the caller. EXTRACT doesn't give the record to the callback, and waiting would not help.
bool IsHeldForProgram(const Channel& channel);

// For the functions of ChannelPort with these names
bool HasRecordLock(Interpreter& in, int who);
void StopBlockingCallbacks(Interpreter& in);

// Call this before a change that would become a part of the open transaction. Raises Error::Busy if the transaction
// belongs to interrupted code, and the running callback serves another program or client without being awaited
// (CallbackScheduler::IsUnsolicited): that one gets an answer, which TRANSACTION RESTORE would make untrue.
void CheckJoining(Interpreter& in);

}  // namespace vlt
