// Grids in a fake window, used by a program and a user in turn.
#include <random>

#include "core/moved_values.h"
#include "host/grid_program.h"
#include "long_run.h"

namespace vlt {
namespace {

TEST(Grid, SizesFollowThoseOfCharacters) {
  WindowProgram p;
  EXPECT_EQ(p.Number("C'ColumnPixels"), 40);
  EXPECT_EQ(p.Number("C'RowPixels"), 20);
  // A width of 10.5 characters gives 84 points and a height of 1.5 gives 24, which comes to 8 by
  // 16 points for a character.
  p.Run("C'Fmt$=\"[A]10.5\"\nC'Column=1\nC'Row=1\nC'RowHeight=1.5");
  EXPECT_EQ(p.Number("C'ColumnPixels"), 84);
  EXPECT_EQ(p.Number("C'RowPixels"), 24);
  EXPECT_EQ(p.Number("C'CellLeft"), 40);
  EXPECT_EQ(p.Number("C'CellTop"), 20);
  p.Run("C'RowsHigh=100\nGRID GOTO 10,1,90");
  // Row 1 has been scrolled out of view, for which the property gives -1.
  EXPECT_EQ(p.Number("C'CellTop"), -1);
}

// The grid has 400 by 300 points.
TEST(Grid, EachScrollBarTakesRoomFromTheOther) {
  WindowProgram p;
  p.Run("C'ColumnsWide=3\nC'RowsHigh=20");
  EXPECT_TRUE(p.grid().viewport().hasRightBar());
  EXPECT_FALSE(p.grid().viewport().hasLowerBar());
  // Twenty rows of 20 points don't fit into 300, so there is a right bar already. Ten columns of
  // 40 points would take all 400, so the room for that bar is missing and a lower bar is needed
  // too.
  p.Run("C'ColumnsWide=10");
  EXPECT_TRUE(p.grid().viewport().hasRightBar());
  EXPECT_TRUE(p.grid().viewport().hasLowerBar());
}

// The user types into the amount of a, in row 3, while the program moves, rewrites or reloads the
// rows. The sort brings a to row 1, an added row to 4, a deleted one to 2. In each case the whole
// 789 must arrive in the row that a has now, and GRID READ and CurrentRow must agree on that row.
TEST(Grid, WhatIsTypedStaysInItsRecord) {
  for (const char* change : {
           "C'Sort=1",
           "GRID ADD 10,0,1",
           "GRID DELETE 10,0,1",
           "GRID LOAD 10,0,0,\"x,8;a,3;c,1;b,2;\"",
           "GRID LOAD 10,0,1,\"a,3;c,1;b,2;\"",
           "GRID LOAD 10,0,1,\"x,0;\"\nGRID LOAD 10,0,2,\"a,3;\"\nGRID LOAD 10,0,3,\"b,2;\"",
           "GRID CLEAR 10,0,0\nGRID LOAD 10,0,1,\"a,3;\"\nGRID LOAD 10,0,2,\"b,2;\"",
           "C'Row=3\nC'RowData$=\"x,4,\"\nC'Row=2\nC'RowData$=\"a,3,\"",
           "GRID WRITE 10,1,2,\"a\"\nGRID WRITE 10,2,2,\"3\"\nGRID WRITE 10,1,3,\"x\"\nGRID WRITE "
           "10,2,3,\"3\"",
           "GRID WRITE 10,3,3,\"9\"",  // a price that increases
           "GRID GOTO 10,2,3",
       }) {
    WindowProgram p;
    p.Run("GRID LOAD 10,0,0,\"c,1;b,2;a,3;\"\nGRID GOTO 10,2,3");
    p.Type("78");
    p.Run(change);
    p.Type("9");
    p.Press(ui::kKeyEnter);
    p.Run("GRID READ 10,X,Y,A$,K$\nGRID FIND 10,1,Y,B$");
    EXPECT_EQ(p.program.Text("A") + p.program.Text("B"), "789a") << change;
    EXPECT_EQ(p.Number("C'CurrentRow"), p.program.Number("Y")) << change;
  }
  WindowProgram p;
  p.Run("C'RowsHigh=3\nGRID GOTO 10,1,2");
  p.Type("7");
  p.Run("GRID DELETE 10,0,2\nGRID READ 10,X,Y,A$,K$");
  EXPECT_EQ(p.program.Text("A"), "") << "an entry was reported whose row has gone";
}

TEST(Grid, ScrollingLeavesTheCurrentCell) {
  WindowProgram p;
  p.Run("C'RowsHigh=1000\nC'Column=1\nC'Row=1");
  for (int i = 0; i < 50; ++i) p.forms().Do(p.focused(), {.kind = ui::Event::kWheel, .code = -1});
  EXPECT_EQ(p.Number("C'CellTop"), -1);
  EXPECT_EQ(p.Number("C'CurrentRow"), 1);
  // The cell is current already, but the statement still has to bring it back into view, right
  // below the 20 points of the headings.
  EXPECT_EQ(p.Run("GRID GOTO 10,1,1"), -1);
  EXPECT_EQ(p.Number("C'CellTop"), 20);
}

TEST(Grid, AScreenReaderHearsTheCurrentCell) {
  WindowProgram p;
  p.Run("C'Fmt$=\"[Price]10 10\"\nGRID LOAD 10,0,0,\"a,b;2.50,d;\"");
  p.Press(ui::kKeyDown);
  EXPECT_EQ(p.forms().spoken, "Price:Row2 2.50");
  p.Press(ui::kKeyRight);
  // The second column has no heading in the format, so its number is spoken instead.
  EXPECT_EQ(p.forms().spoken, "Col2:Row2 d");
}

TEST(Grid, AHeadingIsMarkedWhileItsColumnIsSorted) {
  WindowProgram p;
  p.Run("GRID LOAD 10,0,0,\"3,a;1,b;2,c;\"");
  // Drawing adds bits to this number, so the loop sets it to 0 before each statement to see just
  // the marks that this statement has drawn.
  int& drawn = *p.forms().views.at(p.grid().view()->id())->drawn;
  struct Case {
    const char* statement;
    int mark;
  };
  // The cases build on each other in one grid. Loading 3, 1, 2 takes the mark away, and loading 1,
  // 2, 3 brings it back without a new sort because the order fits again. In the last case the
  // column is sorted downwards, and writing 1 into the top row puts it above a 2, which breaks the
  // order.
  for (const Case& c : {
           Case{"C'Sort=1", ui::kPartSortedUp},
           Case{"GRID LOAD 10,0,0,\"3,a;1,b;2,c;\"", 0},
           Case{"GRID LOAD 10,0,0,\"1,a;2,b;3,c;\"", ui::kPartSortedUp},
           Case{"GRID LOAD 10,1,0,\"0,d;\"", 0},
           Case{"C'Sort=C'Sort", ui::kPartSortedUp},
           Case{"C'Sort=-1", ui::kPartSortedDown},
           Case{"C'Row=1\nC'RowData$=\"1,x,\"", 0},
       }) {
    drawn = 0;
    EXPECT_EQ(p.Run(c.statement), -1) << c.statement;
    EXPECT_EQ(drawn & (ui::kPartSortedUp | ui::kPartSortedDown), c.mark) << c.statement;
  }
}

// --- Random actions ---

class Chance {
 public:
  int Below(int end) { return static_cast<int>(random_() % static_cast<unsigned>(end)); }
  template <typename Value>
  const Value& Of(const std::vector<Value>& values) {
    // The result refers to an element of values. With a braced list that is a temporary, so the
    // result must be used or copied within the same expression. An empty list would divide by
    // zero.
    return values[static_cast<size_t>(Below(static_cast<int>(values.size())))];
  }
  std::string Number() {
    // Mostly gives -2 to 6, which is in or just outside a small grid. One time in fifty it gives a
    // number far outside, up to the largest int, where adding 1 would overflow.
    return std::to_string(Below(50) ? Below(9) - 2 : Of<int>({100, -1001, 32001, 2147483647}));
  }
  std::string Text() {
    return "\"" +
           Of<std::string>({"",
                            "a",
                            "b,c;",
                            "1,2,3;4,5,6;",
                            "Red;Green;Blue;",
                            "CheckBox",
                            "DropBox",
                            "VarDropBox",
                            "Lookup",
                            "Query",
                            "Button",
                            "Multi_line",
                            "EllipsisDrop",
                            "##0.00",
                            "00-00",
                            "12.5",
                            "TR",
                            "DMY",
                            "3 feb 07",
                            "[A](DropBox:ART)20L [B]8R",
                            "RGB:1,2,3",
                            "DEFAULT",
                            "Arial,1,B",
                            "Tree",
                            "ART",
                            "-B",
                            "a long text that runs on and on"}) +
           "\"";
  }

