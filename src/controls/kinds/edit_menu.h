// The context menu of a text field: cut, copy, paste, delete.
#pragma once

#include "ui/system.h"

namespace vlt {
class Dialogs;
}

namespace vlt::gui {

class Field;

ui::Menu EditMenu(const Field& field, Dialogs& dialogs);
// Returns false if the code belongs to another menu item.
bool ChooseEdit(Field& field, Dialogs& dialogs, int code);

}  // namespace vlt::gui
