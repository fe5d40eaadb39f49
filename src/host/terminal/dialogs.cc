#include "host/terminal/dialogs.h"

#include "platform/folder.h"
#include "platform/path.h"

namespace vlt {

bool Dialogs::MayTake(const ui::Question& question, std::string_view path) {
  const bool isThere = FindFile(path).has_value();
  const std::string name(FileNamePart(path));
  ui::Question asked{.title = question.title, .buttons = {"&Yes", "&No"}, .owner = question.owner};
  asked.preferred = asked.atEscape = 2;
  if (question.kind == ui::Question::kSaveFile && isThere && question.asksBeforeOverwriting) {
    asked.text = name + " is there. Replace it?";
    return Ask(asked).button == 1;
  }
  if (question.kind != ui::Question::kOpenFile || isThere || question.mayBeNew) return true;
  asked.text = name + " is not there.";
  asked.buttons = {"OK"};
  asked.preferred = asked.atEscape = 1;
  Ask(asked);
  return false;
}

}  // namespace vlt