 private:
  std::mt19937 random_{20'261'231};
};

std::string RandomStatement(Chance& chance, const std::vector<std::string>& properties) {
  const std::string cell = " 10," + chance.Number() + "," + chance.Number();
  // Half of the statements read or set a property, as a number or as a text whether or not that
  // suits it, so errors are expected here.
  if (chance.Below(2)) {
    const std::string& name = chance.Of(properties);
    switch (chance.Below(4)) {
      case 0:
        return "N=C'" + name;
      case 1:
        return "T$=C'" + name + "$";
      case 2:
        return "C'" + name + "=" + chance.Number();
      default:
        return "C'" + name + "$=" + chance.Text();
    }
  }
  const std::string counts = chance.Below(2) ? ""
                                             : "," + std::to_string(chance.Below(4)) + "," +
                                                   std::to_string(chance.Below(4));
  // The whole list is built before one statement is picked, so numbers are drawn for all of them.
  // Adding an entry therefore changes all later random actions.
  return chance.Of<std::string>(
      {"GRID ADD" + cell, "GRID DELETE" + cell, "GRID CLEAR" + cell + counts,
       "GRID LOCK" + cell + counts, "GRID UNLOCK" + cell + counts, "GRID SELECT" + cell + counts,
       "GRID SELECT RESET 10", "GRID SELECT READ 10,X,Y", "GRID SELECT NEXT 10,X,Y",
       "GRID GOTO" + cell, "GRID GOTO 10", "GRID FIND" + cell + ",T$", "GRID READ 10,X,Y,T$,K$",
       "GRID WRITE" + cell + "," + chance.Text(), "GRID LOAD" + cell + "," + chance.Text(),
       "C'Column=" + chance.Number() + "; C'Row=" + chance.Number(), "SET_FOCUS RETRY 10",
       "C'ColumnsWide=5; C'RowsHigh=8"});
}

void ActAtRandom(Chance& chance, WindowProgram& p) {
  using Event = ui::Event;
  FakeForms::Shown& grid = *p.forms().views.at(p.grid().view()->id());
  // The position runs from -30 to 429 across and from -30 to 329 down, so some events fall outside
  // the 400 by 300 points of the grid.
  Event event{.code = ui::kLeftButton,
              .modifiers = chance.Below(3) ? 0 : chance.Below(8),
              .x = chance.Below(460) - 30,
              .y = chance.Below(360) - 30,
              .twice = chance.Below(5) == 0};
  switch (chance.Below(6)) {
    case 0:
      return p.Type(chance.Of<std::string>({"a", "1", " ", "R", "12.5", "."}));
    case 1:
    case 2:
      return p.Press(
          chance.Below(20) ? ui::kKeyBackspace + chance.Below(14) : ui::kKeyF1 + chance.Below(4),
          event.modifiers);
    case 3:
    case 4:
      // Presses, moves and releases come in no sensible order, so a release without a press occurs
      // too.
      event.kind =
          chance.Of<Event::Kind>({Event::kFocus, Event::kPress, Event::kMove, Event::kRelease});
      p.forms().Do(grid, event);
      return;
    default:
      event.kind = chance.Of<Event::Kind>(
          {Event::kWheel, Event::kPicked, Event::kClosed, Event::kScrolled, Event::kWheelAcross});
      event.code = chance.Below(5) - 1;
      // These events also go to the view with the focus, which can be an editor or a list.
      p.forms().Do(chance.Below(2) ? grid : p.focused(), event);
  }
}

// ./test sanitize and ./test long do all rounds.
TEST(Grid, RandomWorkDoesNoHarm) {
  const int rounds = IsLongRun() || kMovesValues ? 100'000 : 4'000;
  Chance chance;
  std::optional<WindowProgram> p(std::in_place);
  std::vector<std::string> properties;
  std::istringstream names(p->Text("C'*"));
  for (std::string name; std::getline(names, name, ',');) properties.push_back(name);
  // Guards against a list that is empty or cut short, with which the properties would hardly be
  // tested.
  ASSERT_GT(properties.size(), 100u);
  for (int round = 0; round < rounds; ++round) {
    // Starts again with a new window after 999 rounds and then after each further 1000, so one bad
    // state can't shape the whole run. chance goes on, so the actions differ.
    if (round % 1000 == 999) p.emplace();
    if (chance.Below(2)) {
      p->Run(RandomStatement(chance, properties));
    } else {
      ActAtRandom(chance, *p);
    }
    // The current cell must lie within the sheet after each action. The lower limit of 1 allows
    // position 0 in a sheet without rows or columns.
    const gui::CellPosition current = p->grid().current();
    ASSERT_LT(current.column, std::max(p->grid().sheet().columnCount(), 1));
    ASSERT_LT(current.row, std::max(p->grid().sheet().rowCount(), 1));
  }
}

}  // namespace
}  // namespace vlt
