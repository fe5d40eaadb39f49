// What the user and the system ask of the process from outside, as questions that the interpreter
// answers when it is ready. Signals belong to the process, so this state does too.
#pragma once

#include <atomic>

namespace vlt {

namespace signals_detail {
extern std::atomic<int> interrupts;
}

// From now on Ctrl+C is a wish and not the end. Whoever doesn't listen is ended by the seventh. A
// terminal that was taken over (console.h) is given back first whatever ends the process.
void CatchSignals();

// Asked by the statement loop before every statement.
inline bool InterruptPending() {
  return signals_detail::interrupts.load(std::memory_order_relaxed) != 0;
}
void RequestInterrupt();
void ClearInterrupt();
// Nothing but the key Ctrl+C asks for it, which copies while a person is in a field. Whatever else interrupts, such as
// an event that ends the program, is meant as it stands.
bool IsInterruptKey();
// So often Ctrl+C was pressed, whoever took it.
int InterruptsSoFar();

// Somebody wants the process to end, or its terminal is gone. Asking twice by signals ends it at once.
bool EndRequested();
void RequestEnd();
void EndByInterrupt();  // nobody has taken the Ctrl+C: it is such a wish
// Once all is closed: ends the process by the signal that asked for it, so that whoever started it sees
// that it was not done. Returns when there was none.
void EndAsRequested();

// The process ends a moment after the other end of this socket was closed, whatever it is busy with by then.
void EndWithPeer(int socket);

// One of the two has not been served yet: no statement should wait any longer.
inline bool SignalWaits() {
  return InterruptPending() || EndRequested();
}

// Every signal counts up this event (wait.h), unless another one has been named before.
void TellOfSignals(int event);
void StopTellingOfSignals(int event);

// While one lives, Ctrl+C is meant for another program.
class InterruptsIgnored {
 public:
  InterruptsIgnored();
  ~InterruptsIgnored();
  InterruptsIgnored(const InterruptsIgnored&) = delete;
  InterruptsIgnored& operator=(const InterruptsIgnored&) = delete;
};

// A process that is stopped keeps its locks, and others wait for them. While one of these lives, Ctrl+Z does
// not count yet.
class StopsHeldBack {
 public:
  StopsHeldBack();
  ~StopsHeldBack();
  StopsHeldBack(const StopsHeldBack&) = delete;
  StopsHeldBack& operator=(const StopsHeldBack&) = delete;
};
bool StopWaits();  // for the last of them

// For console.h. All of them run inside signal handlers.
struct TerminalHooks {
  void (*giveBack)() = nullptr;
  void (*takeAgain)(bool wasStopped) = nullptr;  // else it was given back for nothing
  void (*resized)() = nullptr;
};
void SetTerminalHooks(TerminalHooks hooks);

}  // namespace vlt
