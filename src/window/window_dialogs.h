// Menus, message boxes and dialogs of a terminal in a window, as the desktop's own.
#pragma once

#include <functional>
#include <map>

#include "platform/wait.h"
#include "terminal/dialogs.h"
#include "terminal/terminal.h"
#include "window/window_view.h"

namespace vlt {

class WindowDialogs : public Dialogs {
 public:
  WindowDialogs(ui::System& system, WindowView& view, WaitPoint& wait, Terminal& terminal,
                int boxesOnTop)
      : system_(system), view_(view), wait_(wait), terminal_(terminal), boxesOnTop_(boxesOnTop) {}

  Answer Ask(const ui::Question& question, int milliseconds) override;
  std::string AskFile(const ui::FileQuestion& question) override;
  std::string AskFont(const ui::FontQuestion& question) override { return Chosen(question); }
  std::string AskPrinter(const ui::PrinterQuestion& question) override { return Chosen(question); }
  int Choose(const ui::Menu& menu, const Point* cell) override;
  void SetMenuBar(const ui::Menu& menu, const TextWindow* owner) override;
  void OpenMenuBar() override;
  std::string Clipboard() override { return system_.Clipboard(); }
  void SetClipboard(std::string_view text) override { system_.SetClipboard(text); }

  // Returns true for an answer or a chosen menu item. It is stored for the waiting function, or passed to
  // onChosen if it comes from the menu bar.
  bool HandleEvent(const ui::Event& event);

 private:
  // Waits for the answer to that menu or dialog. Returns null on a timeout or Ctrl+Break.
  const ui::Event* Await(ui::Id asked, int milliseconds);
  std::string Chosen(const ui::AnyQuestion& question);

  ui::System& system_;
  WindowView& view_;
  WaitPoint& wait_;
  Terminal& terminal_;
  const int boxesOnTop_;
  std::map<ui::Id, ui::Event> answers_;
};

}  // namespace vlt
