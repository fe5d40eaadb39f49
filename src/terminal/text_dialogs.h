// Menus and boxes on a text terminal: text windows that answer to arrows, letters, Enter and Escape.
#pragma once

#include <optional>
#include <vector>

#include "terminal/dialogs.h"

namespace vlt {

class Terminal;

class TextDialogs : public Dialogs {
 public:
  explicit TextDialogs(Terminal& terminal) : terminal_(terminal) {}

  Answer Ask(const ui::Question& question, int milliseconds) override;
  std::string AskFile(const ui::FileQuestion& question) override;
  std::string AskPrinter(const ui::PrinterQuestion& question) override;
  int Choose(const ui::Menu& menu, const Point* cell) override;
  void SetMenuBar(const ui::Menu& menu, const TextWindow*) override { bar_ = menu; }
  void OpenMenuBar() override { OpenMenuBar(std::nullopt); }
  // At once the menu that has the letter. Returns false if the bar has no such menu.
  bool OpenMenuOf(char letter);

 private:
  struct Key {  // of what the ring gives: a character, or the code of another key
    int code = 0;
    bool isCharacter = false, shift = false;
    int letter = 0;  // which chooses a button or an item, with Alt or without
  };
  Key ReadKey(int milliseconds);  // code 0: nobody types any more, or the time is over
  // Drops what was typed for something else, before a box that gives rights takes its first key. False when that
  // was Ctrl-C.
  bool AwaitQuiet();
  // While one of these is open, what controls report waits for the program, and so does the key behind such a report.
  struct Opened {
    TextDialogs& dialogs;
    explicit Opened(TextDialogs& d);
    ~Opened();
  };
  void OpenMenuBar(std::optional<size_t> open);
  int ChooseInBar(const ui::Menu& bar, std::optional<size_t> open);
  int ChooseIn(const ui::Menu& menu, Point corner, int& leftBy);

  Terminal& terminal_;
  ui::Menu bar_;
  std::string reported_;
};

}  // namespace vlt
