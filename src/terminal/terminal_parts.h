// What a terminal consists of. Only its own files look in here.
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

// A smaller tty shows a part of the picture.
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
  bool TakeRepaintWish();  // the tty has another size, or what it shows is gone
  bool IsGone() const {
    if (isHungUp) return false;  // that is not the end of the program
    return console ? console->IsGone() : streams.ReaderIsGone() || view->IsGone();
  }
  ConsoleSize Room() const {  // that the person has
    return console ? console->Size() : view->Room();
  }

  // --- Input (terminal_input.cc) ---
  const KeyDefinition* Find(std::string_view key) const;
  bool IsPrograms(std::string_view key) const;  // it ends the program's input
  bool IsForControls(std::string_view key, bool isPrograms);
  void ForgetKeys();  // that nobody has read yet
  void AskForMouse();
  // Decides what Alt and a letter mean if they are next in the ring. Returns true if a menu or a control has taken them.
  // Call it only when somebody reads: the window, box or menu that they are meant for may open after they were typed.
  bool TakeAltLetter();
  void AwaitForeground() {
    if (console) console->AwaitForeground();
  }

  const Kind kind;
  WaitPoint& wait;
  std::unique_ptr<TerminalLine> console;  // of a text terminal
  StandardStreams streams;                // of a stream
  bool isDumb = false;                    // a stream at which somebody types
  int beyond = 0;  // columns that a stream's cursor stands right of the screen, which nobody sees
  std::unique_ptr<View> view;
  TerminalCopy* copy = nullptr;  // of what is printed, for the view
  TtyView* ttyView = nullptr;    // the view of a text terminal

  Screen screen;
  MnemonicStream stream;
  Mnemonics mnemonics;
  int64_t shown = 0;       // when
  bool isUnread = false;   // something was printed since the last key
  bool suspended = false;  // somebody else has the tty: nothing is shown meanwhile
  bool isHungUp = false;   // nor is it ever again

  InputRing ring;
  bool endsWithRing = kind == Kind::kHidden;  // nobody sits there who would type more
  std::unique_ptr<TtyKeys> ttyKeys;           // of a text terminal
  TextForms* forms = nullptr;                 // the same
  std::function<bool(char letter)> openMenu;  // of its menu bar; false if none has this letter
  KeyDefinitions keys;
  std::deque<TypedAhead> ahead;
  int reading = 0;
  bool isHeldBack = false;  // the next key, until a program elsewhere asks
  std::unique_ptr<Input> input;

  std::unique_ptr<TerminalAddition> addition;
};

}  // namespace vlt
