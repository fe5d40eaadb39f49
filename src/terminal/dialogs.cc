/*
 * Accepts or refuses a name from a file dialog, and asks through Ask, so that each kind of
 * terminal shows the question in its own way.
 */
#include "terminal/dialogs.h"

#include "base/text.h"
#include "platform/folder.h"
#include "platform/path.h"

namespace vlt {

bool Dialogs::MayTake(const ui::FileQuestion& question, std::string_view chosen) {
  const auto ask = [&](std::string_view path, const char* fact, std::vector<std::string> buttons) {
    ui::Question asked{.title = question.title,
                       .buttons = std::move(buttons),
                       .givesRights = question.givesRights};
    asked.text = std::string(FileNamePart(path)) + fact;
    // The last button serves for both Enter and Escape, so a file is replaced only after an
    // explicit Yes, and not by the default answer given without a user.
    asked.preferred = asked.atEscape = static_cast<int>(asked.buttons.size());
    return Ask(asked).button;
  };
  if (question.kind == ui::FileQuestion::kSave) {
    return !question.asksBeforeOverwriting || !FindFile(chosen) ||
           ask(chosen, " already exists. Replace it?", {"&Yes", "&No"}) == 1;
  }
  while (!question.mayBeNew && !chosen.empty()) {
    const std::string_view path = TakePart(chosen, "\n");
    if (FindFile(path)) continue;
    ask(path, " doesn't exist.", {"OK"});
    return false;
  }
  return true;
}

}  // namespace vlt
