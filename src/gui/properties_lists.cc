// The items of lists.
#include "core/interpreter.h"
#include "gui/kinds/kinds.h"
#include "gui/kinds/list_view.h"
#include "gui/kinds/tree.h"
#include "gui/properties.h"

namespace vlt::gui {
namespace {

// The cast is unchecked. A handler that uses it must only be entered for controls that derive from
// ItemControl; ListOf and ListViewOf set the same condition for their narrower types.
ItemControl& ItemsOf(PropertyCall& c) {
  return static_cast<ItemControl&>(c.control);
}
List& ListOf(PropertyCall& c) {
  return static_cast<List&>(c.control);
}

// A write is accepted and has no effect, whereas ColumnsWide fails on one.
void ItemCount(PropertyCall& c) {
  if (!c.writes) c.Give(Number(ItemsOf(c).count()));
}

// Works on the item number that Property::kItem has stored, so a program sets that number first.
void ItemText(PropertyCall& c) {
  ItemControl& list = ItemsOf(c);
  if (!c.writes) return c.Give(list.TextOf(list.item));
  list.SetItemText(list.item, c.text);
}

void SelectItem(PropertyCall& c) {
  ItemControl& list = ItemsOf(c);
  if (!c.writes) {
    // A list with a single choice ignores selectIndex and gives its first chosen item. Index 0
    // gives 0 without asking the list.
    const int index = list.TakesSeveral() ? list.selectIndex : 1;
    return c.Give(Number(index > 0 ? list.Chosen(index) : 0));
  }
  const int item = c.Integer();
  // The sign becomes the second argument: 5 calls Choose(5, true), -5 calls Choose(5, false).
  if (item != 0) return list.Choose(std::abs(item), item > 0);
  // Zero means all items, so it fails for a list that can't take several, before anything is
  // chosen.
  if (!list.TakesSeveral()) Fail(Error::Range);
  for (int i = 1; i <= list.count(); ++i) list.Choose(i);
}

// The count can't be set freely: the only number that can be written is 0, which clears the
// choice.
void SelectCount(PropertyCall& c) {
  if (!c.writes) return c.Give(Number(ItemsOf(c).ChosenCount()));
  if (c.Integer() != 0) Fail(Error::Range);
  ItemsOf(c).ChooseNone();
}

void CurrentItem(PropertyCall& c) {
  // A tree isn't a List, so it has to leave before the cast in ListOf.
  if (c.control.kind.number == kTreeView) return SelectItem(c);
  List& list = ListOf(c);
  c.Value(list.current, 0, list.count());
  if (c.writes) list.ShowItems();
}

// --- List views ---

ListView& ListViewOf(PropertyCall& c) {
  return static_cast<ListView&>(c.control);
}

void ChosenColumn(PropertyCall& c) {
  // Text is converted first, so writing "3" has the same effect as writing 3; text that isn't a
  // number fails.
  if (c.writes && c.isText && !ParseNumber(c.in.arithmetic, c.text, c.number))
    Fail(Error::ValueKind);
  c.Value(ListViewOf(c).column, 1, ListViewOf(c).columnCount());
}

void ColumnsWide(PropertyCall& c) {
  if (c.writes) Fail(Error::NoMember);
  c.Give(Number(ListViewOf(c).columnCount()));
}

// Applies to the column chosen through ChosenColumn. The width is changed in a local copy and
// stored only after the range check, so a rejected value leaves the list as it was.
void ColumnWidth(PropertyCall& c) {
  ListView& list = ListViewOf(c);
  if (list.columnCount() == 0) Fail(Error::NoMember);
  int width = list.WidthOf(list.column);
  c.Hundredths(width);
  if (!c.writes) return;
  if (width < 0 || width > 819'200) Fail(Error::Length);
  list.WidthOf(list.column) = width;
  list.ShowItems();
}

void Sort(PropertyCall& c) {
  // For a tree, reading gives whether it is sorted; for a list view, it gives the number of the
  // sort column.
  if (c.control.kind.number == kTreeView) {
    auto& tree = static_cast<Tree&>(c.control);
    return c.writes ? tree.Sort(c.Integer()) : c.Give(Number(tree.isSorted));
  }
  if (!c.writes) return c.Give(Number(ListViewOf(c).sortColumn()));
  ListViewOf(c).Sort(c.Integer());
}

void SortOnClick(PropertyCall& c) {
  // Value gets an int in place of the field. On a read, the same setting is simply stored again.
  int sorts = ListViewOf(c).sortsOnClick;
  c.Value(sorts, 0, 1);
  ListViewOf(c).sortsOnClick = sorts != 0;
}

}  // namespace

// Appends to the entries that are already there. The limits of kItem and kSelectIndex don't depend
// on the present number of items.
void AddListProperties(PropertyEntries& entries) {
  const PropertyEntry own[] = {
      {Property::kItem, [](PropertyCall& c) { c.Value(ItemsOf(c).item, 0, INT32_MAX); }},
      {Property::kItemCount, ItemCount},
      {Property::kItemText, ItemText},
      {Property::kCurrentItem, CurrentItem},
      {Property::kSelectIndex,
       [](PropertyCall& c) { c.Value(ItemsOf(c).selectIndex, 0, INT32_MAX); }},
      {Property::kSelectItem, SelectItem},
      {Property::kSelectCount, SelectCount},
      {Property::kTblWidth, [](PropertyCall& c) { c.Value(ListOf(c).tableWidth, 0, INT32_MAX); }},
      {Property::kColumn, ChosenColumn},
      {Property::kColumnClicked, [](PropertyCall& c) { c.Give(Number(ListViewOf(c).clicked)); }},
      {Property::kColumnsWide, ColumnsWide},
      {Property::kColumnWidth, ColumnWidth},
      {Property::kSort, Sort},
      {Property::kSortOnHdrClick, SortOnClick},
  };
  entries.insert(entries.end(), std::begin(own), std::end(own));
}

}  // namespace vlt::gui
