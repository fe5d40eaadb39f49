#include "host/window/window_commands.h"

#include "host/terminal/dialogs.h"
#include "host/terminal/input_ring.h"
#include "platform/clock.h"
#include "platform/signals.h"

namespace vlt {

bool WindowCommands::Take(const ui::Event& event) {
  switch (event.kind) {
    case ui::Event::kCloseWished:
      Close();
      return true;
    case ui::Event::kResized:
      if (event.source == view_.frame().id()) view_.Resized({event.x, event.y});
      return true;
    case ui::Event::kKey:
      return TakeKey(event);
    case ui::Event::kText:
      view_.Mark({});
      return false;
    default:
      return false;
  }
}

bool WindowCommands::TakeKey(const ui::Event& event) {
  const bool isOurs = event.modifiers == (ui::kControl | ui::kShift);
  if (isOurs && event.code == 'C') {
    const std::string text = view_.MarkedText(terminal_.screen());
    if (!text.empty()) system_.SetClipboard(text);
    return true;
  }
  if (isOurs && event.code == 'V') {
    Paste(system_.Clipboard());
    return true;
  }
  view_.Mark({});
  return false;
}

void WindowCommands::Paste(std::string text) {
  constexpr size_t kMost = 32000;
  ui::Question note{.buttons = {"OK"}};
  if (text.size() > kMost) {
    note.icon = ui::Question::kWarning;
    note.text = "Clipboard data too long";
  } else if (text.empty()) {
    note.icon = ui::Question::kInformation;
    note.title = "NOTE";
    note.text = "Nothing Pasted";
  } else {
    std::erase(text, '\n');
    return terminal_.ring().Put(text);
  }
  Later([this, note] { terminal_.dialogs().Ask(note); });
}

// The program is told, and may do what it likes. Who insists is asked, as the program may not listen.
void WindowCommands::Close() {
  constexpr int kPatience = 5000;  // milliseconds
  const int64_t now = Ticks();
  if (closeWished_ < 0 || now - closeWished_ > kPatience) {
    closeWished_ = now;
    return terminal_.ring().PutControlEvent(kWindowClosed);
  }
  closeWished_ = -1;
  Later([this] { AskWhetherToEnd(); });
}

void WindowCommands::AskWhetherToEnd() {
  ui::Question question{.icon = ui::Question::kQuestionMark, .title = "Varlenta"};
  question.text = "Application still active.\n\nDo you wish to terminate it?";
  question.buttons = {"&Yes", "&No"};
  question.preferred = question.atEscape = 2;
  if (terminal_.dialogs().Ask(question).button == 1) RequestEnd();
}

}  // namespace vlt
