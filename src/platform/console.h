// Puts a character terminal into full-screen mode: single keys, no echo.
//
// The terminal is restored at the end, before a signal ends or stops the process, and while a
// command of the user runs in it. Ctrl+C stays a signal (signals.h), so that it reaches a program
// that reads no keys.
#pragma once

#include <string>
#include <string_view>

namespace vlt {

struct ConsoleSize {
  int columns = 0;
  int rows = 0;
};

enum class RepaintReason : char {
  kNone,
  kResized,
  kSuspended,  // restored for a moment, in which nobody has written to it
  kResumed,    // others may have written to it, as a shell does during a stop
};

// Connection between a character terminal and the interpreter: the console, or a port.
class TerminalLine {
 public:
  virtual ~TerminalLine() = default;

  virtual int Input() const = 0;   // the descriptor to watch (wait.h)
  virtual std::string Read() = 0;  // returns the bytes that are there
  virtual void Write(std::string_view bytes) = 0;
  virtual bool IsGone() const = 0;  // the terminal has closed the connection
  virtual void HangUp() {}          // the interpreter no longer needs the connection
  // True if Ctrl+C arrives as a signal. Otherwise it is noticed when it is read.
  virtual bool SendsSignals() const { return false; }
  // Returns true if another program receives what is typed there.
  virtual bool IsOthers() const { return false; }
  virtual void AwaitForeground() {}                   // call this before asking for a key
  virtual std::string Address() const { return {}; }  // network address of the terminal

  virtual ConsoleSize Size() const { return {}; }  // 0 by 0 if the terminal doesn't report it
  // Returns why everything must be painted again, and forgets it.
  virtual RepaintReason TakeRepaintReason() { return RepaintReason::kNone; }
  // Tells whether a picture fills the terminal. If so, the shell continues below it when the process stops.
  virtual void ShowsPicture(bool /*shows*/) {}
  // Call these before and after another program uses the terminal.
  virtual void Suspend() {}
  virtual void Resume() {}
};

// Only one object can exist at a time, since there is only one terminal.
class Console : public TerminalLine {
 public:
  // Returns true if standard input and output are a terminal that can do more than print lines.
  // Required for creating a Console.
  static bool IsThere();
  static bool IsDumb();  // a terminal that can only print lines, such as an editor's

  // `greeting` is sent each time the terminal is taken over, `farewell` each time it is restored.
  // Both have at most 200 bytes, since a signal handler sends them, too.
  Console(std::string_view greeting, std::string_view farewell);
  ~Console() override;
  Console(const Console&) = delete;
  Console& operator=(const Console&) = delete;

  void ShowsPicture(bool shows) override;
  void Suspend() override;
  void Resume() override;
  ConsoleSize Size() const override;
  RepaintReason TakeRepaintReason() override;

  int Input() const override { return 0; }
  std::string Read() override { return Read(0); }
  // Waits at most that long for the first byte.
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
