// The terminal window's own commands, which work whatever the program reads: closing it, copy and paste,
// zoom, and the menu for them.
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

  // Returns false if the event is for the program.
  bool HandleEvent(const ui::Event& event);
  // Call it when the user has answered a question: the program does react, so closing the window needn't
  // offer to terminate it.
  void NoteAnswer() { closeWished_ = -1; }
  void Paste(std::string text);
  // Sends the program an event if the window's size or state has changed.
  void TellSize(TextWindow& window, int state);
  // `cell`: in the current window; without it, the menu opens at the mouse.
  void OpenMenu(std::optional<Point> cell);

 private:
  bool TakeKey(const ui::Event& event);
  void Close();
  void AskWhetherToEnd();
  void Copy();
  void Zoom(int steps);  // 0: the desktop's font size
  void ChooseFont();
  void SetFont(const Font& font);
  std::vector<MenuAction> Menu();
  // Runs `question` after the current events were handled, because its answer arrives as an event too.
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
