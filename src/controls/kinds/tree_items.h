// The items of a tree. An item can be found by its number, which is its position in the whole tree including
// closed branches, by its visible row, or by its text among its siblings. None of these walks through the
// tree: siblings are stored in blocks that know their number of items, and an index contains their texts.
#pragma once

#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace vlt::gui {

class TreeItems {
 public:
  struct Item;

  TreeItems();
  ~TreeItems() { Clear(); }
  TreeItems(const TreeItems&) = delete;

  Item& root() { return root_; }  // contains the top-level items, and isn't an item itself
  const Item& root() const { return root_; }
  int count() const;  // number of all items
  int shown() const;  // number of items outside closed branches

  // From 1; null after the last one.
  Item* At(int number) const;
  int NumberOf(const Item& item) const;
  // From 0; null after the last one. RowOf returns -1 in a closed branch.
  Item* AtRow(int row) const;
  int RowOf(const Item& item) const;

  // The first child with that text, or null.
  Item* Find(const Item& parent, std::string_view text) const;
  Item* LastChild(const Item& parent) const;
  bool IsLast(const Item& item) const;
  // Returns the child after which this text belongs among sorted siblings. Null: before all of them.
  Item* PlaceFor(const Item& parent, std::string_view text) const;

  // `behind`: the preceding sibling, or null for the first place.
  Item& Insert(Item& parent, Item* behind, std::string_view text);
  void Move(Item& item, Item& parent, Item* behind);
  void Remove(Item& item);  // including everything below it
  void Clear();
  void SetText(Item& item, std::string_view text);
  void Open(Item& item, bool open);
  void SortChildren(Item& item);

  // Visits the item and everything below it, in order. If the callback returns false, the items below that
  // one are skipped.
  template <typename Visit>
  void ForBranch(Item& top, Visit visit) const;
  template <typename Visit>
  void ForBranch(const Item& top, Visit visit) const {
    ForBranch(const_cast<Item&>(top), visit);
  }
  // Stops when the callback returns false.
  template <typename Visit>
  void ForChildren(const Item& parent, Visit visit) const;

 private:
  struct Sums {
    int all = 0, shown = 0;
  };
  struct Block;

  Item* Locate(int place, int Sums::*sum) const;
  int PlaceOf(const Item& item, int Sums::*sum) const;
  void Add(Item& item, Sums change);
  void Attach(std::unique_ptr<Item> item, Item& parent, Item* behind);
  std::unique_ptr<Item> Detach(Item& item);
  void Enter(Item& item);
  void Forget(Item& item);
  void TakeApart(Item& top);

  std::unique_ptr<Item> owner_;
  Item& root_;
  std::unordered_multimap<size_t, Item*> index_;  // by parent and text
};

struct TreeItems::Block {
  std::vector<std::unique_ptr<Item>> items;
  Sums sums;  // for these items and everything below them
};

struct TreeItems::Item {
  std::string text;  // change it only by SetText
  std::string tag;
  int picture = -1;  // -1: the default for its place in the tree
  int state = 0;
  bool isOpen = false;

  Item* parent() const { return parent_; }
  bool HasChildren() const { return !blocks_.empty(); }

 private:
  friend class TreeItems;
  Item* parent_ = nullptr;
  Block* block_ = nullptr;  // the block that contains it
  std::vector<std::unique_ptr<Block>> blocks_;
  Sums sums_ = {1, 1};  // for itself and everything below it
};

template <typename Visit>
void TreeItems::ForBranch(Item& top, Visit visit) const {
  std::vector<Item*> waiting = {&top};
  while (!waiting.empty()) {
    Item& item = *waiting.back();
    waiting.pop_back();
    if (!visit(item)) continue;
    for (auto block = item.blocks_.rbegin(); block != item.blocks_.rend(); ++block)
      for (auto child = (*block)->items.rbegin(); child != (*block)->items.rend(); ++child)
        waiting.push_back(child->get());
  }
}

template <typename Visit>
void TreeItems::ForChildren(const Item& parent, Visit visit) const {
  for (const auto& block : parent.blocks_)
    for (const auto& child : block->items)
      if (!visit(*child)) return;
}

}  // namespace vlt::gui
