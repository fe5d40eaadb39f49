// Menus and message boxes on a text terminal: text windows controlled by arrow keys, letters, Enter and
// Escape.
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
  // Opens the menu with this access key. Returns false if there is none.
  bool OpenMenuOf(char letter);

 private:
  struct Key {  // a key from the ring: a character, or the code of another key
    int code = 0;
    bool isCharacter = false, shift = false;
    int letter = 0;          // access key of a button or menu item, with Alt or without
    std::string bytes = {};  // in the ring

    bool IsTypedOn() const;  // true unless it is a click, an event, or a key that closes dialogs
  };
  Key ReadKey(int milliseconds);  // code 0: end of input or timeout
  // Discards keys typed for something else, before a message box that grants permissions reads its first key.
  // Returns false on Ctrl+C or the end of input.
  bool AwaitQuiet();
  // While one of these objects exists, events of controls are kept for the program, and so is a key queued
  // after such an event.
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
