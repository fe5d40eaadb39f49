#include "platform/clock.h"

#include <time.h>

namespace vlt {

static int64_t Milliseconds(clockid_t clock) {
  timespec now;
  clock_gettime(clock, &now);
  return now.tv_sec * int64_t{1000} + now.tv_nsec / 1000000;
}

static int64_t ticksOfTest = 0;  // 0: no test is running

int64_t Ticks() {
  return ticksOfTest ? ticksOfTest : Milliseconds(CLOCK_MONOTONIC);
}

int64_t RecentTicks() {
  return Milliseconds(CLOCK_MONOTONIC_COARSE);
}

TicksOfTest::TicksOfTest() {
  ticksOfTest = Ticks();
}

TicksOfTest::~TicksOfTest() {
  ticksOfTest = 0;
}

void TicksOfTest::Pass(int64_t milliseconds) {
  ticksOfTest += milliseconds;
}

int64_t Clock::Microseconds() const {
  timespec now;
  clock_gettime(CLOCK_REALTIME, &now);
  return now.tv_sec * int64_t{1000000} + now.tv_nsec / 1000;
}

LocalTime ToLocalTime(int64_t seconds) {
  time_t time = seconds;
  tm parts;
  localtime_r(&time, &parts);
  return {parts.tm_year + 1900, parts.tm_mon + 1,   parts.tm_mday,
          parts.tm_hour,        parts.tm_min,       parts.tm_sec,
          parts.tm_wday,        parts.tm_isdst > 0, static_cast<int>(parts.tm_gmtoff)};
}

int64_t FromLocalTime(const LocalTime& local) {
  tm parts = {};
  parts.tm_year = local.year - 1900;
  parts.tm_mon = local.month - 1;
  parts.tm_mday = local.day;
  parts.tm_hour = local.hour;
  parts.tm_min = local.minute;
  parts.tm_sec = local.second;
  parts.tm_isdst = -1;
  return mktime(&parts);
}

int ZoneSecondsWest() {
  tzset();
  return static_cast<int>(timezone);
}

}  // namespace vlt
