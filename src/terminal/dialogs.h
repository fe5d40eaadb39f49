// Menus, message boxes and dialogs of a terminal, as programs open them. A window uses the desktop's own, and
// a text terminal draws them in text windows. A script gets default answers, because there is no user.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "ui/system.h"

namespace vlt {

class TextWindow;

// Appends the extension to the path of a file to save if it has none.
inline std::string WithExtension(std::string path, std::string_view extension) {
  const bool hasOwn = path.find('.', path.rfind('/') + 1) != path.npos;
  if (path.empty() || extension.empty() || hasOwn) return path;
  if (!extension.starts_with('.')) path += '.';
  return path.append(extension);
}

class Dialogs {
 public:
  struct Answer {
    int button = 0;  // from 1
    bool timedOut = false;
  };

  virtual ~Dialogs() = default;

  // Without a user, returns the answer for Enter.
  virtual Answer Ask(const ui::Question& question, int /*milliseconds*/ = -1) {
    if (onUnasked) onUnasked(question.text);
    return {question.preferred};
  }
  // These return the user's choice, or an empty string for none.
  virtual std::string AskFile(const ui::FileQuestion& /*question*/) { return {}; }
  virtual std::string AskFont(const ui::FontQuestion& /*question*/) { return {}; }
  virtual std::string AskPrinter(const ui::PrinterQuestion& /*question*/) { return {}; }
  // Returns the code of the chosen item, or 0 for none. Without `cell`, the menu opens at the mouse.
  virtual int Choose(const ui::Menu& /*menu*/, const Point* /*cell*/) { return 0; }

  // `owner`: the text window whose menu bar it is; null for the main window's.
  virtual void SetMenuBar(const ui::Menu& /*menu*/, const TextWindow* /*owner*/) {}
  virtual void OpenMenuBar() {}
  std::function<void(int code)> onChosen;  // called for an item of the menu bar

  std::shared_ptr<struct Sounds> sounds;  // sounds being played (sounds.cc)

  bool isWaiting = false;  // waits for the user's answer
  // Number of message boxes and menus opened so far.
  int opened = 0;
  // Called when a question was answered by default, because there is no user.
  std::function<void(std::string_view text)> onUnasked;

  virtual std::string Clipboard() { return clipboard_; }
  virtual void SetClipboard(std::string_view text) { clipboard_ = text; }

 protected:
  // Checks a chosen file name: saving to an existing file needs the user's confirmation, and a file to open
  // must exist. Returns false if the user must choose again.
  bool MayTake(const ui::FileQuestion& question, std::string_view chosen);

 private:
  std::string clipboard_;
};

}  // namespace vlt
