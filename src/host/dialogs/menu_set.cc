/*
 * Reads the text that defines menus, builds the nested menu to be displayed, and finds the item
 * that belongs to a choice. Reader turns the text into a flat series of lists. They are nested by
 * name only: the name of an item's list plus the item's letter is the name of its submenu, and the
 * list without a name is the root. Items are numbered from 1 through all lists in their stored
 * order. Shown hands out these numbers and Find resolves them, so the order must not change while
 * a menu is displayed.
 */
#include "host/dialogs/menu_set.h"

#include <algorithm>
#include <cstdlib>

#include "base/error.h"
#include "base/text.h"
#include "channels/named_pictures.h"
#include "host/terminal_channel.h"
#include "terminal/forms.h"
#include "terminal/terminal.h"
#include "terminal/view.h"

namespace vlt {
namespace {

// Counts the letters of a name without the ":" behind it.
constexpr size_t kLongestName = 8;
constexpr size_t kMostLists = 2047;
constexpr int kHighestCode = 32000;
// Its letter H leads to the list "H" below. The comma at the start joins the item to the program's
// own ones.
constexpr std::string_view kHelpItem = ",&Help";
constexpr std::string_view kHelpList =
    ",H:[&Input Field=-5,&Program=-7,&Statistics=-4,,&Lookup Field=-6,,&Macros=-9,&Utilities=-1]";

// Lists can't contain lists, and braces are allowed only inside a list: "[a{p}]" passes, "[a[b]]"
// fails. The constructor relies on this when it takes the first "]" for the end of the first list.
void CheckBrackets(std::string_view text) {
  char open = 0;  // innermost: "[" or "{"
  for (char c : text) {
    const bool fits = c == '['               ? open == 0
                      : c == ']' || c == '{' ? open == '['
                                             : c != '}' || open == '{';
    if (!fits) Fail(Error::Menu);
    if (c == '[' || c == '}') open = '[';
    if (c == '{') open = '{';
    if (c == ']') open = 0;
  }
  if (open) Fail(Error::Menu);
}

// Returns the last FILL( outside of all lists. It also applies to menus before the first FILL(.
std::string LastFill(std::string_view text) {
  constexpr std::string_view kFill = "FILL(";
  std::string fill;
  int depth = 0;
  for (size_t at = 0; at < text.size(); ++at) {
    // Brackets are counted so that a FILL( of a single item, which stands inside a list, is passed
    // over.
    depth += (text[at] == '[') - (text[at] == ']');
    if (depth == 0 && BeginsIgnoringCase(text.substr(at), kFill))
      fill = text.substr(at + kFill.size(), text.find(')', at) - at - kFill.size());
  }
  return fill;
}

// Consumes the text from the front and raises Error::Menu where it doesn't fit. It holds only a
// view, so the text has to outlive the reader.
class Reader {
 public:
  Reader(std::string_view text, MenuDialect dialect, int code)
      : text_(text), isBar_(dialect == MenuDialect::kBar), code_(code), fill_(LastFill(text)) {}

  std::vector<MenuSet::List> Read() {
    std::vector<MenuSet::List> lists;
    for (;;) {
      while (Accept(',')) {
      }
      // In a menu bar, whatever follows the last list is ignored. In a popup menu, it is read and
      // must make sense.
      if (text_.empty() || (isBar_ && text_.find('[') == text_.npos)) break;
      // A colour outside the lists applies to the lists that follow it, until the next one
      // replaces it.
      if (TakeColour("FILL(", fill_) || TakeColour("LEFT(", left_)) continue;
      if (!isBar_ && Accept('#')) {
        // Sets the number from which codes are counted: after "#20", the next item with a letter
        // gets 21.
        counter_ = std::abs(Number());
        continue;
      }
      MenuSet::List list{.name = ReadName(), .left = left_};
      // Two lists of one name would make the path of an item ambiguous.
      for (const MenuSet::List& other : lists)
        if (EqualIgnoringCase(other.name, list.name)) Fail(Error::Menu);
      ReadItems(list);
      lists.push_back(std::move(list));
      if (lists.size() > kMostLists) Fail(Error::Menu);
    }
    const bool hasRoot = std::any_of(lists.begin(), lists.end(),
                                     [](const MenuSet::List& list) { return list.name.empty(); });
    if (!hasRoot) Fail(Error::Menu);
    return lists;
  }

 private:
  char Next() const { return text_.empty() ? '\0' : text_.front(); }
  bool Accept(char c) {
    // Next returns '\0' at the end, so the second test tells the end from a real zero character.
    if (Next() != c || text_.empty()) return false;
    text_.remove_prefix(1);
    return true;
  }
  char Take() {
    // This ends the loops that look for a closing character, such as those for colours and
    // pictures, if it is missing.
    if (text_.empty()) Fail(Error::Menu);
    const char c = text_.front();
    text_.remove_prefix(1);
    return c;
  }
  int Number() {
    int number = 0;
    // The value stops at 32001, so that no series of digits can overflow.
    for (; Next() >= '0' && Next() <= '9'; Take())
      number = std::min(number * 10 + (Next() - '0'), kHighestCode + 1);
    return number;
  }
  bool TakeColour(std::string_view begin, std::string& colour) {
    // If the text begins differently, nothing is consumed and the caller can try the next
    // possibility.
    if (!BeginsIgnoringCase(text_, begin)) return false;
    text_.remove_prefix(begin.size());
    colour.clear();
    for (char c; (c = Take()) != ')';) colour += c;
    return true;
  }

