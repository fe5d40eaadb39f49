// Menus, as a program describes them in one string:
//
//     [&File,&Edit],F:[&Open=1,&Close,,E&xit=99]
//
// The list without a name is the menu bar, or the menu that pops up. An item with the letter L
// opens the menu whose name is that of its own menu plus L. An empty item is a separator line. "="
// is followed by the item's code and the letters d (disabled), c (checked) and b (bold).
// "{open.png|shut.png}" before an item names its icons, the second one while it is checked.
// FILL(colour) sets the background of an item or of all menus after it, LEFT(colour) that of the
// icons.
#pragma once

#include <array>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "core/interpreter.h"
#include "drawing/palette.h"
#include "ui/system.h"

namespace vlt {

class Terminal;

enum class MenuDialect {
  kBar,    // items without a code of their own have that of the menu bar
  kPopup,  // items with a letter are numbered
};

class MenuSet {
 public:
  static constexpr char kNoLetter = '\xFF';

  struct Item {
    std::string text;  // "&" precedes its letter
    std::string pictureNames, fill;
    std::array<Picture, 2> pictures;  // the second one is shown while it is checked
    char letter = kNoLetter;
    int code = 0;
    bool hasOwnCode = false;
    bool disabled = false, checked = false, bold = false;
  };
  struct List {
    std::string name, left;
    bool isBuiltIn = false;  // the Help menu: programs can't change its items
    std::vector<Item> items;
  };

  MenuSet() = default;
  // Throws Error::Menu if the string is no valid description.
  MenuSet(std::string_view definition, MenuDialect dialect, int code = 0);
  static MenuSet Standard();  // for programs without a menu bar of their own

  bool IsEmpty() const { return lists_.empty(); }
  // Returns the menu for display. The items' codes are their positions in the set, from 1 on.
  ui::Menu Shown(const Palette& palette) const;
  // For the side that displays the menus. Exceptions of `find` are passed on.
  void LoadPictures(const std::function<Picture(std::string_view name)>& find);
  bool Has(int place) const;  // false: the user has chosen an item of an earlier set
  const Item& At(int place) const { return *Find(place).second; }
  std::string PathOf(int place) const;  // name of its menu and its letter

  // Change items by their own code, or one item by its path. Return the number of changed items, or
  // -1 if there is no such menu.
  int Change(int code, void (*change)(Item&));
  int Change(std::string_view path, void (*change)(Item&));

 private:
  std::pair<const List*, const Item*> Find(int place) const;
  const List* FindList(std::string_view name, bool isBuiltIn) const;
  ui::Menu Shown(const List& list, const Palette& palette) const;

  std::vector<List> lists_;
};

// Loads the icons if the terminal is a window. Raises an error if one can't be loaded.
void LoadMenuPictures(Interpreter& in, MenuSet& menus);

}  // namespace vlt
