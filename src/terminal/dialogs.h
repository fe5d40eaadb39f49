// Menus and boxes of a terminal, as programs open them. A window shows the desktop's own, a text
// terminal draws them into text windows, and a script gets the answers of somebody who is not there.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "ui/system.h"

namespace vlt {

class TextWindow;

// A file to save that was named without an extension gets that one.
inline std::string WithExtension(std::string path, std::string_view extension) {
  const bool hasOwn = path.find('.', path.rfind('/') + 1) != path.npos;
  if (path.empty() || extension.empty() || hasOwn) return path;
  if (!extension.starts_with('.')) path += '.';
  return path.append(extension);
}

class Dialogs {
 public:
  struct Answer {
    int button = 0;  // from 1 on
    bool timedOut = false;
  };

  virtual ~Dialogs() = default;

  // Where nobody can be asked: what Enter would choose.
  virtual Answer Ask(const ui::Question& question, int /*milliseconds*/ = -1) {
    if (onUnasked) onUnasked(question.text);
    return {question.preferred};
  }
  // What was chosen; empty for nothing.
  virtual std::string AskFile(const ui::FileQuestion& /*question*/) { return {}; }
  virtual std::string AskFont(const ui::FontQuestion& /*question*/) { return {}; }
  virtual std::string AskPrinter(const ui::PrinterQuestion& /*question*/) { return {}; }
  // The code of the chosen item, 0 for none. Without a place it opens where the mouse is.
  virtual int Choose(const ui::Menu& /*menu*/, const Point* /*cell*/) { return 0; }

  // Of that text window; null for the standard one.
  virtual void SetMenuBar(const ui::Menu& /*menu*/, const TextWindow* /*owner*/) {}
  virtual void OpenMenuBar() {}
  std::function<void(int code)> onChosen;  // an item of the bar

  std::shared_ptr<struct Sounds> sounds;  // what plays now (sounds.cc)

  bool isWaiting = false;                                // for a person's answer
  int opened = 0;                                        // so many boxes and menus so far
  std::function<void(std::string_view text)> onUnasked;  // answered by itself, as nobody sees it

  virtual std::string Clipboard() { return clipboard_; }
  virtual void SetClipboard(std::string_view text) { clipboard_ = text; }

 protected:
  // Whoever saves a file may have chosen one that is there, and whoever opens some a name without a file.
  bool MayTake(const ui::FileQuestion& question, std::string_view chosen);

 private:
  std::string clipboard_;
};

}  // namespace vlt
