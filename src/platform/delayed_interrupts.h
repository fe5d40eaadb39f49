// Delays Ctrl+C during work that others wait for.
#pragma once

namespace vlt {

// While an object of this class exists, Ctrl+C (signals.h) takes effect after five seconds, or when
// the last of these objects is destroyed. Until then, the program doesn't notice it.
class InterruptsDelayed {
 public:
  InterruptsDelayed();
  ~InterruptsDelayed();
  InterruptsDelayed(const InterruptsDelayed&) = delete;
  InterruptsDelayed& operator=(const InterruptsDelayed&) = delete;
};

// Lets a delayed interrupt take effect now: the program waits for a user, or the interrupt comes from
// a debugger or an event that ends the run, and is meant for exactly this moment.
void DeliverInterrupts();
// Does the same for a Ctrl+C that has been delayed for long enough. Returns the milliseconds until
// then, or -1 if none is delayed.
int DeliverOldInterrupts();

}  // namespace vlt
