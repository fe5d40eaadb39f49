// How a terminal reads input: from the user (KeyboardInput), or from the lines of a script (Script).
#pragma once

#include "terminal/terminal_parts.h"

namespace vlt {

class Terminal::Input {
 public:
  explicit Input(Parts& parts) : parts_(parts) {}
  virtual ~Input() = default;
  Input(const Input&) = delete;

  virtual LineInput ReadLine(const LineRequest& request) = 0;
  virtual void EndLine() = 0;  // moves the cursor to the next line after the user's input
  virtual void MakeRoom() {}   // an event handler prints while the user types
  virtual bool IsTypedAt(Point /*cell*/) const { return false; }
  virtual std::optional<uint8_t> ReadKey(int timeLimit) = 0;
  // Ends the current or next input line with this value.
  virtual void PutEvent(int value) = 0;
  virtual void PutEventFirst(int value) = 0;
  virtual bool DropEvent(int value) = 0;
  virtual bool HasMore() const { return false; }  // in addition to the ring
  virtual void Attend(bool /*on*/) {}             // also reports input while no read is in progress
  // A program on another machine waits for a key from this terminal.
  virtual void TypeThere() {}
  // Returns true if the control with the focus has used Ctrl+C to copy.
  virtual bool CopiesInForm() { return false; }

 protected:
  enum class Waited { kKey, kTimeLimit, kEnd, kInterrupt, kInterruptKey };

  LineEditor StartLine(const LineRequest& request) const;
  // Takes type-ahead as if typed. Returns true if it has ended the line.
  bool TakeAhead(LineEditor& editor, LineInput& input);
  static int Milliseconds(int hundredths) {
    return hundredths < 0 ? WaitPoint::kForever : hundredths * 10;
  }

  Parts& parts_;
};

}  // namespace vlt
