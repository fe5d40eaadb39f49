// Properties of trees. Most refer to the item chosen by 'Item.
#include "controls/kinds/tree.h"
#include "controls/properties.h"

namespace vlt::gui {
namespace {

Tree& TreeOf(PropertyCall& c) {
  return static_cast<Tree&>(c.control);
}
// Looks the item up by its stored number at each call, so no reference outlives a change of the
// tree. A program has to set the item number before it uses properties that come through here.
Tree::Item& ItemOf(PropertyCall& c) {
  return TreeOf(c).Need(TreeOf(c).item);
}

void StateBitmaps(PropertyCall& c) {
  if (!c.writes) return c.Give(TreeOf(c).statePictures());
  TreeOf(c).SetStatePictures(c.text);
}

void Children(PropertyCall& c) {
  c.Give(Number(TreeOf(c).CountChildren(ItemOf(c))));
}

void SelectedChildren(PropertyCall& c) {
  // Without a state that counts as chosen there is nothing to count by, so this is an error and
  // not 0.
  if (!TreeOf(c).chosenState) Fail(Error::NoMember);
  c.Give(Number(TreeOf(c).CountChosen(true)));
}

void ItemState(PropertyCall& c) {
  if (!c.writes) return c.Give(Number(ItemOf(c).state));
  TreeOf(c).SetState(ItemOf(c), c.Integer());
}

void Edit(PropertyCall& c) {
  Tree& tree = TreeOf(c);
  if (!c.writes) return c.Give(Number(tree.allowsEdit));
  const int32_t value = c.Integer();
  if (value < -1 || value > 1) Fail(Error::NoMember);
  // -1 is an action, not a setting: it calls EditLabel and leaves allowsEdit as it was. 0 and 1
  // are stored.
  if (value < 0) return tree.EditLabel();
  tree.allowsEdit = value == 1;
}

// 2 and -2 open or close the whole branch and its following siblings. Item 0 means the whole tree.
void Expanded(PropertyCall& c) {
  Tree& tree = TreeOf(c);
  if (!c.writes) {
    // Item 0 stands for the whole tree, which has no single state to report.
    if (!tree.item) Fail(Error::NoMember);
    return c.Give(Number(ItemOf(c).isOpen));
  }
  const int32_t how = c.Integer();
  // Has to come before the calls of ItemOf below, which need a real item number.
  if (!tree.item) return tree.OpenFrom(nullptr, how != 0);
  // The sign gives the direction, so 2 opens and -2 closes from this item on. The other values
  // reach the last line and affect this one item: 1 opens it, 0 and -1 close it.
  if (how == 2 || how == -2) return tree.OpenFrom(&ItemOf(c), how > 0);
  tree.Open(ItemOf(c), how > 0);
}

}  // namespace

void AddTreeProperties(PropertyEntries& entries) {
  const PropertyEntry own[] = {
      {Property::kStateBitmaps, StateBitmaps},
      {Property::kAutoState,
       [](PropertyCall& c) { c.Value(TreeOf(c).autoState, 0, TreeOf(c).stateCount()); }},
      {Property::kCascadeState,
       [](PropertyCall& c) { c.Value(TreeOf(c).mixedState, INT32_MIN, TreeOf(c).stateCount()); }},
      {Property::kSelectStateMask,
       [](PropertyCall& c) { c.Value(TreeOf(c).chosenState, INT32_MIN, TreeOf(c).stateCount()); }},
      {Property::kChildren, Children},
      {Property::kSelectedChildren, SelectedChildren},
      {Property::kItemState, ItemState},
      {Property::kItemTag, [](PropertyCall& c) { c.Value(ItemOf(c).tag, kTextLimit); }},
      {Property::kEdit, Edit},
      {Property::kExpanded, Expanded},
      {Property::kNotifyExpand, [](PropertyCall& c) { c.Value(TreeOf(c).reportsBranches); }},
      {Property::kPrefixData, [](PropertyCall& c) { c.Value(TreeOf(c).prefixes, 0, 2); }},
      {Property::kLineColour,
       [](PropertyCall& c) {
         // The colour is stored in the tree first. ShowRowsLook follows only after a write, since
         // reading changes nothing that is shown.
         c.Value(TreeOf(c).lineColour, false);
         if (c.writes) TreeOf(c).ShowRowsLook();
       }},
  };
  entries.insert(entries.end(), std::begin(own), std::end(own));
}

}  // namespace vlt::gui
