// An item of a menu with what it does.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "ui/system.h"

namespace vlt {

struct MenuAction {
  std::string text;  // empty: a line between items
  std::function<void()> run;
  std::string keys;
  bool enabled = true, checked = false;
  std::vector<MenuAction> items;  // of a menu inside the menu
};

// Items are numbered from 1 on, those of inner menus too; so the same walk finds the chosen one.
ui::Menu MenuOf(const std::vector<MenuAction>& actions, int& number);
const MenuAction* FindAction(const std::vector<MenuAction>& actions, int& number);

}  // namespace vlt
