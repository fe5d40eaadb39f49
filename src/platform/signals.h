// Signals: requests from the user and the system, which the interpreter checks when it is ready.
// Signals belong to the process, so this state does, too.
#pragma once

#include <atomic>

namespace vlt {

namespace signals_detail {
extern std::atomic<int> interrupts;
}

// From now on, Ctrl+C only requests an interrupt. If the program doesn't react, the seventh Ctrl+C
// ends the process. Whatever ends it, a terminal that was taken over (console.h) is restored first.
void CatchSignals();

// The statement loop checks this before every statement.
inline bool InterruptPending() {
  return signals_detail::interrupts.load(std::memory_order_relaxed) != 0;
}
void RequestInterrupt();
void ClearInterrupt();
// Returns true if only the key Ctrl+C has requested the interrupt. In a field, that key copies.
// Other interrupts, such as an event that ends the program, are always meant as interrupts.
bool IsInterruptKey();
// Returns how often Ctrl+C was pressed so far, including those that were handled.
int InterruptsSoFar();

// Returns true if the process is asked to end, or if its terminal is gone. A second signal that
// asks for it ends the process at once.
bool EndRequested();
void RequestEnd();
void EndByInterrupt();  // turns a Ctrl+C that nothing has handled into such a request
// Call this when everything is closed. Ends the process by the signal that asked for it, so that
// the parent process sees that the work wasn't finished. Returns if there was no such signal.
void EndAsRequested();

// Ends the process soon after the peer of this socket has closed it, even if the process is busy then.
void EndWithPeer(int socket);

// Returns true if an interrupt or a request to end is pending: no statement should wait any longer.
inline bool SignalPending() {
  return InterruptPending() || EndRequested();
}

// Every signal raises this event (wait.h) from now on, unless another event is registered already.
void SetSignalEvent(int event);
void ClearSignalEvent(int event);

// While an object of this class exists, Ctrl+C is meant for another program.
class InterruptsIgnored {
 public:
  InterruptsIgnored();
  ~InterruptsIgnored();
  InterruptsIgnored(const InterruptsIgnored&) = delete;
  InterruptsIgnored& operator=(const InterruptsIgnored&) = delete;
};

// A stopped process keeps its locks, and others wait for them. While an object of this class
// exists, Ctrl+Z is delayed.
class StopsDelayed {
 public:
  StopsDelayed();
  ~StopsDelayed();
  StopsDelayed(const StopsDelayed&) = delete;
  StopsDelayed& operator=(const StopsDelayed&) = delete;
};
bool StopPending();  // true if a Ctrl+Z waits for the end of the last of these objects

// For console.h. All these functions run inside signal handlers.
struct TerminalHooks {
  void (*suspend)() = nullptr;
  void (*resume)(bool wasStopped) = nullptr;  // false: restored, but not stopped
  void (*resized)() = nullptr;
};
void SetTerminalHooks(TerminalHooks hooks);

}  // namespace vlt
