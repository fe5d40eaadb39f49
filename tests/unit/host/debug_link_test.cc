// Debugging a program without a screen through its debug link.
#include "host/debug_link.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <random>
#include <thread>

#include "platform/os_error.h"

namespace vlt {

// Runs the built program as a child process and checks how it answers over two TCP ports. Each
// test writes a small BASIC program to the working directory, starts it with popen, connects and
// sends "resume" to let it run. Commands and their answers share the socket `commands`, while
// `notices`, on the next port, hears of changes such as "suspended client". Since pclose waits for
// the child, a test first has to end it with "exit" or leave that to a signal.
class DebugLinkTest : public testing::Test {
 protected:
  // The child may not be listening yet, so failed attempts are repeated for at least 4 seconds.
  // After the last one the caller gets a Socket that was never connected.
  static Socket Connect(int port) {
    for (int tries = 0; tries < 200; ++tries) {
      Socket socket = Socket::Connect(LookUp("127.0.0.1", port).front());
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
      if (socket.Failure() == 0) return socket;
    }
    return {};
  }
  // Polls until the text ends with a line break or 200 tries are used up. From "a\r\nb\r\n" it
  // returns "a", and "b" is lost; with `whole` it returns "a\r\nb". Text without a line break
  // comes back complete.
  static std::string Hear(Socket& socket, bool whole = false) {
    std::string heard;
    for (int tries = 0; tries < 200 && !heard.ends_with("\r\n"); ++tries) {
      char bytes[1000];
      const std::optional<size_t> count = socket.Receive(bytes, sizeof bytes);
      if (count) heard.append(bytes, *count);
      if (!count) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return heard.substr(0, whole ? heard.rfind("\r\n") : heard.find("\r\n"));
  }
  // Sends 100,000 random lines. None of them lets the program continue.
  void MakeNoise() {
    constexpr std::string_view kBegins[] = {"var ",  "var 0 A", "var 99999999999 ",
                                            "stack", "x",       ""};
    std::mt19937 random(3);
    for (int round = 0; round < 1000; ++round) {
      std::string lines;
      for (int i = 0; i < 100; ++i) {
        lines += kBegins[random() % std::size(kBegins)];
        lines += '!';
        for (unsigned length = random() % 30; length > 0; --length)
          lines += static_cast<char>(random());
        lines += '\n';
      }
      notices.Send(lines);
      for (std::string_view rest = lines; !rest.empty();) {
        // Send may take only a part or nothing. Reading answers between the attempts keeps full
        // buffers from blocking both sides.
        rest.remove_prefix(commands.Send(rest).value_or(0));
        char answers[10000];
        commands.Receive(answers, sizeof answers);
      }
    }
  }
  std::string Say(std::string_view line) {
    commands.Send(std::string(line) + "\r\n");
    return Hear(commands);
  }
  // Several instances of this test may run on the same machine.
  const int port = 10'000 + getpid() % 10'000 * 2;
  // The quotes keep the shell from ending the command at a semicolon. The first port is even, so
  // pairs don't overlap halfway: process id 1234 gives 12468 and 12469.
  const std::string program = std::string(getenv("VLT_BUILD")) + "/vltwin '-E:;" +
                              std::to_string(port) + ";" + std::to_string(port + 1) + "'";
  Socket commands, notices;
};

TEST_F(DebugLinkTest, StopsLooksAndGoesOn) {
  std::ofstream("night.bas") << "A$=\"yes\"\nREPEAT\nN=N+1\nUNTIL STOP_NOW\nPRINT \"over\"\n";
  FILE* run = popen((program + " night.bas 2>&1 </dev/null").c_str(), "r");
  notices = Connect(port + 1);
  // A developer's browser may show a hostile page. It can send requests with words of its own, even
  // as the method, and choose bytes at the beginning of TLS.
  for (const char* begin : {"POST / HTTP/1.1\r\n\r\n", "resume / HTTP/1.1\r\n\r\n",
                            "var /0 HTTP/1.1\r\n\r\n", "\x16\x03\x01\n"}) {
    Socket page = Connect(port);
    page.Send(begin + std::string("resume\r\nexit\r\n"));
    EXPECT_EQ(Hear(page, true), "bad") << begin;
  }
  commands = Connect(port);
  ASSERT_TRUE(commands.IsOpen() && notices.IsOpen());
  EXPECT_EQ(Say("resume"), "ok");
  EXPECT_EQ(Say("resume"), "ok");  // once too often
  EXPECT_EQ(Hear(notices), "resumed client");
  EXPECT_EQ(Say("suspend"), "ok");
  EXPECT_EQ(Hear(notices), "suspended client");
  EXPECT_EQ(Say("var 0 A$"), "A$=\"yes\"\t");
  const std::string before = Say("var 0 N");
  EXPECT_EQ(Say("var 0 N"), before) << "it did not stand still";
  EXPECT_NE(Say("stack").find("night.bas"), std::string::npos);
  EXPECT_EQ(Say("nonsense"), "bad");
  MakeNoise();
  commands.Send("\nvar 0 A$\n");
  std::string last;
  for (int tries = 0; tries < 2000 && last != "A$=\"yes\"\t"; ++tries) {
    const std::string heard = Hear(commands, true);
    // Answers to the noise may still come first, so only the last line counts. Without a '\n',
    // npos + 1 is 0 and the whole text is taken.
    last = heard.substr(heard.rfind('\n') + 1);
  }
  EXPECT_EQ(last, "A$=\"yes\"\t");
  EXPECT_EQ(Say("resume"), "ok");
  EXPECT_EQ(Hear(notices), "resumed client");
  EXPECT_EQ(Say("suspend"), "ok");
  EXPECT_EQ(Hear(notices), "suspended client");
  EXPECT_NE(Say("var 0 N"), before);
  EXPECT_EQ(Say("step"), "ok");
  std::string told = Hear(notices, true);
  // The two notices may arrive together or one by one, and Hear stops at the first line break it
  // ends on.
  if (told == "resumed step") told += "\r\n" + Hear(notices, true);
  EXPECT_EQ(told, "resumed step\r\nsuspended step");
  EXPECT_EQ(Say("exit"), "ok");
  EXPECT_EQ(Hear(notices), "terminated");
  char byte;
  // End of file without a byte: the program printed neither "over" nor an error message.
  EXPECT_EQ(fread(&byte, 1, 1, run), 0u);
  pclose(run);
}

// A profiler asks repeatedly to find out which line takes the time.
TEST_F(DebugLinkTest, NamesTheLineThatRuns) {
  std::ofstream("slow.bas")
      << "REPEAT\nL=LEN(UPPER(DIM(20000000,\"a\")))\nN=N+1\nCALL \"quick\"\nM=M+N\n"
         "UNTIL STOP_NOW\n";
  std::ofstream("quick") << "EXIT\n";
  FILE* run = popen((program + " slow.bas 2>&1 </dev/null").c_str(), "r");
  commands = Connect(port);
  EXPECT_EQ(Say("resume"), "ok");
  Say("stack");  // the program may be starting
  int slow = 0;
  constexpr int kTimes = 20;
  for (int i = 0; i < kTimes; ++i) {
    std::this_thread::sleep_for(std::chrono::milliseconds(20 + i));  // while the slow line runs
    slow += Say("stack").starts_with("slow.bas;20|");
  }
  // At least 16 of the 20 answers must name the second line, which the stack calls 20.
  EXPECT_GT(slow, kTimes * 3 / 4);
  Say("suspend");
  for (int tries = 0; tries < 100 && Say("exit") == "ok"; ++tries)
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
  pclose(run);
}

TEST_F(DebugLinkTest, HoldsNobodyUpWhenNobodyIsThere) {
  std::ofstream("busy.bas") << "LOOP: GOTO LOOP\n";
  // `timeout` sends SIGINT after 5 seconds and SIGKILL 9 seconds later if the program still runs,
  // which would give another exit code than 124.
  const std::string timed = "timeout -s INT -k 9 5 " + program + " busy.bas";
  FILE* run = popen((timed + " >&2 </dev/null").c_str(), "r");
  commands = Connect(port);
  EXPECT_EQ(Say("resume"), "ok");
  commands.Close();
  constexpr int kInterrupted = 124;  // exit code of `timeout` if SIGINT was enough
  EXPECT_EQ(WEXITSTATUS(pclose(run)), kInterrupted);
}

}  // namespace vlt
