// The menus that a program describes in one text:
//
//     [&File,&Edit],F:[&Open=1,&Close,,E&xit=99]
//
// The list without a name is the bar, or the menu that pops up. An item whose letter is L opens the
// menu that has the name of its own menu and L behind it. An empty item is a line. Behind "=" stand
// the item's code and the letters d (disabled), c (checked) and b (bold). "{open.png|shut.png}" in front of
// an item is its picture, and the one it has while it is checked. FILL(colour) gives the menus behind it, or
// an item, another ground, LEFT(colour) that of the pictures.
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
  kBar,    // items without a code of their own give the menu bar's
  kPopup,  // items with a letter are numbered
};

class MenuSet {
 public:
  static constexpr char kNoLetter = '\xFF';

  struct Item {
    std::string text;  // "&" stands before its letter
    std::string pictureNames, fill;
    std::array<Picture, 2> pictures;  // the second one while it is checked
    char letter = kNoLetter;
    int code = 0;
    bool hasOwnCode = false;
    bool disabled = false, checked = false, bold = false;
  };
  struct List {
    std::string name, left;
    bool isBuiltIn = false;  // the Help menu: programs cannot reach its items
    std::vector<Item> items;
  };

  MenuSet() = default;
  // Error::Menu when the text describes none.
  MenuSet(std::string_view definition, MenuDialect dialect, int code = 0);
  static MenuSet Standard();  // the bar of a program that has none

  bool IsEmpty() const { return lists_.empty(); }
  // Items have their place in the set as code, from 1 on.
  ui::Menu Shown(const Palette& palette) const;
  // For who shows them. What `find` throws is passed on.
  void LoadPictures(const std::function<Picture(std::string_view name)>& find);
  bool Has(int place) const;  // somebody may have chosen an item of an earlier set
  const Item& At(int place) const { return *Find(place).second; }
  std::string PathOf(int place) const;  // the name of its menu and its letter

  // Items by their own code, or by path. Their number; -1 when there is no such menu.
  int Change(int code, void (*change)(Item&));
  int Change(std::string_view path, void (*change)(Item&));

 private:
  std::pair<const List*, const Item*> Find(int place) const;
  const List* FindList(std::string_view name, bool isBuiltIn) const;
  ui::Menu Shown(const List& list, const Palette& palette) const;

  std::vector<List> lists_;
};

// Where menus show them. Raises what is wrong with one.
void LoadMenuPictures(Interpreter& in, MenuSet& menus);

}  // namespace vlt
