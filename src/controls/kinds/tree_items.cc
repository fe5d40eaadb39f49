/*
 * Keeps a tree in which numbers, rows and texts are found without visiting all items. Siblings lie
 * in blocks, and both items and blocks carry sums of what they contain, so Locate and PlaceOf can
 * skip whole blocks and branches. Attach and Detach are the base for inserting, moving and
 * removing; they keep sums, blocks and the index of texts in step. A closed item counts only
 * itself as shown, whereas its blocks count their items as if it were open, and Open relies on
 * that.
 */
#include "controls/kinds/tree_items.h"

#include <algorithm>
#include <functional>

#include "base/text.h"

namespace vlt::gui {
namespace {

constexpr size_t kMostInBlock = 512;

// Different parents or texts may share a key, so a lookup must still compare the entry itself.
size_t KeyOf(const void* parent, std::string_view text) {
  return std::hash<std::string_view>()(text) ^ std::hash<const void*>()(parent) * 31;
}

auto Placed(auto& among, const auto* wanted) {
  return std::find_if(among.begin(), among.end(),
                      [&](const auto& one) { return one.get() == wanted; });
}

}  // namespace

TreeItems::TreeItems() : owner_(std::make_unique<Item>()), root_(*owner_) {
  root_.isOpen = true;
}

int TreeItems::count() const {
  return root_.sums_.all - 1;
}
int TreeItems::shown() const {
  return root_.sums_.shown - 1;
}

// --- Positions: the root has 0, its first child 1 ---

TreeItems::Item* TreeItems::Locate(int place, int Sums::*sum) const {
  if (place < 0 || place >= root_.sums_.*sum) return nullptr;
  Item* item = &root_;
  while (place > 0) {
    // Steps past the item itself to what is below it. If A has the children A1 and A2 and is
    // followed by B, number 4 becomes 3, skipping the 3 items of A leaves 0, and B is reached.
    --place;
    auto block = item->blocks_.begin();
    for (; place >= (*block)->sums.*sum; ++block) place -= (*block)->sums.*sum;
    auto child = (*block)->items.begin();
    for (; place >= (*child)->sums_.*sum; ++child) place -= (*child)->sums_.*sum;
    item = child->get();
  }
  return item;
}

int TreeItems::PlaceOf(const Item& item, int Sums::*sum) const {
  int place = 0;
  for (const Item* at = &item; at->parent_; at = at->parent_) {
    ++place;
    for (const auto& block : at->parent_->blocks_) {
      if (block.get() == at->block_) break;
      place += block->sums.*sum;
    }
    for (const auto& sibling : at->block_->items) {
      if (sibling.get() == at) break;
      place += sibling->sums_.*sum;
    }
  }
  return place;
}

TreeItems::Item* TreeItems::At(int number) const {
  return number < 1 ? nullptr : Locate(number, &Sums::all);
}
int TreeItems::NumberOf(const Item& item) const {
  return PlaceOf(item, &Sums::all);
}
TreeItems::Item* TreeItems::AtRow(int row) const {
  return row < 0 ? nullptr : Locate(row + 1, &Sums::shown);
}
int TreeItems::RowOf(const Item& item) const {
  for (const Item* above = item.parent_; above; above = above->parent_)
    if (!above->isOpen) return -1;
  return PlaceOf(item, &Sums::shown) - 1;
}

// --- Siblings ---

TreeItems::Item* TreeItems::Find(const Item& parent, std::string_view text) const {
  Item* found = nullptr;
  const auto [begin, end] = index_.equal_range(KeyOf(&parent, text));
  for (auto at = begin; at != end; ++at) {
    Item* item = at->second;
    if (item->parent_ != &parent || item->text != text) continue;
    // Siblings can have the same text, and the index has no order, so the lowest number decides.
    if (!found || NumberOf(*item) < NumberOf(*found)) found = item;
  }
  return found;
}

TreeItems::Item* TreeItems::LastChild(const Item& parent) const {
  return parent.HasChildren() ? parent.blocks_.back()->items.back().get() : nullptr;
}

bool TreeItems::IsLast(const Item& item) const {
  return LastChild(*item.parent_) == &item;
}

TreeItems::Item* TreeItems::PlaceFor(const Item& parent, std::string_view text) const {
  auto isBefore = [&](std::string_view wanted, const std::unique_ptr<Item>& item) {
    return CompareIgnoringCase(wanted, item->text) < 0;
  };
  const auto& blocks = parent.blocks_;
  auto block = std::upper_bound(
      blocks.begin(), blocks.end(), text,
      [&](std::string_view wanted, const auto& b) { return isBefore(wanted, b->items.front()); });
  if (block == blocks.begin()) return nullptr;
  const auto& items = (*--block)->items;
  // The first item of this block isn't greater than the text, so there is an item before the
  // bound. A text equal to existing ones goes behind them.
  return std::upper_bound(items.begin(), items.end(), text, isBefore)[-1].get();
}

// --- Changes ---

void TreeItems::Add(Item& item, Sums change) {
  for (Item* at = &item;; at = at->parent_) {
    at->sums_.all += change.all;
    at->sums_.shown += change.shown;
    if (!at->parent_) return;
    at->block_->sums.all += change.all;
    at->block_->sums.shown += change.shown;
    // The block has still taken the change, because it counts as if its parent were open. From a
    // closed parent upwards, nothing of it is visible.
    if (!at->parent_->isOpen) change.shown = 0;
  }
}

void TreeItems::Enter(Item& item) {
  index_.emplace(KeyOf(item.parent_, item.text), &item);
}

void TreeItems::Forget(Item& item) {
  const auto [begin, end] = index_.equal_range(KeyOf(item.parent_, item.text));
  const auto found = std::find_if(begin, end, [&](const auto& e) { return e.second == &item; });
  if (found != end) index_.erase(found);
}

// `behind` must be a child of `parent`. The item may bring a whole branch, whose sums are added in
// one step.
void TreeItems::Attach(std::unique_ptr<Item> owned, Item& parent, Item* behind) {
  Item& item = *owned;
  auto& blocks = parent.blocks_;
  if (blocks.empty()) blocks.push_back(std::make_unique<Block>());
  auto block = behind ? Placed(blocks, behind->block_) : blocks.begin();
  auto& items = (*block)->items;
  items.insert(behind ? Placed(items, behind) + 1 : items.begin(), std::move(owned));
  item.parent_ = &parent;
  item.block_ = block->get();
  item.block_->sums.all += item.sums_.all;
  item.block_->sums.shown += item.sums_.shown;
  Add(parent, {item.sums_.all, parent.isOpen ? item.sums_.shown : 0});
  Enter(item);
  if (items.size() < kMostInBlock) return;

  // Moves the second half to a new block.
  auto half = std::make_unique<Block>();
  const auto middle = items.begin() + kMostInBlock / 2;
  for (auto moved = middle; moved != items.end(); ++moved) {
    (*moved)->block_ = half.get();
    half->sums.all += (*moved)->sums_.all;
    half->sums.shown += (*moved)->sums_.shown;
    half->items.push_back(std::move(*moved));
  }
  items.erase(middle, items.end());
  (*block)->sums.all -= half->sums.all;
  (*block)->sums.shown -= half->sums.shown;
  // Items keep their addresses, and the parent's sums stay the same, because its items are only
  // divided: 512 become 256 and 256.
  blocks.insert(block + 1, std::move(half));
}

std::unique_ptr<TreeItems::Item> TreeItems::Detach(Item& item) {
  Forget(item);
  Item& parent = *item.parent_;
  Add(parent, {-item.sums_.all, parent.isOpen ? -item.sums_.shown : 0});
  Block& block = *item.block_;
  block.sums.all -= item.sums_.all;
  block.sums.shown -= item.sums_.shown;
  const auto place = Placed(block.items, &item);
  std::unique_ptr<Item> owned = std::move(*place);
  block.items.erase(place);
  // LastChild and HasChildren rely on there being no empty block.
  if (block.items.empty()) parent.blocks_.erase(Placed(parent.blocks_, &block));
  return owned;
}

TreeItems::Item& TreeItems::Insert(Item& parent, Item* behind, std::string_view text) {
  auto owned = std::make_unique<Item>();
  Item& item = *owned;
  item.text = text;
  Attach(std::move(owned), parent, behind);
  return item;
}

// The children and their index entries stay as they are, because the item's address doesn't
// change. `parent` must not be inside `item`.
void TreeItems::Move(Item& item, Item& parent, Item* behind) {
  Attach(Detach(item), parent, behind);
}

// Destroys a branch without recursion, because nested destructors would overflow the stack in a deep branch.
void TreeItems::TakeApart(Item& top) {
  std::vector<std::unique_ptr<Item>> all;
  auto take = [&all](Item& item) {
    for (const auto& block : item.blocks_)
      for (auto& child : block->items) all.push_back(std::move(child));
    item.blocks_.clear();
  };
  take(top);
  // The list grows during the loop. Each item loses its children before it is destroyed.
  for (size_t i = 0; i < all.size(); ++i) take(*all[i]);
}

void TreeItems::Remove(Item& item) {
  // Detach removes only the index entry of the item itself; those below it would keep pointers to
  // destroyed items.
  ForBranch(item, [&](Item& below) {
    if (&below != &item) Forget(below);
    return true;
  });
  TakeApart(*Detach(item));
}

void TreeItems::Clear() {
  index_.clear();
  TakeApart(root_);
  root_.sums_ = {1, 1};
}

void TreeItems::SetText(Item& item, std::string_view text) {
  Forget(item);
  item.text = text;
  Enter(item);
}

void TreeItems::Open(Item& item, bool open) {
  if (open == item.isOpen) return;
  int below = 0;
  // A closed branch with two closed children has 1 as its own shown sum, but its blocks say 2.
  // Opening it adds 2 to the branch and upwards, as far as the parents are open.
  for (const auto& block : item.blocks_) below += block->sums.shown;
  item.isOpen = open;
  Add(item, {0, open ? below : -below});
}

void TreeItems::SortChildren(Item& item) {
  std::vector<std::unique_ptr<Item>> all;
  for (const auto& block : item.blocks_)
    for (auto& child : block->items) all.push_back(std::move(child));
  std::stable_sort(all.begin(), all.end(), [](const auto& a, const auto& b) {
    return CompareIgnoringCase(a->text, b->text) < 0;
  });
  auto next = all.begin();
  // Refills the blocks in their old sizes. The parent's sums and the index keys don't depend on
  // the order, so only the block sums are made anew.
  for (const auto& block : item.blocks_) {
    block->sums = {};
    for (auto& child : block->items) {
      child = std::move(*next++);
      child->block_ = block.get();
      block->sums.all += child->sums_.all;
      block->sums.shown += child->sums_.shown;
    }
  }
}

}  // namespace vlt::gui
