// Private parts of a terminal, for the files of this class only.
#pragma once

#include <deque>
#include <memory>
#include <string>

#include "drawing/mnemonic_stream.h"
#include "platform/console.h"
#include "platform/standard_streams.h"
#include "platform/wait.h"
#include "terminal/input_ring.h"
#include "terminal/key_definitions.h"
#include "terminal/mnemonics.h"
#include "terminal/screen.h"
#include "terminal/terminal.h"
#include "terminal/view.h"

namespace vlt {

class LineEditor;
class TextForms;
class TtyKeys;
class TtyView;

// A tty that is smaller than the minimum displays part of the picture.
inline ConsoleSize PictureSize(ConsoleSize tty) {
  return {std::max(tty.columns, Screen::kLeastColumns), std::max(tty.rows, Screen::kLeastLines)};
}

struct Terminal::Parts : TextSink, TerminalEffects {
  Parts(Kind kind, WaitPoint& wait, int columns, int lines, bool blackOnWhite = false);

  // --- Output (terminal.cc) ---
  void Print(std::string_view characters) override;
  void Mnemonic(uint16_t code) override;
  void MoveTo(int column, int line) override;
  void MoveToColumn(int column) override;
  void WindowMnemonic(uint8_t kind, std::string_view data) override;
  template <typename Action>
  void Follow(Action action, bool leavesLine = false);

  void Bell() override { view->Bell(); }
  void Sound(std::string_view text) override {
    view->playSound ? view->playSound(text) : view->Bell();
  }
  void Setting(std::string_view name, std::string_view value) override {
    if (view->changeSetting) view->changeSetting(name, value);
  }
  void ClearInput() override;
  void AnswerInput(std::string_view bytes) override;
  void ShowNow() override { Show(); }
  void SendToDevice(std::string_view control) override { view->SendToDevice(control); }
  bool Draw(uint8_t kind, std::string_view data) override { return view->Draw(screen, kind, data); }
  void ClearDrawings() override {
    view->ClearDrawings(screen);
    if (addition) addition->Cleared(screen.window());
  }

  void Show(bool meanwhile = false);
  void LeaveTty();
  bool TakeRepaintReason();  // true if the tty has been resized or its contents are lost
  bool IsGone() const {
    if (isHungUp) return false;  // a hang-up doesn't end the program
    return console ? console->IsGone() : streams.ReaderIsGone() || view->IsGone();
  }
  ConsoleSize Room() const {  // size of the user's terminal
    return console ? console->Size() : view->Room();
  }

  // --- Input (terminal_input.cc) ---
  const KeyDefinition* Find(std::string_view key) const;
  bool IsPrograms(std::string_view key) const;  // ends the program's input
  bool IsForControls(std::string_view key, bool isPrograms);
  void ForgetKeys();  // discards unread keys
  void AskForMouse();
  // If the next key was typed with Alt, offers it to menus and controls. Returns true if one has taken it.
  // Call it only when the key is about to be read: the window, message box or menu for which it is meant may
  // open after it was typed.
  bool TakeAltLetter();
  void AwaitForeground() {
    if (console) console->AwaitForeground();
  }

  const Kind kind;
  WaitPoint& wait;
  std::unique_ptr<TerminalLine> console;  // only for a text terminal
  StandardStreams streams;                // only for a stream
  bool isDumb = false;                    // a stream with a user, such as in an editor
  // Columns between the right edge and the cursor of a stream, whose lines may be longer than the screen.
  int beyond = 0;
  std::unique_ptr<View> view;
  TerminalCopy* copy = nullptr;  // the view's copy of the output
  TtyView* ttyView = nullptr;    // the view, if this is a text terminal

  Screen screen;
  MnemonicStream stream;
  Mnemonics mnemonics;
  int64_t shown = 0;       // time of the last update
  bool isUnread = false;   // text was printed since the last key
  bool suspended = false;  // another program uses the tty: nothing is displayed
  bool isHungUp = false;   // nothing is displayed any more

  InputRing ring;
  bool endsWithRing = kind == Kind::kHidden;  // no user could type more
  std::unique_ptr<TtyKeys> ttyKeys;           // only for a text terminal
  TextForms* forms = nullptr;                 // only for a text terminal
  // Opens a menu of the menu bar; false if none has this access key.
  std::function<bool(char letter)> openMenu;
  KeyDefinitions keys;
  std::deque<TypedAhead> ahead;
  int reading = 0;
  bool isHeldBack = false;  // the next key waits until a program on another machine asks for it
  std::unique_ptr<Input> input;

  std::unique_ptr<TerminalAddition> addition;
};

}  // namespace vlt
