/*
 * Builds the context menu of a text field from its selection and its state, and carries out the
 * item that is chosen. Each step reads the selection afresh, so nothing has to be kept while the
 * menu is open.
 */
#include "controls/kinds/edit_menu.h"

#include <algorithm>

#include "controls/kinds/field.h"
#include "terminal/dialogs.h"

namespace vlt::gui {

enum : int { kCut = 0x10000, kCopy, kPaste, kDelete };  // higher than the codes of programs

static std::string Marked(const Field& field) {
  // Text marked backwards has `from` above `to`, so the ends are sorted before the length is
  // taken. Without a selection the result is empty, which turns off three of the four menu items.
  const ui::FieldText& text = field.EditedText();
  const int from = std::min(text.from, text.to), to = std::max(text.from, text.to);
  return text.text.substr(static_cast<size_t>(from), static_cast<size_t>(to - from));
}

ui::Menu EditMenu(const Field& field, Dialogs& dialogs) {
  const bool isMarked = !Marked(field).empty(), isShown = !field.IsSecret();
  const bool changes = !field.isLocked;
  return {{.code = kCut, .text = "C&ut", .enabled = isMarked && isShown && changes},
          {.code = kCopy, .text = "&Copy", .enabled = isMarked && isShown},
          {.code = kPaste, .text = "&Paste", .enabled = changes && !dialogs.Clipboard().empty()},
          {.code = kDelete, .text = "&Delete", .enabled = isMarked && changes}};
}

bool ChooseEdit(Field& field, Dialogs& dialogs, int code) {
  if (code < kCut || code > kDelete) return false;
  // A cut must copy first: the erasing below leaves nothing marked to copy.
  if (code == kCut || code == kCopy) dialogs.SetClipboard(Marked(field));
  if (code == kPaste) field.Replace(dialogs.Clipboard());
  if (code == kCut || code == kDelete) field.Replace({});
  return true;
}

}  // namespace vlt::gui
