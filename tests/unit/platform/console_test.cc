#include "platform/console.h"

#include <gtest/gtest.h>
#include <poll.h>
#include <pty.h>
#include <signal.h>
#include <sys/wait.h>
#include <termios.h>
#include <unistd.h>

#include "platform/signals.h"

namespace vlt {
namespace {

// A process with a terminal of its own. The test types and reads like a user.
class AtTerminal {
 public:
  template <typename Work>
  explicit AtTerminal(Work work) {
    winsize size = {25, 80, 0, 0};
    process_ = forkpty(&side_, nullptr, nullptr, &size);
    if (process_ == 0) {
      work();
      _exit(0);
    }
  }
  ~AtTerminal() { close(side_); }

  // Returns the output of the process up to the expected text.
  std::string See(std::string_view text) {
    std::string seen;
    pollfd output = {side_, POLLIN, 0};
    char bytes[256];
    while (seen.find(text) == seen.npos && poll(&output, 1, 5000) > 0) {
      ssize_t n = read(side_, bytes, sizeof bytes);
      if (n <= 0) break;
      seen.append(bytes, n);
    }
    return seen;
  }
  void Type(std::string_view keys) {
    EXPECT_EQ(write(side_, keys.data(), keys.size()), static_cast<ssize_t>(keys.size()));
  }
  void Resize(unsigned short columns) {
    winsize size = {25, columns, 0, 0};
    ioctl(side_, TIOCSWINSZ, &size);
  }
  void Signal(int signal) { kill(process_, signal); }
  bool Echoes() {
    termios mode;
    return tcgetattr(side_, &mode) == 0 && (mode.c_lflag & ECHO) && (mode.c_lflag & ICANON);
  }
  int End() {
    int status = 0;
    for (int tries = 500; waitpid(process_, &status, WNOHANG) == 0; --tries) {
      if (tries == 0) kill(process_, SIGKILL);
      usleep(10000);
    }
    return WIFSIGNALED(status) ? -WTERMSIG(status) : WEXITSTATUS(status);
  }

 private:
  int side_ = -1;
  pid_t process_ = 0;
};

// Shows each key in brackets, and other events, until "q".
void ShowKeys() {
  Console console("<in>", "<out>");
  for (std::string keys; keys != "q" && !console.IsGone();) {
    const RepaintReason wish = console.TakeRepaintReason();
    if (wish == RepaintReason::kSuspended)
      console.Write("as it was;");
    else if (wish != RepaintReason::kNone)
      console.Write("paint" + std::to_string(console.Size().columns) + ";");
    if (InterruptPending()) console.Write("break;"), ClearInterrupt();
    keys = console.Read(50);
    if (keys == "!") abort();
    if (!keys.empty()) console.Write("[" + keys + "]");
  }
}

TEST(Console, GivesSingleKeysAndTheTerminalBack) {
  AtTerminal user(ShowKeys);
  EXPECT_EQ(user.See(";"), "<in>paint80;");
  EXPECT_FALSE(user.Echoes());
  user.Type("\r");
  EXPECT_EQ(user.See("]"), "[\r]");
  user.Type("\x13\x11\x16");  // Ctrl+S, Ctrl+Q, Ctrl+V
  EXPECT_EQ(user.See("]"), "[\x13\x11\x16]");
  user.Type("\x03");
  EXPECT_EQ(user.See(";"), "break;");
  user.Resize(132);
  EXPECT_EQ(user.See(";"), "paint132;");
  user.Type("q");
  EXPECT_EQ(user.See("<out>"), "[q]<out>");
  EXPECT_EQ(user.End(), 0);
}

TEST(Console, GivesTheTerminalBackWhateverEndsOrStopsIt) {
  for (int signal : {SIGSEGV, SIGFPE, SIGABRT}) {
    AtTerminal user(ShowKeys);
    user.See(";");
    signal == SIGABRT ? user.Type("!") : user.Signal(signal);
    EXPECT_EQ(user.See("<out>"), "<out>");
    EXPECT_EQ(user.End(), -signal);
    EXPECT_TRUE(user.Echoes());
  }
  AtTerminal user(ShowKeys);
  user.See(";");
  user.Type("\x1C");  // Ctrl+4 or Ctrl+\, an ordinary key
  EXPECT_EQ(user.See("]"), "[\x1C]");
  // There is no shell that could continue a stopped process, so it doesn't stop.
  user.Type("\x1A");
  EXPECT_EQ(user.See(";"), "<out><in>as it was;");
  EXPECT_FALSE(user.Echoes());
  user.Signal(SIGTERM);  // a request that this program doesn't follow
  user.Type("x");
  EXPECT_EQ(user.See("]"), "[x]");
  user.Signal(SIGTERM);
  user.See("<out>");
  EXPECT_EQ(user.End(), -SIGTERM);
}

}  // namespace
}  // namespace vlt
