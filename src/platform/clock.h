// What time it is: the calendar's, which people set, and one that only runs on.
#pragma once

#include <cstdint>

namespace vlt {

// Milliseconds since some moment in the past; never set back.
int64_t Ticks();
// The same, some milliseconds behind, for who asks with every record.
int64_t RecentTicks();

// Test support: while one exists, Ticks stands still but for what it is told, so that the same run does the same each
// time.
class TicksOfTest {
 public:
  TicksOfTest();
  ~TicksOfTest();
  void Pass(int64_t milliseconds);
};

// An interpreter reads the time from its clock, so that a test can tell it any.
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

// By the time zone of the user (TZ, or the system's).
LocalTime ToLocalTime(int64_t seconds);
int64_t FromLocalTime(const LocalTime& local);  // looks at the date and the time of day alone

// How far the zone lies west of UTC, without summer time.
int ZoneSecondsWest();

}  // namespace vlt
