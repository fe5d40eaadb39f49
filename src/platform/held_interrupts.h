// Ctrl+C in the midst of work that others wait for.
#pragma once

namespace vlt {

// While one lives, Ctrl+C (signals.h) counts five seconds later, or when the last of them goes. Until then it is as if
// nobody had pressed it.
class InterruptsHeldBack {
 public:
  InterruptsHeldBack();
  ~InterruptsHeldBack();
  InterruptsHeldBack(const InterruptsHeldBack&) = delete;
  InterruptsHeldBack& operator=(const InterruptsHeldBack&) = delete;
};

// What has come so far counts: the program waits for a person, or whoever interrupts it means that very moment.
void LetInterruptsThrough();
// The same for one that has waited for long enough. Gives the milliseconds until then; -1: none waits.
int LetOldInterruptsThrough();

}  // namespace vlt
