/*
 * Turns a tree of actions into a menu with numbered items, and finds an action again by counting
 * down through the same tree.
 */
#include "window/menu_action.h"

namespace vlt {

ui::Menu MenuOf(const std::vector<MenuAction>& actions, int& number) {
  ui::Menu menu;
  for (const MenuAction& action : actions) {
    // A parent takes its number before its submenu: Edit with Copy and Paste inside gets 1, 2 and
    // 3. Separators get 0 and use up no number.
    ui::MenuItem item{.code = action.text.empty() ? 0 : ++number,
                      .text = action.text,
                      .keys = action.keys,
                      .enabled = action.enabled,
                      .checked = action.checked};
    item.items = MenuOf(action.items, number);
    menu.push_back(std::move(item));
  }
  return menu;
}

const MenuAction* FindAction(const std::vector<MenuAction>& actions, int& number) {
  for (const MenuAction& action : actions) {
    // Separators must not count here either, or the numbers would shift against those of MenuOf.
    if (!action.text.empty() && --number == 0) return &action;
    if (const MenuAction* inner = FindAction(action.items, number)) return inner;
  }
  return nullptr;
}

}  // namespace vlt
