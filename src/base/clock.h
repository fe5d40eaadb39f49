// The clock that a program sees: the machine's local time plus two offsets, so that a program can
// set its date and time without changing the machine's.
#pragma once

#include <cstdint>

#include "base/number.h"

namespace vlt {

constexpr int kDayMs = 86400000;

// Reading of the machine's clock.
struct MachineTime {
  int dayNumber = 0;  // see calendar.h
  int msOfDay = 0;
};

class ProgramClock {
 public:
  int TimeOfDayMs(MachineTime now) const {
    int ms = now.msOfDay + offsetMs_;
    return ms >= kDayMs ? ms - kDayMs : ms < 0 ? ms + kDayMs : ms;
  }

  int Today(MachineTime now) const {
    int ms = now.msOfDay + offsetMs_;
    return now.dayNumber + offsetDays_ + (ms >= kDayMs ? 1 : ms < 0 ? -1 : 0);
  }

  // secondOfDay: 0 to 86400, where 86400 is midnight at the end of today.
  void SetTime(MachineTime now, int secondOfDay) {
    int64_t offset = int64_t{offsetMs_} + secondOfDay * int64_t{1000} - TimeOfDayMs(now);
    for (; offset > kDayMs; offset -= kDayMs) ++offsetDays_;
    for (; offset < -kDayMs; offset += kDayMs) --offsetDays_;
    offsetMs_ = static_cast<int>(offset);
  }

  void SetDate(MachineTime now, int dayNumber) { offsetDays_ += dayNumber - Today(now); }
  void Reset() { *this = {}; }

 private:
  int offsetMs_ = 0;  // at most a day, positive or negative
  int offsetDays_ = 0;
};

// Returns the time of day in hours, with six decimal places.
inline Number HoursOfDay(int msOfDay) {
  return {int64_t{msOfDay} * 10 / 36, 6};
}

}  // namespace vlt
