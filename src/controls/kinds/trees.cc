// Functions of trees for programs.
#include <algorithm>
#include <charconv>

#include "base/text.h"
#include "controls/kinds/kinds.h"
#include "controls/kinds/tree.h"

namespace vlt::gui {
namespace {

constexpr int kHighestState = 15;

// Also true for `top` itself, and false for null, which touched_ may contain.
bool IsWithin(const TreeItems::Item* item, const TreeItems::Item& top) {
  while (item && item != &top) item = item->parent();
  return item != nullptr;
}

}  // namespace

Tree::Tree(Controls& owner, const ControlKind& k, const ListRequest& request)
    : ItemControl(owner, k, request), isSorted(!HasOption('q')), prefixes(HasOption('!')) {
  SetFormat(request.format);
}

// A number below 1 means the first item, so functions that must refuse 0 check it before calling
// this. In an empty tree, item 1 is missing too and this fails.
Tree::Item& Tree::Need(int number) const {
  Item* item = items_.At(std::max(number, 1));
  if (!item) Fail(Error::NoRecord);
  return *item;
}

// --- Paths and their prefixes ---

std::string Tree::PathOf(const Item& item) const {
  std::vector<const Item*> all;
  for (const Item* at = &item; at->parent(); at = at->parent()) all.push_back(at);
  std::string path;
  for (auto at = all.rbegin(); at != all.rend(); ++at) {
    if (at != all.rbegin()) path += separator;
    path += (*at)->text;
  }
  return path;
}

Tree::Prefix Tree::TakePrefix(std::string_view& text) {
  Prefix prefix;
  const size_t end = text.find('}');
  // Without a complete prefix, the braces are part of the item's text and the path stays as it is.
  if (!prefixes || !text.starts_with('{') || end == text.npos) return prefix;
  std::string_view inside = text.substr(1, end - 1);
  text.remove_prefix(end + 1);
  prefix.isGiven = true;
  prefix.picture = PictureNamed(TakePart(inside, ";"));
  std::string digits;
  // Spaces are dropped even between digits: "1 2" is 12. Another character ends the number, and
  // unless it is a semicolon, the tag is ignored too.
  while (!inside.empty() && (inside[0] == ' ' || (inside[0] >= '0' && inside[0] <= '9'))) {
    if (inside[0] != ' ') digits += inside[0];
    inside.remove_prefix(1);
  }
  int state = 0;
  std::from_chars(digits.data(), digits.data() + digits.size(), state);
  // A number above 15 counts as state 0, whereas one up to 15 that has no picture is an error:
  // with three state pictures, 16 is ignored and 4 fails.
  if (state <= kHighestState) prefix.state = state;
  if (inside.starts_with(';')) {
    inside.remove_prefix(1);
    prefix.tag = TakePart(inside, ";");
  }
  if (prefix.state > stateCount()) Fail(Error::Range);
  return prefix;
}

std::string Tree::PrefixOf(const Item& item) const {
  const bool isPlain = item.picture < 0 && item.state == 0 && item.tag.empty();
  if (prefixes < 2 || isPlain) return "";
  const std::string picture =
      item.picture < 0 ? "" : pictures_[static_cast<size_t>(item.picture)].name;
  return "{" + picture + ";" + std::to_string(item.state) + ";" + item.tag + "}";
}

std::string Tree::TextOf(int item) const {
  if (item < 1) Fail(Error::NoRecord);
  const Item& found = Need(item);
  return PrefixOf(found) + PathOf(found);
}

// --- Changes ---

// Returns the default place of a new item: the sibling before it.
Tree::Item* Tree::PlaceIn(const Item& parent, std::string_view text) const {
  return isSorted ? items_.PlaceFor(parent, text) : items_.LastChild(parent);
}

Tree::Item& Tree::Create(Item& parent, Item* behind, std::string_view text, const Prefix& prefix,
                         bool isLast) {
  Item& item = items_.Insert(parent, behind, text);
  // Only the end of a path gets the picture. Parents created on the way can get the state, but
  // only if states affect branches.
  if (isLast) item.picture = prefix.picture;
  if (prefix.state && (isLast || mixedState)) SetState(item, prefix.state);
  return item;
}

// A given prefix replaces the picture in any case, but state 0 and an empty tag leave the old
// values.
void Tree::Give(Item& item, const Prefix& prefix) {
  if (!prefix.isGiven) return;
  item.picture = prefix.picture;
  if (prefix.state) SetState(item, prefix.state);
  if (!prefix.tag.empty()) item.tag = prefix.tag;
}

// Finds where a path begins that must be placed directly after this item, and removes the existing part from
// it. Returns false if that is impossible.
bool Tree::FindPlaceBehind(int item, std::string_view& path, Item*& parent, Item*& behind) const {
  auto leadsInto = [&](const Item& branch) {
    const std::string begin = PathOf(branch) + separator;
    if (!path.starts_with(begin)) return false;
    path.remove_prefix(begin.size());
    return true;
  };
  Item* before = items_.At(item);
  // The path continues inside the preceding item, so the new item becomes its first child, and
  // `behind` stays null.
  if (leadsInto(*before)) {
    parent = before;
    return true;
  }
  // Directly after an item with children comes its first child, so nothing from outside fits
  // there.
  if (before->HasChildren()) return false;
  // Climbs while the item is the last child, since only then does the place after it also follow
  // its parent. If x is the only child of A, a path C after x doesn't lead into A, so the climb
  // goes on and C lands behind A at the top level. If y follows x, this fails.
  for (behind = before;; behind = parent) {
    parent = behind->parent();
    if (parent == &items_.root() || leadsInto(*parent)) return true;
    if (!items_.IsLast(*behind)) return false;
  }
}

// Adds a path. Without a position, existing items are reused and missing ones are created. Returns false if
// the path can't be placed at that position.
bool Tree::Add(int position, std::string_view path) {
  if (path.empty() || position > count() + 1) Fail(Error::NoRecord);
  const Prefix prefix = TakePrefix(path);
  Item *parent = &items_.root(), *behind = nullptr;
  // Position 0 and the one after the last item give no fixed place: the path is then merged into
  // the tree.
  const bool hasPlace = position >= 1 && position <= count();
  if (hasPlace && position > 1 && !FindPlaceBehind(position - 1, path, parent, behind))
    return false;
  while (!path.empty()) {
    const std::string_view text = TakePart(path, {&separator, 1});
    Item* item = hasPlace ? nullptr : items_.Find(*parent, text);
    if (!item) {
      if (!hasPlace) behind = PlaceIn(*parent, text);
      item = &Create(*parent, behind, text, prefix, path.empty());
    }
    parent = item;
    // At a fixed place, only the first new item can have a predecessor. The next one is the first
    // child of a new parent.
    behind = nullptr;
  }
  if (!prefix.tag.empty()) parent->tag = prefix.tag;
  return true;
}

void Tree::Remove(Item& item) {
  Item* parent = item.parent();
  // Entries are emptied and not erased, so that the ones behind them still belong to their own
  // events.
  for (Item*& touched : touched_)
    if (IsWithin(touched, item)) touched = nullptr;
  if (IsWithin(chosen_, item)) {
    EndEdit(false);
    chosen_ = nullptr;
  }
  items_.Remove(item);
  if (mixedState) SpreadUp(parent, -1);
}

void Tree::Load(ListRequest& request) {
  constexpr size_t kLongestItem = 8192;
  if (!request.item) {
    EndEdit(false);
    items_.Clear();
    chosen_ = nullptr;
    touched_.clear();
    for (const std::string& path : TakeItems(request)) Add(0, path);
  } else if (request.deletes) {
    // Item 0 doesn't mean the first one here, because READ returns it if nothing is chosen.
    if (*request.item < 1) Fail(Error::NoRecord);
    Remove(Need(*request.item));
  } else {
    if (request.text->size() > kLongestItem) Fail(Error::Length);
    if (!Add(*request.item, *request.text)) Fail(Error::NoRecord);
  }
  MarkStale();
}

void Tree::SetItemText(int number, std::string_view path) {
  if (number < 1 || path.empty()) Fail(Error::NoRecord);
  Item& item = Need(number);
  const Prefix prefix = TakePrefix(path);
  if (&item == chosen_) EndEdit(false);
  Item* parent = &items_.root();
  std::string_view text;
  // Follows the part of the path that exists. Afterwards `text` is the first missing part and
  // `path` the rest. If the whole path exists, it must be the item's own.
  for (;;) {
    text = TakePart(path, {&separator, 1});
    Item* found = items_.Find(*parent, text);
    if (!found) break;
    if (path.empty() && found != &item) Fail(Error::NoRecord);
    if (path.empty()) return;
    parent = found;
  }
  if (IsWithin(parent, item)) Fail(Error::NoRecord);  // would move the item into itself
  Item* before = item.parent();
  // Creates the missing parents; the last part remains in `text` and becomes the item's name. If A
  // is to become B in Y in X, and only X exists, Y is created in X, then A is renamed to B and
  // moved into Y.
  for (; !path.empty(); text = TakePart(path, {&separator, 1}))
    parent = &Create(*parent, PlaceIn(*parent, text), text, prefix, false);
  items_.SetText(item, text);
  if (parent != before) {
    items_.Move(item, *parent, PlaceIn(*parent, text));
    if (mixedState) SpreadUp(parent, item.state), SpreadUp(before, -1);
  }
  Give(item, prefix);
  MarkStale();
}

void Tree::Sort(int how) {
  enum { kFromNowOn = 1, kNoMore = 0, kChildren = -1, kAllBelow = -2 };
  if (how < kAllBelow || how > kFromNowOn) Fail(Error::NoMember);
  if (how >= 0) isSorted = how == kFromNowOn;
  Item* top = how == kNoMore ? nullptr : items_.At(how == kFromNowOn ? 1 : std::max(item, 1));
  if (!top) return;
  // ForBranch looks at the children after the callback, so it follows their new order. With -1, it
  // stops after the first sort, and deeper levels keep their order.
  items_.ForBranch(*top, [&](Item& branch) {
    if (branch.HasChildren()) items_.SortChildren(branch);
    return how != kChildren;
  });
  MarkStale();
}

// --- States ---

void Tree::SetState(Item& item, int state) {
  if (state < 0 || state > stateCount()) Fail(Error::Range);
  item.state = state;
  if (mixedState) {
    // Passes the state down. An item without a state stops this for everything below it, so
    // setting state 0 changes nothing further down.
    items_.ForBranch(item, [&](Item& below) {
      if (below.state) below.state = state;
      return below.state != 0;
    });
    SpreadUp(item.parent(), state);
  }
  MarkStale();
}

// A branch has the state that all its items share, or mixedState.
void Tree::SpreadUp(Item* parent, int state) {
  // A parent without a state ends the climb, and so does one that wouldn't change. With mixedState
  // 3, children in states 1 and 2 give their parent 3, and then the next parent is calculated.
  for (; parent && parent->state && parent->state != state; parent = parent->parent()) {
    // 0 means that no child with a state was found, -1 that their states differ. Children without
    // a state don't count.
    int shared = 0;
    items_.ForChildren(*parent, [&](const Item& child) {
      if (child.state && shared && child.state != shared) shared = -1;
      if (child.state && !shared) shared = child.state;
      return shared >= 0;
    });
    if (shared < 0) shared = mixedState;
    if (shared == 0 || shared == parent->state) return;
    state = parent->state = shared;
  }
}

int Tree::CountChildren(const Item& item) const {
  int children = 0;
  items_.ForChildren(item, [&](const Item&) { return ++children > 0; });
  return children;
}

// --- Chosen items ---

int Tree::CountChosen(bool endsOnly) const {
  if (!chosenState) return chosen_ != nullptr;
  int chosen = 0;
  items_.ForBranch(items_.root(), [&](const Item& item) {
    chosen += item.state == chosenState && !(endsOnly && item.HasChildren());
    return true;
  });
  return chosen;
}

int Tree::Chosen(int index) const {
  if (!chosenState) return chosen_ ? items_.NumberOf(*chosen_) : 0;
  const Item* found = nullptr;
  index = std::max(index, 1);
  items_.ForBranch(items_.root(), [&](const Item& item) {
    // The index falls only at matching items. Siblings still waiting are visited after the find,
    // but the index is below 0 by then and can't match again.
    if (item.state == chosenState && --index == 0) found = &item;
    return !found;
  });
  return found ? items_.NumberOf(*found) : 0;
}

void Tree::Select(Item* item) {
  if (item != chosen_) EndEdit(true);  // typed text belongs to the previous item
  chosen_ = item;
  for (Item* above = item ? item->parent() : nullptr; above; above = above->parent())
    items_.Open(*above, true);
  MarkStale();
}

void Tree::Choose(int item, bool on) {
  Item& found = Need(item);
  if (on) Select(&found);
  if (!on && &found == chosen_) ChooseNone();
}

void Tree::ChooseNone() {
  Select(nullptr);
}

void Tree::Read(ListRequest& request) {
  if (chosenState) {
    request.foundNumber = Number(ChosenCount());
    if (request.wantsNumber) return;
    request.foundNumber.reset();
    items_.ForBranch(items_.root(), [&](const Item& item) {
      if (item.state == chosenState) request.found += PrefixOf(item) + PathOf(item) + loadSeparator;
      return true;
    });
    return;
  }
  const Item* found = chosen_;
  // For these events, the item of the oldest entry becomes the current one, or 0 if it was removed
  // meanwhile. The result is still the selected item, except after a rename or if nothing is
  // selected.
  if (std::string_view("+-SC").find(NextCode()) != std::string_view::npos && !touched_.empty()) {
    const Item* touched = touched_.front();
    touched_.pop_front();
    item = touched ? items_.NumberOf(*touched) : 0;
    if (!found || NextCode() == 'C') found = touched;  // another item may be chosen by now
  }
  if (request.wantsNumber) {
    request.foundNumber = Number(found ? items_.NumberOf(*found) : 0);
  } else {
    if (!found) FailWithoutChoice();
    request.found = PrefixOf(*found) + PathOf(*found);
  }
}

void Tree::Write(const ListRequest& request) {
  if (request.value) {
    const int item = ToInt32(*request.value);
    if (item < 0) Fail(Error::NoRecord);
    return item ? Choose(item) : ChooseNone();
  }
  std::string_view path = *request.text;
  const Prefix prefix = TakePrefix(path);
  // The path is only followed, and nothing is created. An empty path ends at the root, which can't
  // be selected.
  Item* item = &items_.root();
  while (item && !path.empty()) item = items_.Find(*item, TakePart(path, {&separator, 1}));
  if (!item || item == &items_.root()) FailWithoutItem(*request.text);
  Give(*item, prefix);
  Select(item);
}

// --- Pictures ---

// Reads "{leaf|closed|open|...}". The second three pictures are for the chosen item. The first picture is the
// default for all that are missing, the second one also for open branches.
void Tree::SetFormat(std::string_view format) {
  format_ = format;
  const size_t begin = format.find('{'), end = format.find('}', begin);
  if (begin == format.npos) return;
  if (end == format.npos) Fail(Error::FileName);
  std::string_view names = format.substr(begin + 1, end - begin - 1);
  int* const slots[] = {&usualPictures_[0],       &usualPictures_[1],
                        &usualPictures_[2],       &usualChosenPictures_[0],
                        &usualChosenPictures_[1], &usualChosenPictures_[2]};
  for (size_t slot = 0; slot < std::size(slots) && !names.empty(); ++slot) {
    const int picture = PictureNamed(TakePart(names, "|"));
    *slots[slot] = picture;
    // "{a|b}" first gives a to all six slots, then b to closed and open branches, selected or not,
    // so only leaves keep a. A third name replaces the open ones, and further names the selected
    // ones.
    if (slot == 0) std::for_each(std::begin(slots), std::end(slots), [&](int* s) { *s = picture; });
    if (slot == 1) *slots[2] = *slots[4] = *slots[5] = picture;
    if (slot == 2) *slots[5] = picture;
  }
  MarkStale();
}

void Tree::SetStatePictures(std::string_view names) {
  // Filled first and stored only at the end, so a failure leaves the old pictures in use.
  std::vector<Picture> states;
  for (std::string_view rest = names; !rest.empty() && states.size() < kHighestState;) {
    states.push_back(owner_.NeedPicture(TrimLeft(TakePart(rest, "|"))));
    const Picture &first = states.front(), &last = states.back();
    if (first.width != last.width || first.height != last.height) Fail(Error::NotAllowed);
  }
  states_ = std::move(states);
  stateNames_ = names;
  MarkStale();
}

void AddTrees(Kinds& kinds) {
  kinds.push_back({kTreeView, "TREE_VIEW", 0x0200, MakeControl<Tree, ListRequest>});
}

}  // namespace vlt::gui
