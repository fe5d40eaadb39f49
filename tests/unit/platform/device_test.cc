/*
 * Checks how port settings are parsed from text and how a Device passes bytes, with a
 * pseudo-terminal in place of real hardware. The test plays the far side of the line itself, so
 * what goes in at one end must come out unchanged at the other.
 */
#include "platform/device.h"

#include <gtest/gtest.h>
#include <pty.h>
#include <unistd.h>

#include "platform/os_error.h"

namespace vlt {
namespace {

TEST(Device, ReadsPortSettingsAsPeopleWriteThem) {
  struct Case {
    const char* text;
    int speed;
    char parity;
    int dataBits, stopBits;
    PortSettings::Flow flow;
  };
  using Flow = PortSettings::Flow;
  // Left-out fields take the values of 9600,N,8,1. A speed may be cut short: 96 gives 9600 and 11
  // gives 110.
  for (const Case& c :
       {Case{"96,N,8,1", 9600, 'N', 8, 1, Flow::kNone}, Case{"", 9600, 'N', 8, 1, Flow::kNone},
        Case{"19200,e,7,2,x ", 19200, 'E', 7, 2, Flow::kCharacters},
        Case{"11,O,7,2P", 110, 'O', 7, 2, Flow::kLines}}) {
    auto found = ParsePortSettings(c.text);
    ASSERT_TRUE(found) << c.text;
    EXPECT_EQ(found->speed, c.speed) << c.text;
    EXPECT_EQ(found->parity, c.parity) << c.text;
    EXPECT_EQ(found->dataBits, c.dataBits) << c.text;
    EXPECT_EQ(found->stopBits, c.stopBits) << c.text;
    EXPECT_EQ(found->flow, c.flow) << c.text;
  }
  for (const char* wrong : {"fast", "9600,Q,8,1", "9600,N,9,1", "9600,N,8,3", "9600,N,8,1,1"})
    EXPECT_FALSE(ParsePortSettings(wrong)) << wrong;
}

TEST(Device, PassesEveryByteAndNeverWaits) {
  int far, near;
  char device[64];
  ASSERT_EQ(openpty(&far, &near, device, nullptr, nullptr), 0);
  auto open = [&] { return File::Open(device, Access::kReadWrite, Sharing::kExclusive); };
  Device port(open(), PortSettings{});
  EXPECT_THROW(open(), OsError);
  EXPECT_EQ(port.ReadByte(), Device::kNothing);
  ASSERT_EQ(write(far, "\xFF\x03\r\n", 4), 4);
  // A terminal in its usual mode would take 3 as an interrupt and turn 13 into 10.
  for (int byte : {0xFF, 0x03, 13, 10, int{Device::kNothing}}) EXPECT_EQ(port.ReadByte(), byte);
  // Nobody reads the far end yet, so Write must return a partial count instead of waiting for
  // room.
  EXPECT_EQ(port.Write(std::string(600, '\n')), 512u);
  char bytes[1000];
  EXPECT_EQ(read(far, bytes, sizeof bytes), 512);
  close(far), close(near);
}

}  // namespace
}  // namespace vlt
