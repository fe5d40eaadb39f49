// Reads the input of a tty or port and puts it into the ring as keys.
#pragma once

#include <functional>

#include "platform/console.h"
#include "platform/wait.h"
#include "terminal/input_ring.h"
#include "terminal/key_decoder.h"

namespace vlt {

class TtyKeys {
 public:
  TtyKeys(WaitPoint& wait, TerminalLine& line, InputRing& ring)
      : decoder(ring), wait_(wait), line_(line), ring_(ring) {}
  ~TtyKeys() { StopListening(); }
  TtyKeys(const TtyKeys&) = delete;

  void Listen();
  void StopListening();
  void ReadInput();  // reads the input available now
  void Forget();
  // Turns mouse reports on only if a program or control uses them. Otherwise they would prevent the user from
  // selecting text in the terminal.
  void AskForMouse(bool isWanted);
  void AskForMouseAgain();                      // the tty was used by another program meanwhile
  void MouseIsOff() { isMouseAsked_ = false; }  // another program has reset the tty

  std::function<void()> onTyped;
  KeyDecoder decoder;

 private:
  void Rest();

  WaitPoint& wait_;
  TerminalLine& line_;
  InputRing& ring_;
  int watch_ = 0, escapeTimer_ = 0, restTimer_ = 0;  // numbers at the wait point; 0: none
  bool isMouseAsked_ = false;
};

}  // namespace vlt
