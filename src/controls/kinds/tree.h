// Items inside items. Programs name one by its number, its place in the whole tree, or by its path: the texts
// of all above it and its own. In front of a path may stand what else an item has: "{picture;state;tag}".
#pragma once

#include <deque>

#include "controls/kinds/item_control.h"
#include "controls/kinds/tree_items.h"

namespace vlt::gui {

class Tree : public ItemControl, private ui::TypingRule {
 public:
  using Item = TreeItems::Item;
  Tree(Controls& owner, const ControlKind& kind, const ListRequest& request);

  // --- For programs (trees.cc) ---
  void Read(ListRequest& request) override;
  void Write(const ListRequest& request) override;
  void Load(ListRequest& request) override;

  int count() const override { return items_.count(); }
  std::string TextOf(int item) const override;
  void SetItemText(int item, std::string_view text) override;  // renames it, or moves it elsewhere
  int ItemInRow(int row) const override { return items_.NumberOf(*items_.AtRow(row)); }
  int ChosenCount() const override { return CountChosen(false); }
  int CountChosen(bool endsOnly) const;
  int Chosen(int index = 1) const override;
  void Choose(int item, bool on = true) override;
  void ChooseNone() override;

  Item& Need(int number) const;  // Error::NoRecord; the first one for 0
  int CountChildren(const Item& item) const;
  void Open(Item& item, bool open);
  void OpenFrom(Item* item, bool open);  // with those behind it and all below them; null: all
  void Sort(int how);
  bool isSorted;

  const std::string& format() const { return format_; }
  void SetFormat(std::string_view format);  // pictures for ends, closed and open branches
  const std::string& statePictures() const { return stateNames_; }
  void SetStatePictures(std::string_view names);
  int stateCount() const { return static_cast<int>(states_.size()); }
  void SetState(Item& item, int state);  // Error::Range
  int autoState = 0;    // a click goes through the states: 1 all, else up to this one
  int mixedState = 0;   // of a branch that holds different ones; 0: they do not spread
  int chosenState = 0;  // items in this state count as chosen; 0: the one with the mark
  int prefixes = 0;     // 1: in front of what is written, 2: of what is read too
  bool reportsBranches = false, allowsEdit = false;

  // --- For people (tree_keys.cc) ---
  bool Take(const ui::Event& event) override;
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
  bool Type(ui::FieldText& field, std::string_view typed) const override;  // into a label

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
  bool GoesOn(int row, int depth) const override;

  TreeItems items_;
  Item* chosen_ = nullptr;
  std::deque<Item*> touched_;  // by what was reported of branches and states; null once it is gone

  int usualPictures_[3] = {-1, -1, -1};        // of an end, a closed and an open branch
  int usualChosenPictures_[3] = {-1, -1, -1};  // ... while it has the mark
  std::string format_, stateNames_;
  std::vector<Picture> states_;  // from state 1 on
  std::unique_ptr<ui::FieldView> editor_;
};

}  // namespace vlt::gui
