// A character terminal taken over for a full screen: single keys, no echo.
//
// The terminal is given back as it was at the end, when a signal ends or stops the process, and
// while a command of the user runs in it. Ctrl+C stays a signal (signals.h), so that it reaches a
// program that reads no keys.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

struct ConsoleSize {
  int columns = 0;
  int rows = 0;
};

// Only one can exist at a time: there is one terminal.
class Console {
 public:
  // Whether standard input and output are both a terminal. Without that there is no Console.
  static bool IsThere();

  // What the terminal is sent each time it is taken over and each time it is given back: at most
  // 200 bytes each, since a signal handler sends them too.
  Console(std::string_view greeting, std::string_view farewell);
  ~Console();
  Console(const Console&) = delete;
  Console& operator=(const Console&) = delete;

  // Around another program in the same terminal.
  void GiveBack();
  void TakeAgain();

  ConsoleSize Size() const;  // 0 by 0 where the terminal doesn't say
  // Once after each change of size, stop or TakeAgain: everything must be painted anew.
  bool TakeRepaintWish();

  static constexpr int kInput = 0;  // the descriptor to watch (wait.h)
  // The bytes that are there, waiting for the first at most that long; none when the time is over.
  std::string Read(int milliseconds = 0);
  bool IsGone() const { return gone_; }  // nobody is at the other end any more

  void Write(std::string_view bytes);

 private:
  bool gone_ = false;
};

}  // namespace vlt
