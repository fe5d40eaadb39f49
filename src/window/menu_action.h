// A menu item with the function that it runs.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "ui/system.h"

namespace vlt {

struct MenuAction {
  std::string text;  // empty: a separator
  std::function<void()> run;
  std::string keys;
  bool enabled = true, checked = false;
  std::vector<MenuAction> items;  // submenu
};

// Both functions number the items from 1 in the same order, including submenus, so FindAction finds the item
// for a code of MenuOf.
ui::Menu MenuOf(const std::vector<MenuAction>& actions, int& number);
const MenuAction* FindAction(const std::vector<MenuAction>& actions, int& number);

}  // namespace vlt
