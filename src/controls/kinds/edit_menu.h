// What people do with the text of a field by a menu: cut, copy, paste, delete.
#pragma once

#include "ui/system.h"

namespace vlt {
class Dialogs;
}

namespace vlt::gui {

class Field;

ui::Menu EditMenu(const Field& field, Dialogs& dialogs);
// False for the code of another item.
bool ChooseEdit(Field& field, Dialogs& dialogs, int code);

}  // namespace vlt::gui
