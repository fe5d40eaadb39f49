// Properties of lists.
#include "controls/kinds/kinds.h"
#include "controls/kinds/list_view.h"
#include "controls/kinds/tree.h"
#include "controls/properties.h"
#include "core/interpreter.h"

namespace vlt::gui {
namespace {

// Fits lists and trees alike, while ListOf is right for lists only. Functions that serve both test
// the kind before they call ListOf.
ItemControl& ItemsOf(PropertyCall& c) {
  return static_cast<ItemControl&>(c.control);
}
List& ListOf(PropertyCall& c) {
  return static_cast<List&>(c.control);
}

// Lists with items on demand have a length before their items are loaded.
void ItemCount(PropertyCall& c) {
  if (!c.writes) return c.Give(Number(ItemsOf(c).count()));
  // Other kinds ignore a written count without an error.
  const bool asks = c.control.kind.number == kListBox || c.control.kind.number == kListView;
  if (asks) ListOf(c).SetCount(c.Integer());
}

void ItemNeeded(PropertyCall& c) {
  // The value is changed in a copy, and AskAt then passes it to the list.
  int value = ListOf(c).askedBy();
  c.Value(value, -kHighestNumber, kHighestNumber);
  if (c.writes) ListOf(c).AskAt(value);
}

void MouseOver(PropertyCall& c) {
  auto* rows = static_cast<ui::RowsView*>(c.control.view());
  // There may be no view yet. That gives the same answer as a mouse outside the rows: -1, which
  // cannot be mistaken for an item number or for 0.
  const int row = rows ? rows->RowUnderMouse() : -1;
  c.Give(Number(row < 0 ? -1 : ItemsOf(c).ItemInRow(row)));
}

// The member pointer selects which of the two row colours is meant, so both share the redraw after
// a write.
template <std::optional<Rgb> List::*kRows>
void RowColour(PropertyCall& c) {
  c.Value(ListOf(c).*kRows, true);
  if (c.writes) ListOf(c).ShowItems();
}

void ItemText(PropertyCall& c) {
  ItemControl& list = ItemsOf(c);
  // Reads and writes the item whose number was stored earlier through the item property, so a
  // program sets that one first.
  if (!c.writes) return c.Give(list.TextOf(list.item));
  list.SetItemText(list.item, c.text);
}

// In a list, numbers after the last item mean no item, and have no effect.
void SelectItem(PropertyCall& c) {
  ItemControl& list = ItemsOf(c);
  const bool isTree = c.control.kind.number == kTreeView;
  if (!c.writes) {
    // A list box with a single choice has at most one chosen item, so selectIndex is disregarded
    // and the first is meant.
    const bool isOne = c.control.kind.number == kListBox && !list.TakesSeveral();
    const int index = isOne ? 1 : list.selectIndex;
    // With an index of 0 a list gives 0, but a tree raises the index to 1 and gives its first
    // chosen item.
    return c.Give(Number(index > 0 || isTree ? list.Chosen(std::max(index, 1)) : 0));
  }
  const int item = c.Integer();
  // Both signs are checked. With 5 items, 6 and -6 are out of range: an error in a tree, no effect
  // in a list.
  if (item > list.count() || item < -list.count()) {
    if (isTree) Fail(Error::NoRecord);
    return;
  }
  // The sign tells the direction: 3 chooses item 3, and -3 takes it out of the choice.
  if (item != 0) return list.Choose(std::abs(item), item > 0);
  // Zero means every item, which makes sense only where several can be chosen.
  if (!list.TakesSeveral()) Fail(Error::Range);
  for (int i = 1; i <= list.count(); ++i) list.Choose(i);
}

void SelectCount(PropertyCall& c) {
  if (!c.writes) return c.Give(Number(ItemsOf(c).ChosenCount()));
  // The count follows from the choice and cannot be set. Writing 0 is the one exception and clears
  // the choice.
  if (c.Integer() != 0) Fail(Error::Range);
  ItemsOf(c).ChooseNone();
}

void CurrentItem(PropertyCall& c) {
  // Has to come before ListOf, whose cast does not hold for a tree. There the current item and the
  // chosen item are one.
  if (c.control.kind.number == kTreeView) return SelectItem(c);
  List& list = ListOf(c);
  if (!c.writes) return c.Give(Number(list.current));
  const int item = c.Integer();
  // Zero is allowed and means no current item. Numbers out of range are ignored without an error.
  if (item < 0 || item > list.count()) return;
  // In a drop box the choice follows the current item, so 0 clears it.
  if (c.control.kind.number == kDropBox) item ? list.Choose(item) : list.ChooseNone();
  // In a list view, an item made current this way is taken out of the choice. Zero is excluded
  // because it names no item.
  if (c.control.kind.number == kListView && item) list.Choose(item, false);
  list.current = item;
  list.ShowItems();
}

// --- List views ---

ListView& ListViewOf(PropertyCall& c) {
  return static_cast<ListView&>(c.control);
}

void ChosenColumn(PropertyCall& c) {
  // A column may come as text. It is parsed into c.number first, because the range check below
  // works on the number.
  if (c.writes && c.isText && !ParseNumber(c.in.arithmetic, c.text, c.number))
    Fail(Error::ValueKind);
  c.Value(ListViewOf(c).column, 1, ListViewOf(c).columnCount());
}

void ColumnsWide(PropertyCall& c) {
  if (c.writes) Fail(Error::NoMember);
  c.Give(Number(ListViewOf(c).columnCount()));
}

void ColumnWidth(PropertyCall& c) {
  ListView& list = ListViewOf(c);
  // Without columns, the stored column number refers to nothing that WidthOf could return.
  if (list.columnCount() == 0) Fail(Error::NoMember);
  // WidthOf returns a reference. The new width is checked in a copy, so a width out of range
  // leaves the column as it was.
  int width = list.WidthOf(list.column);
  c.Hundredths(width);
  if (!c.writes) return;
  if (width < 0 || width > 819'200) Fail(Error::Length);
  list.WidthOf(list.column) = width;
  list.ShowItems();
}

void Sort(PropertyCall& c) {
  // A tree takes the number as an instruction for sorting and reports whether it is sorted. A list
  // view takes and reports a column.
  if (c.control.kind.number == kTreeView) {
    auto& tree = static_cast<Tree&>(c.control);
    return c.writes ? tree.Sort(c.Integer()) : c.Give(Number(tree.isSorted));
  }
  if (!c.writes) return c.Give(Number(ListViewOf(c).sortColumn()));
  ListViewOf(c).Sort(c.Integer());
}

void SortOnClick(PropertyCall& c) {
  int sorts = ListViewOf(c).sortsOnClick;
  // The int copy is there for the range check, which turns away values other than 0 and 1. After a
  // read, the line below stores the same value again.
  c.Value(sorts, 0, 1);
  ListViewOf(c).sortsOnClick = sorts != 0;
}

}  // namespace

void AddListProperties(PropertyEntries& entries) {
  const PropertyEntry own[] = {
      {Property::kItem, [](PropertyCall& c) { c.Value(ItemsOf(c).item, 0, INT32_MAX); }},
      {Property::kItemCount, ItemCount},
      {Property::kItemText, ItemText},
      {Property::kCurrentItem, CurrentItem},
      {Property::kItemNeededCtl, ItemNeeded},
      {Property::kItemNeededFrom,
       [](PropertyCall& c) { c.Give(Number(ListOf(c).ReadWantedFrom())); }},
      {Property::kItemNeededTo, [](PropertyCall& c) { c.Give(Number(ListOf(c).ReadWantedTo())); }},
      {Property::kMouseOver, MouseOver},
      {Property::kDroppedOn,
       [](PropertyCall& c) { c.Value(ItemsOf(c).droppedOn, INT32_MIN, INT32_MAX); }},
      {Property::kBackHilight1, RowColour<&List::secondRows>},
      {Property::kBackHilight2, RowColour<&List::thirdRows>},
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
