// What the built-in functions keep between calls.
#pragma once

#include <memory>

#include "base/clock.h"
#include "base/random.h"
#include "base/text.h"
#include "core/interpreter.h"
#include "platform/clock.h"

namespace vlt {

struct BuiltinsState {
  // What UPPER, LOWER and TRANSFORM map bytes with; DEF sets them.
  ByteTable upper = kUpperCase;
  ByteTable lower = kLowerCase;
  ByteTable plain = kWithoutAccents;

  std::unique_ptr<Clock> clock = std::make_unique<Clock>();
  ProgramClock programClock;
  int timerStart = 0;  // of TIMER, in milliseconds of the day
  Random random;
};

MachineTime Now(const BuiltinsState& state);
inline int TimeOfDayMs(const BuiltinsState& state) {
  return state.programClock.TimeOfDayMs(Now(state));
}
inline int Today(const BuiltinsState& state) {
  return state.programClock.Today(Now(state));
}

// A fraction below 1 with eight decimal places.
Number RandomFraction(Random& random);

}  // namespace vlt
