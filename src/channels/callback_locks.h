// What a program keeps from the visitors who come in its midst (platform/callback_scheduler.h): the record that it has extracted,
// and its transaction. What a visitor leaves when he goes is nobody's.
#pragma once

#include "channels/channel.h"

namespace vlt {

// By EXTRACT or WRITE LOCK: whose code is running has the record now.
void OnRecordLocked(Channel& channel);
// The record is free. Somebody may stand outside for just that.
void OnRecordUnlocked(Channel& channel);
// A program that this visitor has interrupted has the channel's record. EXTRACT doesn't give it to him, and waiting
// would not help.
bool IsHeldForProgram(const Channel& channel);

// What the port is asked for whoever wants to come in.
bool HoldsRecord(Interpreter& in, int who);
void KeepNobodyOut(Interpreter& in);

// Before a change that would go into an open transaction. Of that of a program a stranger is no part: he gets an
// answer, and RESTORE would make it untrue.
void CheckJoining(Interpreter& in);

}  // namespace vlt
