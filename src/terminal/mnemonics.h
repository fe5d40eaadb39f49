// Executes mnemonics on the character screen.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "base/mnemonic_code.h"
#include "terminal/screen.h"

namespace vlt {

enum OutputSwitch : uint16_t {
  kEchoOff = 1u << 0,
  kIgnoreErrors = 1u << 1,
};

// Switches of a text window, named after their mnemonics: +P, +X ... They have no effect here, except that
// programs can read them by WINDOW_INFO.
enum WindowSwitch : uint32_t {
  kWindowNoT = 1u << 0,
  kWindowP = 1u << 1,
  kWindowF = 1u << 2,
  kWindow3D = 1u << 4,
  kWindowE = 1u << 5,
  kWindowX = 1u << 7,
  kWindowI = 1u << 14,
  kWindowV = 1u << 17,
  kWindowZX = 1u << 18,
  kWindowZ = 1u << 19,
  kWindow4D = 1u << 21,
};

// Switches of the whole terminal.
enum TerminalSwitch : uint32_t {
  kColourBehindNext = 1u << 0,  // BK: the next Fn sets the background colour
  kHoldUpdates = 1u << 1,       // -U: output isn't displayed
  kLineStore = 1u << 2,         // SL: S0 to S? are allowed
  kCapture = 1u << 3,           // EL, FL
};

// Effects of mnemonics outside the screen.
class TerminalEffects {
 public:
  virtual ~TerminalEffects() = default;
  virtual void Bell() = 0;
  virtual void Sound(std::string_view /*text*/) { Bell(); }
  // Settings of 'OPTION'(, except colours.
  virtual void Setting(std::string_view /*name*/, std::string_view /*value*/) {}
  virtual void ClearInput() = 0;
  virtual void AnswerInput(std::string_view bytes) = 0;  // adds input as if typed
  virtual void ShowNow() = 0;
  virtual void SendToDevice(std::string_view control) = 0;
  // Executes a drawing mnemonic, or one for groups of drawings. Returns false if drawings can't be displayed.
  virtual bool Draw(uint8_t kind, std::string_view data) = 0;
  virtual void ClearDrawings() = 0;  // for the current window
};

class Mnemonics {
 public:
  Mnemonics(Screen& screen, TerminalEffects& effects) : screen_(screen), effects_(effects) {}

  // Executes a mnemonic. Throws Error::Position for an unknown code.
  void Run(uint16_t code);
  // Executes a window mnemonic (ESC m n). `opening` returns the text to print in a new window.
  void RunWindow(uint8_t kind, std::string_view data, std::string& opening);

  // Returns the program's own definition of a mnemonic, or null.
  std::function<const MnemonicDefinition*(uint16_t)> findDefinition;
  uint16_t outputSwitches = 0;
  uint32_t terminalSwitches = 0;
  int firstNumber = 1;  // number of the first window for programs: parameter 'B0'

 private:
  bool RunColour(char letter, char digit);
  bool RunSwitch(uint16_t code);
  bool RunAction(uint16_t code);
  bool RunDefinition(uint16_t code);
  void ResetLook();
  void ClearScreen();
  void ResetModes();
  void MoveBy(uint16_t code);
  void AnswerWindowNumbers();

  void OpenWindow(uint8_t kind, std::string_view data, std::string& opening);
  void SetUsablePart(std::string_view data);
  void SetAttributes(std::string_view data);
  void SetColour(bool behind, std::string_view data);
  void Draw(uint8_t kind, std::string_view data);
  void SetWindowSetting(std::string_view data, bool isLong);

  Screen& screen_;
  TerminalEffects& effects_;
};

}  // namespace vlt
