// The items of a tree. Each is found by its number, which is its place in the whole tree with closed branches
// counted too, by the row on which it is shown, or by its text among its siblings; each takes no walk. So
// siblings stand in blocks that know how many items lie in them, and an index has their texts.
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

  Item& root() { return root_; }  // holds the items at the top, and is none itself
  const Item& root() const { return root_; }
  int count() const;  // of all items
  int shown() const;  // of those not in a closed branch

  // From 1; null beyond the last one.
  Item* At(int number) const;
  int NumberOf(const Item& item) const;
  // From 0; null beyond the last one, -1 in a closed branch.
  Item* AtRow(int row) const;
  int RowOf(const Item& item) const;

  Item* Find(const Item& parent, std::string_view text) const;  // the first such child, or null
  Item* LastChild(const Item& parent) const;
  bool IsLast(const Item& item) const;
  // Behind which child this text belongs where siblings are sorted; null: in front of them all.
  Item* PlaceFor(const Item& parent, std::string_view text) const;

  // Behind that child, or null: in front of them all.
  Item& Insert(Item& parent, Item* behind, std::string_view text);
  void Move(Item& item, Item& parent, Item* behind);
  void Remove(Item& item);  // with all that it holds
  void Clear();
  void SetText(Item& item, std::string_view text);
  void Open(Item& item, bool open);
  void SortChildren(Item& item);

  // Of the item and all below it, in their order, until the callback gives false: then what lies below that
  // one is passed over.
  template <typename Visit>
  void ForBranch(Item& top, Visit visit) const;
  template <typename Visit>
  void ForBranch(const Item& top, Visit visit) const {
    ForBranch(const_cast<Item&>(top), visit);
  }
  // Until the callback gives false.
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
  Sums sums;  // of these with their branches
};

struct TreeItems::Item {
  std::string text;  // SetText changes it
  std::string tag;
  int picture = -1;  // -1: as its place in the tree has it
  int state = 0;
  bool isOpen = false;

  Item* parent() const { return parent_; }
  bool HasChildren() const { return !blocks_.empty(); }

 private:
  friend class TreeItems;
  Item* parent_ = nullptr;
  Block* block_ = nullptr;  // in which it stands
  std::vector<std::unique_ptr<Block>> blocks_;
  Sums sums_ = {1, 1};  // of itself and its branch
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
