// How a statement waits for something outside the program, and what ends that.
//
// It waits by HostPort::WaitFor or WaitForDescriptor and so at the wait point (platform/wait.h), where timers,
// windows and sockets live on. What somebody else uses is looked at again and again, some 50 times a second, for as
// long as RETRY=, TIM= or the parameter WT says: Attempt::MayWait is asked before each look. For that the statement
// begins anew, or waits where it is (RetryWhileBusy).
#pragma once

#include "core/interpreter.h"
#include "platform/wait.h"

namespace vlt {

// The one place where Ctrl-C and the wish that the process may end reach the interpreter: the
// statement loop serves them next. False when there was neither.
bool TakeSignals(Interpreter& in);
// Once, with the line where the program is.
void LogRequestToEnd(Interpreter& in);
// Parameter 'XT' behind QUIT: a window waits for no reader then.
inline constexpr int kEndsAtOnce = 2;
void EndInterpreter(Interpreter& in);  // after the running statement
// An event's method has ended the whole program, while a statement of that may wait for somebody.
void EndWaitingRun(Interpreter& in);

// Something waits to be served that may end the program.
bool IsInterrupted(const Interpreter& in);

// Error::Busy for good: the waiting is over.
[[noreturn]] void RaiseBusy(Interpreter& in);

// The end of what people type. Nobody will answer any more: the statement does not ask again, whatever its ERR= says.
[[noreturn]] void RaiseEndOfInput(Interpreter& in);

// An error has come up to the running statement out of a program or function that it called.
void ReachStatement(Interpreter& in, Error error);
// Such a statement is not tried again: what the program has done would be done twice.
void ForbidRetry(Interpreter& in, Error error);

// Work that is done again by itself while something is busy, where the statement waits in its midst. An interruption
// is served before that: the statement takes up what it has half done, or ends where that cannot be.
enum class WhenInterrupted { kBeginAgain, kGiveUp };
void RetryWhileBusy(Interpreter& in, Callable work,
                    WhenInterrupted then = WhenInterrupted::kBeginAgain);

// Until it can be read, or written; false when the time is over or a signal waits to be served.
bool WaitForDescriptor(Interpreter& in, Watched descriptor, int hundredths);

}  // namespace vlt