  // Returns "" before "[", else a name that ends with ":". In a menu bar, it may also end with "=".
  std::string ReadName() {
    std::string name;
    while (Next() != '[' && Next() != ':' && !(isBar_ && Next() == '=')) name += Take();
    const bool isNamed = Next() != '[';
    if (isNamed) Take();
    // The comparison refuses both a ":" without a name and a name without a ":".
    if (name.size() > kLongestName || name.empty() == isNamed || !Accept('[')) Fail(Error::Menu);
    return name;
  }

  void ReadItems(MenuSet::List& list) {
    // Reads at least one item, so "[]" gives a list with a single empty item.
    do {
      list.items.push_back(ReadItem());
    } while (Accept(','));
    if (!Accept(']')) Fail(Error::Menu);
  }

  MenuSet::Item ReadItem() {
    MenuSet::Item item;
    // In a menu bar, items without a code of their own share the one given for the whole bar. In a
    // popup menu, they have 0 until a letter gives them a number.
    item.code = isBar_ ? code_ : 0;
    item.fill = fill_;
    if (Accept('{')) {
      for (char c; (c = Take()) != '}';) item.pictureNames += c;
    }
    while (Next() != ',' && Next() != ']' && Next() != '=') {
      item.text += Take();
      // "&File" keeps its "&" and gets the letter F. "&&" stays doubled in the text and sets no
      // letter.
      if (item.text.back() != '&') continue;
      if (Accept('&')) {
        item.text += '&';
      } else if (Next() != ']' && Next() != '\0') {
        item.letter = kUpperCase[static_cast<uint8_t>(Next())];
        item.text += Take();
        // Popup items are numbered by their letters: "[&A,&B]" gives 1 and 2, and an item without
        // a letter doesn't count.
        if (!isBar_) item.code = ++counter_;
      }
    }
    if (Accept('=')) ReadSettings(item);
    return item;
  }

  void ReadSettings(MenuSet::Item& item) {
    bool negative = false;
    while (Next() != ',' && Next() != ']') {
      if (TakeColour("FILL(", item.fill)) continue;
      if (Next() >= '0' && Next() <= '9') {
        const int number = Number();
        if (number == 0) continue;
        // The item's letter has already taken a number, which is given back once. In
        // "[&A,&B=50,&C]", A has 1, B has 50 and C has 2.
        if (!isBar_ && !item.hasOwnCode && item.letter != MenuSet::kNoLetter) --counter_;
        item.hasOwnCode = true;
        item.code = number;
        continue;
      }
      switch (kLowerCase[static_cast<uint8_t>(Take())]) {
        case '-':
          negative = true;
          break;
        case 'd':
          item.disabled = true;
          break;
        case 'c':
          item.checked = true;
          break;
        case 'b':
          item.bold = true;
          break;
        default:
          Fail(Error::Menu);
      }
    }
    // The sign is applied last, so it may stand before or after the number. Without a number, it
    // has no effect.
    if (negative && item.hasOwnCode) item.code = -item.code;
  }

