// Display of trees, and the user's actions.
#include <algorithm>

#include "base/typed_text.h"
#include "controls/kinds/tree.h"
#include "terminal/forms.h"

namespace vlt::gui {

void Tree::ShowItems() {
  if (!rows_) return;
  rows_->SetColumns({}, false);
  // The view fetches texts, pictures and branches from this object by row.
  rows_->SetRows(this);
  shownRow_ = kNotShown;
  MarkStale();
}

std::string Tree::Text(int row, int) const {
  return items_.AtRow(row)->text;
}

ui::Rows::Branch Tree::BranchOf(int row) const {
  const Item& item = *items_.AtRow(row);
  return !item.HasChildren() ? kLeaf : item.isOpen ? kOpen : kClosed;
}

// Top-level items have depth 0. Counting begins at -1 because their step up to the root is counted
// too.
int Tree::Depth(int row) const {
  int depth = -1;
  for (const Item* at = items_.AtRow(row); at->parent(); at = at->parent()) ++depth;
  return depth;
}

bool Tree::HasNextSibling(int row, int depth) const {
  const Item* at = items_.AtRow(row);
  // Goes up to the ancestor at that depth: from a row of depth 3, depth 1 is two parents away.
  for (int above = Depth(row) - depth; above > 0; --above) at = at->parent();
  return !items_.IsLast(*at);
}

ui::RowsLook Tree::LookOfRows() const {
  ui::RowsLook look = ItemControl::LookOfRows();
  look.hasLines = HasOption('|');
  look.lines = lineColour;
  return look;
}

Picture Tree::Icon(int row) const {
  const Item& item = *items_.AtRow(row);
  const int* usual = &item == chosen_ ? usualChosenPictures_ : usualPictures_;
  // BranchOf serves as an index here, so its order of leaf, closed and open must match the arrays.
  const int picture = item.picture >= 0 ? item.picture : usual[BranchOf(row)];
  return picture < 0 ? Picture() : pictures_[static_cast<size_t>(picture)].picture;
}

Picture Tree::StatePicture(int row) const {
  const int state = State(row);
  return state < 1 || state > stateCount() ? Picture() : states_[static_cast<size_t>(state - 1)];
}

// --- Branches ---

void Tree::Open(Item& item, bool open) {
  items_.Open(item, open);
  MarkStale();
}

void Tree::OpenFrom(Item* first, bool open) {
  Item& parent = first ? *first->parent() : items_.root();
  bool isBehind = !first;
  items_.ForChildren(parent, [&](Item& sibling) {
    isBehind = isBehind || &sibling == first;
    if (!isBehind) return true;
    items_.ForBranch(sibling, [&](Item& item) {
      // Leaves are marked as open too, so children they get later are shown at once.
      items_.Open(item, open);
      return true;
    });
    return true;
  });
  MarkStale();
}

// Reports an event for this item. READ then makes it the current one.
void Tree::Touch(Item& item, char code) {
  constexpr size_t kMost = 25;
  touched_.push_back(&item);
  // The oldest entry gives way, so a program that doesn't read can't make the queue grow without
  // end.
  if (touched_.size() > kMost) touched_.pop_front();
  nextCode_ = code;
  Report();
}

void Tree::Toggle(Item& item, bool open) {
  if (!item.HasChildren() || item.isOpen == open) return;
  items_.Open(item, open);
  // Closing may have hidden the selected item, which RowOf reports as -1. The branch is then
  // selected instead.
  if (chosen_ && items_.RowOf(*chosen_) < 0) {
    chosen_ = &item;
    Changed();
  }
  MarkStale();
  if (reportsBranches) Touch(item, open ? '+' : '-');
}

void Tree::ClickState(Item& item) {
  if (!autoState) return Touch(item, 'S');
  // An item in state 0 takes no part. With autoState 2 and four pictures, clicks lead from 1 to 2
  // and back to 1; with autoState 1, they go through all four.
  if (!item.state || states_.empty()) return;
  const int last = autoState == 1 ? stateCount() : std::min(autoState, stateCount());
  SetState(item, item.state >= last ? 1 : item.state + 1);
}

// --- Navigation ---

void Tree::MoveTo(int row, Choice) {
  Item* item = items_.AtRow(row);
  if (!item || item == chosen_) return;
  Select(item);
  Changed();
}

// Right opens a closed branch; in an open one it goes to the first child, which is in the next
// row. Left closes an open branch and otherwise goes to the parent, unless that is the root.
bool Tree::TakeKey(const ui::Event& event) {
  const bool opens = event.code == ui::kKeyRight;
  if (!opens && event.code != ui::kKeyLeft) return ItemControl::TakeKey(event);
  if (!chosen_) return true;
  if (chosen_->HasChildren() && chosen_->isOpen != opens) {
    Toggle(*chosen_, opens);
  } else if (opens && chosen_->HasChildren()) {
    MoveTo(CurrentRow() + 1, Choice::kAlone);
  } else if (!opens && chosen_->parent() != &items_.root()) {
    MoveTo(items_.RowOf(*chosen_->parent()), Choice::kAlone);
  }
  return true;
}

bool Tree::TakeSpace() {
  if (states_.empty() || !chosen_) return false;
  ClickState(*chosen_);
  return true;
}

bool Tree::HandleEvent(const ui::Event& event) {
  if (editor_ && event.source == editor_->id()) {
    if (event.kind != ui::Event::kKey) return true;
    if (event.code != ui::kKeyEnter && event.code != ui::kKeyEscape) return false;
    EndEdit(event.code == ui::kKeyEnter);
    nextCode_ = kNothing;
    return true;
  }
  // The release that follows a double click must not end the edit which that click has just begun.
  if (event.kind != ui::Event::kRelease) EndEdit(true);
  // The code is used as a row only by the three kinds handled below.
  Item* item = items_.AtRow(event.code);
  switch (event.kind) {
    case ui::Event::kToggled:
      if (item) Toggle(*item, !item->isOpen);
      return true;
    case ui::Event::kStatePicked:
      if (item) ClickState(*item);
      return true;
    case ui::Event::kPicked:
      if (!item || !event.twice) break;
      owner_.focus().Give(this, MovedBy::kMouse);
      Toggle(*item, !item->isOpen);
      if (allowsEdit) {
        EditLabel();
      } else {
        nextCode_ = kDoubleClicked;
        Report();
      }
      return true;
    default:
      break;
  }
  return ItemControl::HandleEvent(event);
}

// --- Editing a label in place ---

bool Tree::Owns(ui::Id id) {
  return ItemControl::Owns(id) || (editor_ && editor_->id() == id);
}

// Moves the editor with its item.
void Tree::ShowChanges() {
  ItemControl::ShowChanges();
  // An item in no visible row leaves the editor without a place. EndEdit resets editor_, hence the
  // second test.
  if (editor_ && CurrentRow() < 0) EndEdit(true);
  if (editor_) editor_->Place(rows_->PlaceOf(CurrentRow()));
}

bool Tree::Type(ui::FieldText& field, std::string_view typed) const {
  std::string text = AsTyped(typed, false, owner_.separator);
  std::erase(text, separator);  // in a path, it would begin another level
  return !text.empty() && PutTyped(field, text, 0);
}

void Tree::EditLabel() {
  if (!rows_ || !chosen_ || editor_) return;
  shownRow_ = kNotShown;
  // Brings the view up to date before it is asked for the place of the row.
  ShowChanges();
  editor_ = NewMaker()->NewField(rows_->PlaceOf(CurrentRow()));
  editor_->SetRule(this);
  editor_->SetText({chosen_->text, 0, static_cast<int>(chosen_->text.size())});
  editor_->Change(
      {.shown = ui::ViewState::kOn, .onTop = ui::ViewState::kOn, .focused = ui::ViewState::kOn});
}

ui::View* Tree::focusView() {
  if (editor_) return editor_.get();
  return rows_.get();
}

bool Tree::Close() {
  // EndEdit resets editor_, so this must be asked before.
  const bool isOpen = editor_ != nullptr;
  EndEdit(false);
  return isOpen;
}

// Without `keep`, or if the text is empty or unchanged, the label stays and no event is reported.
// The editor is gone before the focus and the item are changed, so a nested call returns at once.
void Tree::EndEdit(bool keep) {
  if (!editor_) return;
  const std::string text = editor_->Text().text;
  editor_.reset();
  if (owner_.focus().now() == this) rows_->Change({.focused = ui::ViewState::kOn});
  if (!keep || !chosen_ || text.empty() || text == chosen_->text) return;
  items_.SetText(*chosen_, text);
  MarkStale();
  const char nextCode = nextCode_;  // belongs to the click that has ended the edit
  Touch(*chosen_, 'C');
  nextCode_ = nextCode;
}

}  // namespace vlt::gui
