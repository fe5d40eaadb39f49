// How a statement waits for something outside the program, and what ends the wait.
//
// It waits by HostPort::WaitFor or WaitForDescriptor, and therefore at the wait point
// (platform/wait.h), where timers, windows and sockets are served. Something that others have
// locked is retried about 50 times a second, until the timeout of RETRY=, TIM= or the parameter WT
// ends: Attempt::MayWait decides before each retry. For a retry, the statement begins again, or it
// waits where it is (RetryWhileBusy).
#pragma once

#include "core/interpreter.h"
#include "platform/wait.h"

namespace vlt {

// The only place where Ctrl+C and requests to end the process reach the interpreter. The statement
// loop serves them next. Returns false if there were none.
bool TakeSignals(Interpreter& in);
// Logs the request to end the process, with the program's current line. Only the first call does
// so.
void LogRequestToEnd(Interpreter& in);
// Value of the parameter 'XT' after QUIT: a window then doesn't wait until the user has read it.
inline constexpr int kEndsAtOnce = 2;
void EndInterpreter(Interpreter& in);  // ends it after the running statement
// The method of an event has ended the whole program, while a statement of the program may be
// waiting. Interrupts that wait.
void EndWaitingRun(Interpreter& in);

// Returns true if something is pending that may end the program.
bool IsInterrupted(const Interpreter& in);

// Raises Error::Busy without another retry, whatever time is left.
[[noreturn]] void RaiseBusy(Interpreter& in);

// Raises the error for the end of input. There will be no further answer, so the statement doesn't
// ask again, whatever its ERR= says.
[[noreturn]] void RaiseEndOfInput(Interpreter& in);

// An error has reached the running statement from a program or function that it called.
void ReachStatement(Interpreter& in, Error error);
// Prevents a retry of this statement because of Error::Busy: the program that it called would do
// its work twice.
void ForbidRetry(Interpreter& in, Error error);

// Repeats `work` while something is busy, for a statement that must wait where it is. An
// interruption is served first. After it, the statement continues with its retry state, or gives up
// with Error::Busy where that isn't possible.
enum class WhenInterrupted { kBeginAgain, kGiveUp };
void RetryWhileBusy(Interpreter& in, Callable work,
                    WhenInterrupted then = WhenInterrupted::kBeginAgain);

// Waits until the descriptor can be read or written. Returns false on a timeout, or if a signal is
// pending.
bool WaitForDescriptor(Interpreter& in, Watched descriptor, int hundredths);

}  // namespace vlt
