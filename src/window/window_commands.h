// What a window does by itself for the person at it, whatever the program reads: it closes, copies what is marked,
// pastes, shows letters of another size, and has a menu for all that.
#pragma once

#include <string>

#include "platform/wait.h"
#include "terminal/terminal.h"
#include "window/keyboard_mark.h"
#include "window/menu_action.h"
#include "window/window_settings.h"
#include "window/window_view.h"

namespace vlt {

class WindowCommands {
 public:
  WindowCommands(Terminal& terminal, WindowView& view, ui::System& system, WaitPoint& wait,
                 WindowSettings& settings)
      : terminal_(terminal),
        view_(view),
        system_(system),
        wait_(wait),
        settings_(settings),
        keyboardMark_(terminal, view, system) {}

  // False when it is for the program.
  bool Take(const ui::Event& event);
  // Somebody has answered a question: so the program listens.
  void NoteAnswer() { closeWished_ = -1; }
  void Paste(std::string text);
  // Somebody may have given the window another size or state.
  void TellSize(TextWindow& window, int state);
  // At a cell of the current window, or where the mouse is.
  void OpenMenu(std::optional<Point> cell);

 private:
  bool TakeKey(const ui::Event& event);
  void Close();
  void AskWhetherToEnd();
  void Copy();
  void Zoom(int steps);  // 0: as the desktop has it
  void ChooseFont();
  void SetFont(const Font& font);
  std::vector<MenuAction> Menu();
  // Asks as soon as the events that are being taken are done with: the answer is one of them.
  void Later(std::function<void()> question) { wait_.After(0, std::move(question)); }

  Terminal& terminal_;
  WindowView& view_;
  ui::System& system_;
  WaitPoint& wait_;
  WindowSettings& settings_;
  KeyboardMark keyboardMark_;
  int64_t closeWished_ = -1;
};

}  // namespace vlt
