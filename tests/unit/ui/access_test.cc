// Output for screen readers, as reported by Qt's accessible objects.
#include <gtest/gtest.h>

#include <QAccessible>
#include <QApplication>
#include <QWidget>

#include "ui/controls.h"

namespace vlt::ui {

// Asks Qt's accessible objects what a screen reader would be told about controls made by the real
// window system. AccessOf finds the widget behind a view by its id, and Heard turns its role,
// texts and states into one string that tests compare. Towns and Prices supply the contents of a
// list and a grid, which read them through a pointer.
System& TheSystem();  // qt_test.cc

namespace {

// Three rows with the second selected. Text indexes its table directly, so rows must be 0 to 2.
// isTree can be switched while a list uses the object.
struct Towns : Rows {
  int Count() const override { return 3; }
  std::string Text(int row, int column) const override {
    constexpr const char* kTowns[] = {"England", "Bath", "Leeds"};
    return column == 0 ? kTowns[row] : std::to_string(row);
  }
  bool IsSelected(int row) const override { return row == 1; }
  bool IsTree() const override { return isTree; }
  Branch BranchOf(int row) const override { return isTree && row == 0 ? kOpen : kLeaf; }
  bool isTree = false;
};

// A view offers only its id, so all widgets are searched for the property that holds it. A widget
// without the property yields 0. If none matches, the result is null, which Heard reports as
// "nothing".
QAccessibleInterface* AccessOf(const View& view) {
  for (QWidget* widget : QApplication::allWidgets())
    if (widget->property("vltId").toInt() == view.id())
      return QAccessible::queryAccessibleInterface(widget);
  return nullptr;
}

// "CheckBox Paid checked"
std::string Heard(QAccessibleInterface* item) {
  if (!item) return "nothing";
  static const std::map<QAccessible::Role, std::string> kRoles = {
      {QAccessible::Button, "Button"},     {QAccessible::CheckBox, "CheckBox"},
      {QAccessible::RadioButton, "Radio"}, {QAccessible::EditableText, "Edit"},
      {QAccessible::List, "List"},         {QAccessible::ListItem, "Item"},
      {QAccessible::Tree, "Tree"},         {QAccessible::TreeItem, "Branch"},
      {QAccessible::ComboBox, "Combo"},    {QAccessible::ScrollBar, "ScrollBar"}};
  const auto role = kRoles.find(item->role());
  // A role that isn't in the table appears by its number, so that a failed comparison still tells
  // which one it was.
  std::string heard = role == kRoles.end() ? "role " + std::to_string(item->role()) : role->second;
  // The name comes before the value, and empty texts are left out together with their blank.
  for (QAccessible::Text text : {QAccessible::Name, QAccessible::Value})
    if (const QString said = item->text(text); !said.isEmpty()) heard += " " + said.toStdString();
  // States are added in this fixed order, so expected strings must follow it: "mixed disabled",
  // not the reverse.
  const QAccessible::State state = item->state();
  if (state.checked) heard += " checked";
  if (state.checkStateMixed) heard += " mixed";
  if (state.disabled) heard += " disabled";
  if (state.selected) heard += " selected";
  if (state.expanded) heard += " expanded";
  return heard;
}

TEST(ScreenReader, HearsEachControl) {
  System& system = TheSystem();
  auto frame = system.NewFrame({.title = "Orders", .place = {0, 0, 300, 200}}, nullptr);
  auto pane = system.NewPane(*frame, {0, 0, 300, 200});
  auto maker = system.NewMaker(*pane);
  const Box place{0, 0, 100, 60};

  auto button = maker->NewButton(place);
  // The ampersand marks the access key and must not be heard.
  button->SetFace({.caption = "&Save"});
  EXPECT_EQ(Heard(AccessOf(*button)), "Button Save");
  button->SetFace(
      {.kind = ButtonFace::kCheck, .mark = ButtonFace::kOn, .caption = "Paid", .isCheck = true});
  EXPECT_EQ(Heard(AccessOf(*button)), "CheckBox Paid checked");
  // The new face has no caption, so the name can only come from SetSpoken.
  button->SetFace({.mark = ButtonFace::kHalf, .isCheck = true});  // with a picture and no text
  button->SetSpoken("Some are paid", "");
  button->Change({.enabled = ViewState::kOff});
  EXPECT_EQ(Heard(AccessOf(*button)), "CheckBox Some are paid mixed disabled");

  auto field = maker->NewField(place);
  field->SetSpoken("Name", "As on the invoice");
  field->SetText({"Ada"});
  EXPECT_EQ(Heard(AccessOf(*field)), "Edit Name Ada");
  EXPECT_EQ(AccessOf(*field)->text(QAccessible::Description), "As on the invoice");
  auto choice = maker->NewField(place);
  // A field that can't be typed in but has an arrow must be announced as a combo box.
  choice->SetLook({.readOnly = true, .arrow = true});
  choice->SetSpoken("Town", "");
  choice->SetText({"Bath"});
  EXPECT_EQ(Heard(AccessOf(*choice)), "Combo Town Bath");
  ASSERT_TRUE(AccessOf(*choice)->textInterface()) << "the desktop's readers ask for its text";
  EXPECT_EQ(AccessOf(*choice)->textInterface()->text(0, 4), "Bath");

  // Declared before the list that gets its address, and so destroyed after it.
  Towns towns;
  auto list = maker->NewRows(place);
  list->SetColumns({{"Name", 50}, {"No", 20}}, true);
  list->SetRows(&towns);
  list->SetSpoken("Towns", "");
  EXPECT_EQ(Heard(AccessOf(*list)), "List Towns");
  ASSERT_EQ(AccessOf(*list)->childCount(), 3);
  // An item's name joins its columns: the town, and the row number from column 1.
  EXPECT_EQ(Heard(AccessOf(*list)->child(1)), "Item Bath, 1 selected");
  // SetRows isn't called again, so the role must be asked of the rows each time.
  towns.isTree = true;
  EXPECT_EQ(Heard(AccessOf(*list)), "Tree Towns");
  EXPECT_EQ(Heard(AccessOf(*list)->child(0)), "Branch England, 0 expanded");
}

// A grid of 2 columns and 50,000 rows with the current cell in column 1, row 2. A negative row
// asks for the column's header. Names count rows from 1.
struct Prices : Cells {
  Size Count() const override { return {2, 50'000}; }
  Point Current() const override { return {1, 2}; }
  std::string Name(Point cell) const override { return "Price:Row" + std::to_string(cell.y + 1); }
  std::string Text(Point cell) const override { return cell.y < 0 ? "Price" : "2.50"; }
  Box PlaceOf(Point) const override { return {0, 0, 40, 20}; }
};

TEST(ScreenReader, HearsTheCellsOfAGrid) {
  System& system = TheSystem();
  auto frame = system.NewFrame({.title = "Prices", .place = {0, 0, 300, 200}}, nullptr);
  auto grid = system.NewMaker(*frame)->NewDrawn({0, 0, 100, 60});
  const Prices prices;
  grid->SetCells(&prices);
  QAccessibleInterface* access = AccessOf(*grid);
  ASSERT_TRUE(access && access->tableInterface());
  // 2 * 50,000 cells; the headers are not among the children.
  EXPECT_EQ(access->childCount(), 100'000);
  // Children run along the rows: 5 = 2 * 2 + 1 is column 1 of row 2. That is the current cell,
  // hence the focus, and its name says Row3.
  QAccessibleInterface* cell = access->child(5);
  EXPECT_EQ(cell->role(), QAccessible::Cell);
  EXPECT_EQ(cell->text(QAccessible::Name), "Price:Row3");
  EXPECT_EQ(cell->text(QAccessible::Value), "2.50");
  EXPECT_TRUE(cell->state().focused);
  EXPECT_EQ(access->indexOfChild(cell), 5);
  EXPECT_EQ(cell->tableCellInterface()->columnHeaderCells().size(), 1);
  EXPECT_EQ(access->tableInterface()->columnDescription(1), "Price");
}

}  // namespace
}  // namespace vlt::ui
