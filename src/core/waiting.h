// How a statement waits for something outside the program, and what ends that.
//
// It waits by HostPort::WaitFor or WaitForDescriptor and so at the wait point (platform/wait.h), where timers,
// windows and sockets live on. What somebody else uses is no reason to wait there: Error::Busy runs the
// statement again a second later, as often as TIM= or the parameter WT says.
#pragma once

#include <functional>

#include "core/interpreter.h"
#include "platform/wait.h"

namespace vlt {

// The one place where Ctrl-C and the wish that the process may end reach the interpreter: the
// statement loop serves them next. False when there was neither.
bool TakeSignals(Interpreter& in);
// Parameter 'XT' behind QUIT: a window waits for no reader then.
inline constexpr int kEndsAtOnce = 2;
void EndInterpreter(Interpreter& in);  // after the running statement
// An event's method has ended the whole program, while a statement of that may wait for somebody.
void EndWaitingRun(Interpreter& in);

// Something waits to be served that may end the program.
bool IsInterrupted(const Interpreter& in);

// Error::Busy for good: the waiting is over.
[[noreturn]] void GiveUpWaiting(Interpreter& in);

// An error has come up to the running statement out of a program or function that it called.
void ReachStatement(Interpreter& in, Error error);
// Such a statement is not tried again: what the program has done would be done twice.
void DontTryAgain(Interpreter& in, Error error);

// Work that is done again by itself while something is busy, for a statement that cannot begin anew. An
// interruption, which would be served before that, ends the waiting; with `canBeginAnew` it is served, and the
// statement runs again.
void Insist(Interpreter& in, const std::function<void()>& work, bool canBeginAnew = false);

// Until it can be read, or written; false when the time is over or a signal waits to be served.
bool WaitForDescriptor(Interpreter& in, Watched descriptor, int hundredths);

}  // namespace vlt
