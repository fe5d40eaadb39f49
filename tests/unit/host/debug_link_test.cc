// A program without a screen, and somebody who looks into it.
#include "host/debug_link.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <thread>

#include "platform/os_error.h"

namespace vlt {

class DebugLinkTest : public testing::Test {
 protected:
  static Socket Connect(int port) {
    for (int tries = 0; tries < 200; ++tries) {
      Socket socket = Socket::Connect(LookUp("127.0.0.1", port).front());
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
      if (socket.Failure() == 0) return socket;
    }
    return {};
  }
  static std::string Hear(Socket& socket) {
    std::string heard;
    for (int tries = 0; tries < 200 && !heard.ends_with("\r\n"); ++tries) {
      char bytes[1000];
      const std::optional<size_t> count = socket.Receive(bytes, sizeof bytes);
      if (count) heard.append(bytes, *count);
      if (!count) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return heard.substr(0, heard.find("\r\n"));
  }
  std::string Say(std::string_view line) {
    commands.Send(std::string(line) + "\r\n");
    return Hear(commands);
  }
  Socket commands, notices;
};

TEST_F(DebugLinkTest, StopsLooksAndGoesOn) {
  std::ofstream("night.bas") << "A$=\"yes\"\nREPEAT\nN=N+1\nUNTIL STOP_NOW\nPRINT \"over\"\n";
  const std::string program = std::string(getenv("VLT_BUILD")) + "/vltwin";
  FILE* run = popen((program + " '-E:;39021;39022' night.bas 2>&1 </dev/null").c_str(), "r");
  notices = Connect(39022);
  commands = Connect(39021);
  ASSERT_TRUE(commands.IsOpen() && notices.IsOpen());
  EXPECT_EQ(Say("resume"), "ok");
  EXPECT_EQ(Say("suspend"), "ok");
  EXPECT_EQ(Hear(notices), "suspended client");
  EXPECT_EQ(Say("var 0 A$"), "A$=\"yes\"\t");
  const std::string before = Say("var 0 N");
  EXPECT_EQ(Say("var 0 N"), before) << "it did not stand still";
  EXPECT_NE(Say("stack").find("night.bas"), std::string::npos);
  EXPECT_EQ(Say("nonsense"), "bad");
  EXPECT_EQ(Say("resume"), "ok");
  EXPECT_EQ(Hear(notices), "resumed client");
  EXPECT_EQ(Say("suspend"), "ok");
  EXPECT_EQ(Hear(notices), "suspended client");
  EXPECT_NE(Say("var 0 N"), before);
  EXPECT_EQ(Say("exit"), "ok");
  char byte;
  EXPECT_EQ(fread(&byte, 1, 1, run), 0u);
  pclose(run);
}

}  // namespace vlt
