// What a terminal consists of. Only terminal.cc and terminal_input.cc look in here.
#pragma once

#include <deque>
#include <memory>
#include <string>

#include "drawing/mnemonic_stream.h"
#include "platform/console.h"
#include "platform/standard_streams.h"
#include "platform/wait.h"
#include "terminal/input_ring.h"
#include "terminal/key_decoder.h"
#include "terminal/key_definitions.h"
#include "terminal/mnemonics.h"
#include "terminal/screen.h"
#include "terminal/sight.h"
#include "terminal/terminal.h"
#include "terminal/view.h"

namespace vlt {

class InputField;
class LineEditor;
class TextForms;
class TtyView;

// A smaller tty shows a part of the picture.
inline ConsoleSize PictureSize(ConsoleSize tty) {
  return {std::max(tty.columns, Screen::kLeastColumns), std::max(tty.rows, Screen::kLeastLines)};
}

struct Terminal::Parts : TextSink, TerminalEffects {
  Parts(Kind kind, WaitPoint& wait, int columns, int lines, bool blackOnWhite = false);
  ~Parts() override;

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

  // --- Input (terminal_input.cc) ---
  enum class Waited { kKey, kTimeLimit, kEnd, kInterrupt, kInterruptKey };
  // Programs that run meanwhile may print. `redraw` puts the cursor back then.
  Waited WaitForKey(int timeLimit, const std::function<void()>& redraw = nullptr);
  void Listen();
  void StopListening();
  void TakeKeys();
  void ForgetKeys();  // that nobody has read yet
  void RestFromInput();
  void AskForMouse();
  Sight WhereLooked();
  ConsoleSize Room() const {
    return console ? console->Size() : view->Room();
  }  // that the person has

  LineEditor StartLine(const LineRequest& request) const;
  LineInput ReadTyped(const LineRequest& request);
  bool TakeAhead(LineEditor& editor, LineInput& input);
  Waited ReadSequence(int timeLimit, std::string& keys, const std::function<void()>& redraw);
  bool CopiesInForm();
  int copiesInRow = 0;  // without another key between them
  const KeyDefinition* Find(std::string_view keys) const;
  int ValueOf(const KeyDefinition& definition) const;
  bool IsForControls(std::string_view key, bool isPrograms);
  bool Continues(std::string_view keys) const;

  LineInput ReadScript(const LineRequest& request);
  bool FillScript(int timeLimit, Waited& waited);
  void TakeScript();
  void WatchScript();
  void TypeScript();
  size_t FindDefinedKey(std::string_view line, const KeyDefinition*& found) const;

  const Kind kind;
  WaitPoint& wait;
  std::unique_ptr<TerminalLine> console;  // of a text terminal
  StandardStreams streams;                // of a stream
  bool isDumb = false;                    // a stream at which somebody types
  std::unique_ptr<View> view;
  TerminalCopy* copy = nullptr;  // of what is printed, for the view
  TtyView* ttyView = nullptr;    // the view of a text terminal

  Screen screen;
  MnemonicStream stream;
  Mnemonics mnemonics;
  int64_t shown = 0;            // when
  bool isUnread = false;        // something was printed since the last key
  bool isPrintingText = false;  // which may come from anywhere
  bool suspended = false;       // somebody else has the tty: nothing is shown meanwhile

  InputRing ring;
  bool awaitsEvents = false;  // although nobody sits there
  KeyDecoder decoder;
  KeyDefinitions keys;
  std::deque<TypedAhead> ahead;
  bool insertMode = true;
  int reading = 0;
  const InputField* typed = nullptr;  // the line that somebody types
  struct {
    Sight control;
    Point printing;  // where the program would have printed then
  } lastLook;
  bool mouseAsked = false;
  bool isHeldBack = false;                        // the next key, until a program elsewhere asks
  TextForms* forms = nullptr;                     // of a text terminal
  int watch = 0, escapeTimer = 0, restTimer = 0;  // numbers at the wait point; 0: none

  std::string script;  // read from standard input and not yet taken, from scriptAt on
  size_t scriptAt = 0;
  bool scriptEnded = false;
  bool attendsScript = false;  // somebody wants to hear of it before it is read
  int scriptWatch = 0;         // until something has come; 0: not watched

  std::unique_ptr<TerminalAddition> addition;
};

}  // namespace vlt
