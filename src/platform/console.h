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

enum class RepaintWish : char {
  kNone,
  kResized,
  kGivenBack,  // for a moment; nobody has written on it
  kTakenAgain,  // others may have written on the terminal, as a shell does while the process is stopped
};

// What lies between a character terminal and the interpreter: the console, or a port.
class TerminalLine {
 public:
  virtual ~TerminalLine() = default;

  virtual int Input() const = 0;   // the descriptor to watch (wait.h)
  virtual std::string Read() = 0;  // the bytes that are there
  virtual void Write(std::string_view bytes) = 0;
  virtual bool IsGone() const = 0;  // nobody is at the other end any more
  virtual void HangUp() {}          // it has no more use for us; who has it may still ask
  // For Ctrl+C; else that is known when it is read.
  virtual bool SendsSignals() const { return false; }
  // What is typed there is meant for another program.
  virtual bool IsOthers() const { return false; }
  virtual void AwaitForeground() {}                   // somebody is asked for a key there
  virtual std::string Address() const { return {}; }  // of the machine there, in a network

  virtual ConsoleSize Size() const { return {}; }  // 0 by 0 where the terminal doesn't say
  // Why everything must be painted anew; told once.
  virtual RepaintWish TakeRepaintWish() { return RepaintWish::kNone; }
  // Whether there is a picture on the whole terminal: whoever stops the process goes on below it.
  virtual void ShowsPicture(bool /*shows*/) {}
  // Around another program in the same terminal.
  virtual void GiveBack() {}
  virtual void TakeAgain() {}
};

// Only one can exist at a time: there is one terminal.
class Console : public TerminalLine {
 public:
  // Whether standard input and output are both a terminal that takes more than lines. Without that there is no
  // Console.
  static bool IsThere();
  static bool IsDumb();  // somebody types there, but it takes lines alone, such as an editor's

  // What the terminal is sent each time it is taken over and each time it is given back: at most
  // 200 bytes each, since a signal handler sends them too.
  Console(std::string_view greeting, std::string_view farewell);
  ~Console() override;
  Console(const Console&) = delete;
  Console& operator=(const Console&) = delete;

  void ShowsPicture(bool shows) override;
  void GiveBack() override;
  void TakeAgain() override;
  ConsoleSize Size() const override;
  RepaintWish TakeRepaintWish() override;

  int Input() const override { return 0; }
  std::string Read() override { return Read(0); }
  // The same, waiting for the first byte at most that long.
  std::string Read(int milliseconds);
  void Write(std::string_view bytes) override;
  bool IsGone() const override { return gone_; }
  bool SendsSignals() const override;
  bool IsOthers() const override;
  void AwaitForeground() override;

 private:
  bool gone_ = false;
};

}  // namespace vlt