  std::string_view text_;
  const bool isBar_;
  const int code_;
  int counter_ = 0;
  std::string fill_, left_;
};

}  // namespace

MenuSet::MenuSet(std::string_view definition, MenuDialect dialect, int code) {
  CheckBrackets(definition);
  // A "-" at the start of a menu bar leaves out the Help menu.
  const bool isPlain = definition.starts_with('-');
  if (isPlain) definition.remove_prefix(1);
  std::string text(definition);
  const size_t end = text.find(']');
  const bool hasHelp = dialect == MenuDialect::kBar && !isPlain && end != text.npos;
  // "[&File],F:[&Open=5]" becomes "[&File,&Help],F:[&Open=5]": Help is the last item of the first
  // list.
  if (hasHelp) text.insert(end, kHelpItem);
  lists_ = Reader(text, dialect, code).Read();
  if (!hasHelp) return;
  // The Help menu may have the same name as a menu of the program.
  MenuSet help = Standard();
  // The first standard list holds only the item "&Help", which was inserted above. The list that
  // remains has to be the last one, where Shown looks for it.
  help.lists_.erase(help.lists_.begin());
  lists_.push_back(std::move(help.lists_.front()));
}

MenuSet MenuSet::Standard() {
  MenuSet set;
  set.lists_ = Reader("[&Help]" + std::string(kHelpList), MenuDialect::kBar, 0).Read();
  // The mark keeps these lists apart from a program's lists of the same name and protects their
  // items from Change.
  for (List& list : set.lists_) list.isBuiltIn = true;
  return set;
}

const MenuSet::List* MenuSet::FindList(std::string_view name, bool isBuiltIn) const {
  // The pointer refers to an element of the vector and is valid only until lists are added or
  // removed.
  for (const List& list : lists_)
    if (list.isBuiltIn == isBuiltIn && EqualIgnoringCase(list.name, name)) return &list;
  return nullptr;
}

std::pair<const MenuSet::List*, const MenuSet::Item*> MenuSet::Find(int place) const {
  for (const List& list : lists_) {
    const int count = static_cast<int>(list.items.size());
    // With lists of 3 and 2 items, place 5 becomes 2 in the second list and gives its last item.
    if (place <= count) return {&list, &list.items[static_cast<size_t>(place - 1)]};
    place -= count;
  }
  // Callers must check a place with Has first; a wrong one ends the program.
  std::abort();
}

bool MenuSet::Has(int place) const {
  size_t count = 0;
  for (const List& list : lists_) count += list.items.size();
  return place > 0 && static_cast<size_t>(place) <= count;
}

std::string MenuSet::PathOf(int place) const {
  const auto [list, item] = Find(place);
  // The item with the letter O in the list "F" has the path "FO", which Change accepts as well.
  return list->name + item->letter;
}

void MenuSet::LoadPictures(const std::function<Picture(std::string_view)>& find) {
  for (List& list : lists_) {
    for (Item& item : list.items) {
      std::string_view names = item.pictureNames;
      if (names.empty()) continue;
      // Index 0 is for the unchecked item and 1 for the checked one. With "a|b", they differ; a
      // single name serves for both.
      item.pictures[0] = item.pictures[1] = find(TakePart(names, "|"));
      if (!names.empty()) item.pictures[1] = find(names);
    }
  }
}

ui::Menu MenuSet::Shown(const Palette& palette) const {
  // An empty set has neither kind of root and gives an empty menu.
  const List* root = FindList("", false);
  if (!root) root = FindList("", true);  // for the standard menu bar
  return root ? Shown(*root, palette) : ui::Menu();
}

ui::Menu MenuSet::Shown(const List& list, const Palette& palette) const {
  ui::Menu menu;
  // Starts behind the items of all earlier lists, which is how Find counts.
  int place = 1;
  for (const List& before : lists_) {
    if (&before == &list) break;
    place += static_cast<int>(before.items.size());
  }
  const bool hasHelp = lists_.back().isBuiltIn && list.name.empty();
  for (const Item& item : list.items) {
    // An item without text gets the code 0 but still uses up a place. Otherwise the places after
    // it would no longer agree with Find.
    ui::MenuItem shown{.code = item.text.empty() ? 0 : place,
                       .text = item.text,
                       .picture = item.pictures[item.checked],
                       .enabled = !item.disabled,
                       .checked = item.checked,
                       .bold = item.bold,
                       .behind = palette.Parse(item.fill),
                       .margin = palette.Parse(list.left)};
    ++place;
    // Only the last item of the root leads to the built-in list. A program's own list "H" stays
    // reachable from its other items.
    const bool isHelp = hasHelp && &item == &list.items.back();
    const List* inner =
        item.letter == kNoLetter ? nullptr : FindList(list.name + item.letter, isHelp);
    // Names grow with each level, so there can be no cycle.
    if (inner && !inner->name.empty()) shown.items = Shown(*inner, palette);
    menu.push_back(std::move(shown));
  }
  return menu;
}

void LoadMenuPictures(Interpreter& in, MenuSet& menus) {
  Terminal& terminal = TerminalOf(in);
  // Pictures are looked up only for a terminal with windows; elsewhere the items keep just their
  // names.
  if (terminal.kind() != Terminal::Kind::kWindow) return;
  menus.LoadPictures([&](std::string_view name) {
    return FindPicture(in, name, {.scale = terminal.forms()->scale()});
  });
}

int MenuSet::Change(int code, void (*change)(Item&)) {
  int count = 0;
  for (List& list : lists_) {
    for (Item& item : list.items) {
      // Changes every item with this code, but only if the definition gave it to the item itself.
      // Codes from the counter or from the whole bar don't count.
      if (list.isBuiltIn || !item.hasOwnCode || item.code != code) continue;
      change(item);
      ++count;
    }
  }
  return count;
}

int MenuSet::Change(std::string_view path, void (*change)(Item&)) {
  // The last character is the item's letter and the rest names its list: "FO" is O in the list
  // "F", and "F" is an item of the root. The path must not be empty.
  const List* found = FindList(path.substr(0, path.size() - 1), false);
  if (!found) return -1;
  // FindList returns a pointer to const, so the position of the list is used to get it for
  // changing.
  List& list = lists_[static_cast<size_t>(found - lists_.data())];
  const char letter = kUpperCase[static_cast<uint8_t>(path.back())];
  // If several items have the same letter, the search from the end finds the last one.
  const auto item = std::find_if(list.items.rbegin(), list.items.rend(),
                                 [letter](const Item& i) { return i.letter == letter; });
  if (item == list.items.rend()) return 0;
  change(*item);
  return 1;
}

}  // namespace vlt
