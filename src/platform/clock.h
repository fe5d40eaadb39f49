// Wall-clock time, which people can set, and monotonic time.
#pragma once

#include <cstdint>

namespace vlt {

// Returns the milliseconds since some moment in the past. Monotonic: never set back.
int64_t Ticks();
// Returns the same with a delay of some milliseconds, but faster: for code that asks with every record.
int64_t RecentTicks();

// Test support: while an object of this class exists, Ticks changes only by Pass(), so that a test
// does the same at each run.
class TicksOfTest {
 public:
  TicksOfTest();
  ~TicksOfTest();
  void Pass(int64_t milliseconds);
};

// The interpreter reads the time from this class, so that tests can set it.
class Clock {
 public:
  virtual ~Clock() = default;
  virtual int64_t Microseconds() const;  // since 1970, UTC
  int64_t Seconds() const { return Microseconds() / 1000000; }
};

struct LocalTime {
  int year = 1970;
  int month = 1;  // from 1, as the day
  int day = 1;
  int hour = 0;
  int minute = 0;
  int second = 0;
  int weekday = 0;  // 0 for Sunday
  bool summerTime = false;
  int secondsEast = 0;  // of UTC, summer time included
};

// In the time zone of the user (TZ) or else of the system.
LocalTime ToLocalTime(int64_t seconds);
int64_t FromLocalTime(const LocalTime& local);  // uses only the date and the time of day

// Returns the offset of the time zone west of UTC, without summer time.
int ZoneSecondsWest();

}  // namespace vlt
