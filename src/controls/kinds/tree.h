// A tree of items. Programs identify an item by its number, which is its position in the whole tree, or by
// its path: the texts of all its parents and its own. A path may begin with further data of the item:
// "{picture;state;tag}".
#pragma once

#include <deque>

#include "controls/kinds/item_control.h"
#include "controls/kinds/tree_items.h"

namespace vlt::gui {

class Tree : public ItemControl, private ui::TypingRule {
 public:
  using Item = TreeItems::Item;
  Tree(Controls& owner, const ControlKind& kind, const ListRequest& request);

  // --- Functions for programs (trees.cc) ---
  void Read(ListRequest& request) override;
  void Write(const ListRequest& request) override;
  void Load(ListRequest& request) override;

  int count() const override { return items_.count(); }
  std::string TextOf(int item) const override;
  // Renames the item or moves it to another path.
  void SetItemText(int item, std::string_view text) override;
  int ItemInRow(int row) const override { return items_.NumberOf(*items_.AtRow(row)); }
  int ChosenCount() const override { return CountChosen(false); }
  int CountChosen(bool endsOnly) const;
  int Chosen(int index = 1) const override;
  void Choose(int item, bool on = true) override;
  void ChooseNone() override;

  Item& Need(int number) const;  // throws Error::NoRecord; 0: the first item
  int CountChildren(const Item& item) const;
  void Open(Item& item, bool open);
  // Also opens its following siblings and everything below them; null: the whole tree.
  void OpenFrom(Item* item, bool open);
  void Sort(int how);
  bool isSorted;

  const std::string& format() const { return format_; }
  void SetFormat(std::string_view format);  // pictures for leaves, closed and open branches
  const std::string& statePictures() const { return stateNames_; }
  void SetStatePictures(std::string_view names);
  int stateCount() const { return static_cast<int>(states_.size()); }
  void SetState(Item& item, int state);  // throws Error::Range
  int autoState = 0;  // a click changes the state: 1 through all states, else up to this one
  // State of a branch whose items have different states; 0: states don't affect branches.
  int mixedState = 0;
  int chosenState = 0;  // items in this state count as chosen; 0: only the selected item
  int prefixes = 0;     // 1: prefixes are accepted when writing, 2: also returned when reading
  bool reportsBranches = false, allowsEdit = false;

  // --- The user's actions (tree_keys.cc) ---
  bool HandleEvent(const ui::Event& event) override;
  void ForgetEvents() override { touched_.clear(), ItemControl::ForgetEvents(); }
  bool Owns(ui::Id id) override;
  void FocusLost() override { EndEdit(true), ItemControl::FocusLost(); }
  bool Close() override;
  void EditLabel();
  void ShowChanges() override;
  ui::View* focusView() override;
  std::optional<Rgb> lineColour;

 protected:
  bool ChangesItems() const override { return true; }
  void ShowItems() override;
  ui::RowsLook LookOfRows() const override;
  bool UsesWindowFont() const override { return false; }
  int CurrentRow() const override { return chosen_ ? items_.RowOf(*chosen_) : -1; }
  void MoveTo(int row, Choice choice) override;
  std::string LabelOf(int row) const override { return items_.AtRow(row)->text; }
  bool TakeKey(const ui::Event& event) override;
  bool TakeSpace() override;

 private:
  struct Prefix {
    bool isGiven = false;
    int picture = -1, state = 0;
    std::string tag;
  };
  Prefix TakePrefix(std::string_view& text);
  std::string PrefixOf(const Item& item) const;
  std::string PathOf(const Item& item) const;
  void Give(Item& item, const Prefix& prefix);

  bool Add(int position, std::string_view path);
  bool FindPlaceBehind(int item, std::string_view& path, Item*& parent, Item*& behind) const;
  Item& Create(Item& parent, Item* behind, std::string_view text, const Prefix& prefix,
               bool isLast);
  Item* PlaceIn(const Item& parent, std::string_view text) const;
  void Remove(Item& item);
  void SpreadUp(Item* parent, int state);

  void Select(Item* item);
  void Toggle(Item& item, bool open);
  void ClickState(Item& item);
  void Touch(Item& item, char code);
  void EndEdit(bool keep);
  // Into a label that is being edited.
  bool Type(ui::FieldText& field, std::string_view typed) const override;

  // ui::Rows
  int Count() const override { return items_.shown(); }
  std::string Text(int row, int column) const override;
  bool IsSelected(int row) const override { return items_.AtRow(row) == chosen_; }
  Picture Icon(int row) const override;
  int State(int row) const override { return items_.AtRow(row)->state; }
  Picture StatePicture(int row) const override;
  bool IsTree() const override { return true; }
  Branch BranchOf(int row) const override;
  int Depth(int row) const override;
  bool HasNextSibling(int row, int depth) const override;

  TreeItems items_;
  Item* chosen_ = nullptr;
  // Items of queued events about branches and states; null if the item was deleted.
  std::deque<Item*> touched_;

  // Default pictures of a leaf, a closed and an open branch.
  int usualPictures_[3] = {-1, -1, -1};
  int usualChosenPictures_[3] = {-1, -1, -1};  // the same for the selected item
  std::string format_, stateNames_;
  std::vector<Picture> states_;  // index 0: state 1
  std::unique_ptr<ui::FieldView> editor_;
};

}  // namespace vlt::gui
