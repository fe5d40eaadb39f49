// The interpreter in a real terminal: tmux types the keys and shows the screen.
#include <gtest/gtest.h>

#include <array>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <string>
#include <thread>

namespace vlt {
namespace {

class RealTerminal : public testing::Test {
 protected:
  ~RealTerminal() override { Tmux("kill-server"); }

  static std::string Root() {
    const char* root = std::getenv("VLT_ROOT");
    return root ? root : ".";
  }

  std::string Tmux(const std::string& command) {
    std::string output;
    std::string line = "tmux -L " + socket_ + " -f /dev/null " + command + " 2>&1";
    FILE* pipe = popen(line.c_str(), "r");
    std::array<char, 4096> bytes;
    while (size_t n = fread(bytes.data(), 1, bytes.size(), pipe)) output.append(bytes.data(), n);
    pclose(pipe);
    return output;
  }
  void Start(const std::string& program) {
    Tmux("new-session -d -x 80 -y 25 'LC_ALL=C.UTF-8 " + Root() + "/build/vltwin " + program +
         "; echo ended; sleep 60'");
  }
  void Type(const std::string& keys) { Tmux("send-keys " + keys); }
  std::string Screen() { return Tmux("capture-pane -p"); }
  // The screen as soon as it shows this text.
  std::string Await(const std::string& text) {
    std::string screen;
    for (int tries = 0; tries < 400; ++tries) {
      screen = Screen();
      if (screen.find(text) != screen.npos) return screen;
      std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    ADD_FAILURE() << "never shown: " << text << "\n" << screen;
    return screen;
  }

 private:
  std::string socket_ =
      "vlt" + std::to_string(std::chrono::steady_clock::now().time_since_epoch().count());
};

TEST_F(RealTerminal, TakesAnOrder) {
  Start(Root() + "/examples/order_entry.bas");
  std::string form = Await("F4 Leave");
  Type("F2");
  Await("Eriksson AB");
  Type("Down Down Enter");
  Await("Customer  Clarke and Daughter");
  std::string again = Screen();
  EXPECT_EQ(again.find("Eriksson"), again.npos);
  Type("Enter 31122026 Enter");
  Await("Delivery  31-12-2026");
  Type("'Oak table' Enter 12 Enter 149.5 Enter Enter");
  std::string covered = Await("Save this order? (Y/N)");
  EXPECT_NE(covered.find("│ Oak table     ┌─────────────Save─────────────┐ 1,794.00      │"),
            covered.npos)
      << covered;
  Type("Y Enter");
  Await("Order 1002");
  Type("F4");
  Await("Good-bye\nended");
}

TEST_F(RealTerminal, WaitsAsLongAsAProgramSays) {
  std::ofstream("limit.bas") << "PRINT \"Name: \",\n"
                                "INPUT (0,TIM=.5,ERR=LATE)A$\n"
                                "LATE: PRINT \" too late\",ERR\n"
                                "PRINT \"Working ...\",\n"
                                "REPEAT\n"
                                "UNTIL 0\n";
  Start("limit.bas");
  Await("Name:  too late 0");
  Await("Working ...");  // shown while the program runs on
  Type("C-c");
  Await("ended");
}

TEST_F(RealTerminal, RemembersCommands) {
  Start("");
  Await("->");
  Type("'PRINT 1+1' Enter Up");
  Await("->PRINT 1+1\n 2\n->PRINT 1+1");
  Type("BSpace 5 Enter");
  Await("->PRINT 1+5\n 6\n->");
  Type("QUIT Enter");
  Await("->QUIT\nended");
}

}  // namespace
}  // namespace vlt
