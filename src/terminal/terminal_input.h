// How a terminal reads: what a Typist types, or the lines of a Script.
#pragma once

#include "terminal/terminal_parts.h"

namespace vlt {

class Terminal::Input {
 public:
  explicit Input(Parts& parts) : parts_(parts) {}
  virtual ~Input() = default;
  Input(const Input&) = delete;

  virtual LineInput ReadLine(const LineRequest& request) = 0;
  virtual void EndLine() = 0;  // goes on behind the line on which somebody has typed
  virtual void MakeRoom() {}   // an event prints lines while somebody types
  virtual bool IsTypedAt(Point /*cell*/) const { return false; }
  virtual std::optional<uint8_t> ReadKey(int timeLimit) = 0;
  // The line that is being read, or the next one, ends with this value.
  virtual void PutEvent(int value) = 0;
  virtual void PutEventFirst(int value) = 0;
  virtual bool DropEvent(int value) = 0;
  virtual bool HasMore() const { return false; }  // besides what waits in the ring
  virtual void Attend(bool /*on*/) {}             // also while nobody reads
  // A program on another machine waits for a key that this terminal may have.
  virtual void TypeThere() {}
  // Ctrl+C was meant for the control with the focus.
  virtual bool CopiesInForm() { return false; }

 protected:
  enum class Waited { kKey, kTimeLimit, kEnd, kInterrupt, kInterruptKey };

  LineEditor StartLine(const LineRequest& request) const;
  // Takes what waits as if it were typed. True when that ended the line.
  bool TakeAhead(LineEditor& editor, LineInput& input);
  static int Milliseconds(int hundredths) {
    return hundredths < 0 ? WaitPoint::kForever : hundredths * 10;
  }

  Parts& parts_;
};

}  // namespace vlt
