#include "host/terminal/dialogs.h"

#include "platform/path.h"

namespace vlt {

bool Dialogs::MayReplace(const ui::Question& question, std::string_view path) {
  const ui::Question replaces{.title = question.title,
                              .text = std::string(FileNamePart(path)) + " is there. Replace it?",
                              .buttons = {"&Yes", "&No"},
                              .preferred = 2,
                              .atEscape = 2,
                              .owner = question.owner};
  return !question.asksBeforeOverwriting || Ask(replaces).button == 1;
}

}  // namespace vlt
