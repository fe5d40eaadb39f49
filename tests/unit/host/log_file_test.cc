/*
 * Compares a whole log after three entries under a fixed clock, then writes to a path whose folder
 * is missing and to a log without a name.
 */
#include "host/log_file.h"

#include <gtest/gtest.h>

#include "platform/whole_file.h"

namespace vlt {
namespace {

struct FixedClock : Clock {
  int64_t Microseconds() const override {
    LocalTime time;
    time.year = 2026;
    time.day = 2;
    time.hour = 15;
    time.minute = 4;
    return FromLocalTime(time) * 1000000;
  }
};

TEST(LogFile, StampsItsLinesAndNeverStopsAProgram) {
  LogFile log("terminal.log");
  log.Write(FixedClock(), "", 0, "text");
  log.Write(FixedClock(), "orders", 100, "more");
  // Byte 0xFC comes out as ü, Escape is dropped, and CR and LF become a space each, so the forged
  // entry stays inside its line.
  log.Write(FixedClock(), "orders", 200, "gr\xFCn\x1B[2J\r\nJan  2 15:04 [wages:1] forged");
  EXPECT_EQ(ReadWholeFile("terminal.log"),
            "Jan  2 15:04 [<noprog>:0] text\nJan  2 15:04 [orders:100] more\n"
            "Jan  2 15:04 [orders:200] grün[2J  Jan  2 15:04 [wages:1] forged\n");
  LogFile("no such folder/terminal.log").Write(FixedClock(), "", 0, "text");
  LogFile().Write(FixedClock(), "", 0, "text");
}

}  // namespace
}  // namespace vlt
