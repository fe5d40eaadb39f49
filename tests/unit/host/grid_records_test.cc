// A user who has selected a record in a grid changes that record, even if rows are sorted,
// scrolled, loaded and deleted meanwhile.
#include <map>
#include <random>
#include <set>

#include "host/grid_program.h"
#include "long_run.h"

namespace vlt {
namespace {

// A user who clicks on the records of a grid where they are visible.
struct Clerk : WindowProgram {
  explicit Clerk(const char* settings) {
    Run("C'Fmt$=\"[Name]10L [Amount]10R [Code]5L\"\nC'SortOnHdrClick=1\n" + std::string(settings));
  }
  // Goes to the grid's own view even while an editor has the focus, unlike Type() and Press(),
  // which go to the focused view.
  void Mouse(ui::Event::Kind kind, Point at, int modifiers = 0, bool twice = false) {
    forms().Do(*forms().views.at(grid().view()->id()), {.kind = kind,
                                                        .code = ui::kLeftButton,
                                                        .modifiers = modifiers,
                                                        .x = at.x,
                                                        .y = at.y,
                                                        .twice = twice});
  }
  void Click(gui::CellPosition at, int modifiers = 0) {
    // The point is worked out once, before the press, so that the release comes at the same place
    // even if the press changes what is visible there.
    const Point place = grid().PointOn(at, false);
    Mouse(ui::Event::kPress, place, modifiers);
    Mouse(ui::Event::kRelease, place);
  }
  std::string Copy() {
    Press('C', ui::kControl);
    return forms().system()->Clipboard();
  }
};

// Click() counts columns and rows from 0, statements count from 1. Sorting by Amount gives Smith
// 100, Young 200, Adams 500, Miller 900. Miller, clicked first, is still current and now in row 4,
// and Smith is in row 1, hence 1*10+4 = 14.
TEST(GridRecords, SortingByAClickKeepsWhatIsChosen) {
  Clerk p("C'RowHiLight=1");
  p.Run("GRID LOAD 10,0,0,\"Adams,500;Miller,900;Smith,100;Young,200;\"");
  p.Click({0, 1});
  p.Click({0, 2}, ui::kShift);
  p.Click({1, -1});
  EXPECT_EQ(p.Number("C'CurrentRow"), 4);
  EXPECT_EQ(p.Number("C'SelectCount"), 2);
  p.Run("GRID SELECT READ 10,X,Y\nGRID SELECT NEXT 10,X,Z");
  EXPECT_EQ(p.Number("Y*10+Z"), 14) << "Smith and Miller";
  // Row index 1 is Young now, so the range covers rows 2 to 4.
  p.Click({0, 1}, ui::kShift);
  EXPECT_EQ(p.Number("C'SelectCount"), 3) << "from Miller on, in place of Smith";
  p.Run("C'Sort=1");
  EXPECT_EQ(p.Number("C'CurrentRow"), 4) << "a program means rows";
}

TEST(GridRecords, APressDoesNotScroll) {
  Clerk p("C'RowsHigh=50\nC'Row=0\nC'Column=0\nC'RowHeight=1.5");
  const gui::CellPosition last{0, p.grid().viewport().rows().back().index};
  // The last row has to be cut off by the lower edge, or there would be nothing to scroll.
  ASSERT_GT(p.grid().viewport().rows().back().end(), p.grid().viewport().Body().bottom());
  const Point place = p.grid().PointOn(last, false);
  p.Mouse(ui::Event::kPress, place);
  p.Mouse(ui::Event::kRelease, place);
  EXPECT_EQ(p.grid().viewport().top, 0);
  p.Mouse(ui::Event::kPress, place, 0, true);
  EXPECT_TRUE(p.grid().IsTypedInto());
  EXPECT_EQ(p.grid().current(), last);
  EXPECT_EQ(p.grid().viewport().top, 1);
}

// After each change, the place of b holds another record or b is no longer current: the sort and
// the deletion put c there, the insertion a, and the last change makes a current while b stays
// where it was. So the press with twice set must not open an editor.
TEST(GridRecords, ASecondClickOnAnotherRecordDoesNothing) {
  for (const char* change :
       {"C'Sort=-1", "GRID DELETE 10,0,2", "GRID ADD 10,0,1", "C'CurrentRow=1"}) {
    Clerk p("GRID LOAD 10,0,0,\"a;b;c;d;\"");
    const Point place = p.grid().PointOn({0, 1}, false);
    p.Mouse(ui::Event::kPress, place);
    p.Mouse(ui::Event::kRelease, place);
    p.Run(change);
    p.Mouse(ui::Event::kPress, place, 0, true);
    EXPECT_FALSE(p.grid().IsTypedInto()) << change;
  }
}

// The program replaces, clears, deletes or cuts off the row of c during an entry, or goes to
// another cell. The remaining keys must not start an entry in whatever cell is current then. They
// are refused until a key or a click ends the word, after which typing works again.
TEST(GridRecords, TheRestOfAWordGoesNowhere) {
  struct Case {
    const char* change;
    int key;  // the key that ends the refused entry
  };
  for (const Case& c : {
           Case{"GRID LOAD 10,0,0,\"a;b;d;\"", ui::kKeyEnter},
           Case{"GRID LOAD 10,0,3,\"d;\"", ui::kKeyEscape},
           Case{"C'Row=3\nC'RowData$=\"d,\"", ui::kKeyEnter},
           Case{"GRID WRITE 10,1,3,\"d\"", ui::kKeyEnter},
           Case{"GRID CLEAR 10,0,3", ui::kKeyEnter},
           Case{"GRID DELETE 10,0,3", ui::kKeyDown},
           Case{"GRID GOTO 10,1,2", ui::kKeyEnter},
           Case{"C'RowsHigh=2", 0},
       }) {
    Clerk p("GRID LOAD 10,0,0,\"a;b;c;\"");
    p.Run("GRID GOTO 10,1,3");
    p.Type("Mil");
    p.Run(c.change);
    p.Type("le");
    p.Press(ui::kKeyBackspace);
    p.Type("r");
    // Two letters, Backspace and the last letter are refused with a bell each: 2 + 1 + 1 = 4.
    EXPECT_EQ(p.bells(), 4) << c.change;
    EXPECT_FALSE(p.grid().IsTypedInto()) << c.change;
    if (c.key) {
      p.Press(c.key);
    } else {
      p.Click({0, 0});
    }
    EXPECT_FALSE(p.grid().IsTypedInto()) << c.change;
    p.Type("S");
    EXPECT_TRUE(p.grid().IsTypedInto()) << c.change;
  }
}

// The program loads the rows in another order while the user types in the row of "b": cell by cell,
// or as whole rows after it has corrected another cell of that row.
TEST(GridRecords, AHalfTypedEntryStaysWithItsRecord) {
  std::string cells;
  const char* const values[] = {"c", "3", "z", "a", "1", "x", "b", "2", "y"};
  // The values go in row by row: i = 6 writes "b" to column 1 of row 3. In between, a row mixes
  // old and new values, such as a, 2, y in row 2 after i = 3.
  for (int i = 0; i < 9; ++i)
    cells += "GRID WRITE 10," + std::to_string(i % 3 + 1) + "," + std::to_string(i / 3 + 1) +
             ",\"" + values[i] + "\"\n";
  const std::string rows = "GRID WRITE 10,3,2,\"new\"\nGRID LOAD 10,0,1,\"c,3,z;a,1,x;b,2,new;\"";
  for (const std::string& change : {cells, rows}) {
    Clerk p("GRID LOAD 10,0,0,\"a,1,x;b,2,y;c,3,z;\"\nGRID GOTO 10,2,2");
    p.Type("7");
    p.Run(change);
    p.Type("8");
    p.Press(ui::kKeyEnter);
    // Column 2 from top to bottom: 3 for c, 1 for a, and 78 for b, which is in row 3 now.
    EXPECT_EQ(p.grid().Read({1, 0}) + p.grid().Read({1, 1}) + p.grid().Read({1, 2}), "3178")
        << change;
  }
  // Another record and other values of this one arrive.
  Clerk p("GRID LOAD 10,0,0,\"a,1,x;b,2,y;\"\nGRID GOTO 10,2,2");
  p.Type("7");
  p.Run("GRID LOAD 10,1,0,\"c,3,z;\"\nGRID LOAD 10,3,2,\"new;\"\nGRID LOAD 10,1,2,\"B;\"");
  p.Type("8");
  p.Press(ui::kKeyEnter);
  EXPECT_EQ(p.grid().Read({1, 1}), "78");
}

// The program deletes or sorts rows before it has read what was typed.
TEST(GridRecords, AnEntryIsToldWithTheRowThatItHasNow) {
  // The 7 is entered in row 3, that of c. The sort and the deletion bring c to row 2, the
  // insertion to row 4. GRID READ must give that row in Y, and column 3, a copy of the name, shows
  // whether Y leads to c.
  for (const char* change : {"C'Sort=-1", "GRID DELETE 10,0,1", "GRID ADD 10,0,1"}) {
    Clerk p("GRID LOAD 10,0,0,\"a,1,a;b,2,b;c,3,c;d,4,d;\"");
    p.Run("GRID GOTO 10,2,3");
    p.Type("7");
    p.Press(ui::kKeyEnter);
    p.Run(change);
    p.Run("GRID READ 10,X,Y,A$\nGRID FIND 10,3,Y,B$");
    EXPECT_EQ(p.program.Text("A") + p.program.Text("B"), "7c") << change;
  }
}

// The user releases the button a moment later, when the program has already processed the entry.
TEST(GridRecords, AClickThatEndsAnEntryIsOne) {
  struct Case {
    const char* change;
    const char* told;
  };
  for (const Case& c : {
           // Sorting downwards gives d, c, b, a, so c is in row 2, and a row added on top moves it
           // to 4. With another amount, c is still recognized in its old row, but not if it has
           // moved as well.
           Case{"C'Sort=-1", "2c"},
           Case{"GRID ADD 10,0,1", "4c"},
           Case{"GRID LOAD 10,0,0,\"a,1;b,7;c,3;d,4;\"", "3c"},
           Case{"GRID LOAD 10,0,0,\"c,3;a,1;b,7;d,4;\"", "1c"},
           Case{"GRID LOAD 10,0,0,\"a,1;b,7;c,10;d,4;\"", "3c"},  // a total has changed
           Case{"C'Row=3\nC'RowData$=\"c,10,\"", "3c"},
           Case{"GRID LOAD 10,0,0,\"c,10;a,1;b,7;d,4;\"", ""},  // ambiguous
           Case{"GRID DELETE 10,0,3", ""},
       }) {
    Clerk p("GRID LOAD 10,0,0,\"a,1;b,2;c,3;d,4;\"\nC'Row=0\nC'Column=3\nC'CellType$=\"Button\"");
    p.Run("GRID GOTO 10,2,2");
    p.Type("7");
    const Point button = p.grid().PointOn({2, 2}, false);
    // The press alone ends the entry in row 2, so the program can read the 7 before the button is
    // released.
    p.Mouse(ui::Event::kPress, button);
    p.Run("GRID READ 10,X,Y,A$");
    EXPECT_EQ(p.program.Text("A"), "7") << c.change;
    p.Run(c.change);
    p.Run("C'CurrentColumn=1");  // reported if nothing has happened
    p.Mouse(ui::Event::kRelease, button);
    p.Run(
        "A$=\"\"\nGRID READ 10,X,Y,B$\nIF X=3 THEN GRID FIND 10,1,Y,B$\nIF X=3 THEN A$=STR(Y)+B$");
    EXPECT_EQ(p.program.Text("A"), c.told) << c.change;
  }
}

TEST(GridRecords, AListGoesAlongWithItsCell) {
  Clerk p("C'Row=0\nC'Column=2\nC'CellType$=\"DropBox\"\nC'Text$=\"x;y;z;\"");
  p.Run("GRID LOAD 10,0,0,\"a,x;b,x;c,x;\"\nGRID GOTO 10,2,1");
  p.Press(ui::kKeyEnter);
  const auto list = [&] {
    return std::ranges::find_if(
               p.forms().views,
               [](const auto& view) { return view.second->kind == FakeForms::Shown::kRows; })
        ->second->place.y;
  };
  const int before = list();
  p.Run("GRID LOAD 10,0,0,\"c,x;b,x;a,x;\"");
  // The cell of a goes from row 1 to row 3, two rows of 20 points further down, and its list with
  // it.
  EXPECT_EQ(list() - before, 40);
  p.Press(ui::kKeyEnd);
  p.Press(ui::kKeyEnter);
  EXPECT_EQ(p.grid().Read({1, 2}), "z");
}

TEST(GridRecords, WhatIsHiddenIsNotChosen) {
  Clerk p("GRID LOAD 10,0,0,\"a,3,x;b,2,y;c,1,z;d,0,w;\"\nC'Column=0\nC'Row=2\nC'RowPixels=0");
  p.Run("C'Row=0\nC'Column=2\nC'ColumnPixels=0");
  p.Click({0, 0});
  // The range spans three rows and three columns, but b and the Amount column are hidden, so 2 * 2
  // cells count.
  p.Click({2, 2}, ui::kShift);
  EXPECT_EQ(p.Number("C'SelectCount"), 4);
  p.Run("C'RowHiLight=1");
  p.Click({0, 0});
  // The key passes over the hidden b, so a and c are chosen.
  p.Press(ui::kKeyDown, ui::kShift);
  EXPECT_EQ(p.Number("C'SelectCount"), 2);
  // Sorting by Code gives w, x, y, z, that is d, a, b, c, so b is in row 3 now.
  p.Click({2, -1});
  p.Run("C'Column=0\nC'Row=3");
  EXPECT_EQ(p.Number("C'RowPixels"), 0) << "b is the one that was hidden";
}

TEST(GridRecords, AColumnTakesWhatIsChosenAlong) {
  Clerk p("GRID LOAD 10,0,0,\"a,3,x;b,2,y;\"\nC'SwapEnabled=1\nC'AutoSequence=3");
  p.Click({0, 1});
  const Point from = p.grid().PointOn({0, -1}, false), to = p.grid().PointOn({2, -1}, false);
  p.Mouse(ui::Event::kPress, from);
  p.Mouse(ui::Event::kMove, to);
  p.Mouse(ui::Event::kMove, {to.x + 15, to.y});
  p.Mouse(ui::Event::kRelease, {to.x + 15, to.y});
  // The first column has become the third and the former third the second. The current column and
  // AutoSequence both follow their columns.
  EXPECT_EQ(p.Number("C'CurrentColumn"), 3);
  EXPECT_EQ(p.Number("C'AutoSequence"), 2);
  EXPECT_EQ(p.Copy(), "b");
}

TEST(GridRecords, AllThatIsChosenIsCopied) {
  // Amounts are copied with the minus in front. Tabs separate cells and line feeds separate rows.
  // A text that contains a quotation mark is quoted, with that mark doubled.
  Clerk p("GRID LOAD 10,0,0,\"Nut,12.50-,x;3\"\" bolt,7.00,y;Pin,1.00-,z;Cap,2-,z;\"");
  EXPECT_EQ(p.Copy(), "Nut");
  p.Press(ui::kKeyRight);
  EXPECT_EQ(p.Copy(), "-12.50");
  p.Click({0, 0});
  p.Click({1, 2}, ui::kShift);
  EXPECT_EQ(p.Copy(), "Nut\t-12.50\n\"3\"\" bolt\"\t7.00\nPin\t-1.00");
  // The copy covers the smallest block around all chosen cells, here columns 0 to 2 and rows 0 to
  // 3. Cells of the block that aren't chosen come out empty, so the row of Cap is two tabs and z.
  p.Click({2, 3}, ui::kControl);
  EXPECT_EQ(p.Copy(), "Nut\t-12.50\t\n\"3\"\" bolt\"\t7.00\t\nPin\t-1.00\t\n\t\tz");
  p.Run("C'RowHiLight=1\nC'Column=2\nC'Row=0\nC'ColumnWidth=0\nC'Column=0\nC'Row=2\nC'RowHeight=0");
  p.Click({0, 0});
  p.Click({0, 2}, ui::kShift);
  EXPECT_EQ(p.Copy(), "Nut\tx\nPin\tz");
  p.Run(
      "C'Row=0\nC'Column=3\nC'CellType$=\"CheckBox\"\nGRID WRITE 10,3,1,\"1\"\nGRID WRITE "
      "10,3,3,\"\"");
  EXPECT_EQ(p.Copy(), "Nut\t1\nPin\t0");
}

TEST(GridRecords, ShiftBeginsWhereSomebodyIs) {
  Clerk p("GRID LOAD 10,0,0,\"a;b;c;d;\"");
  p.Press(ui::kKeyDown, ui::kShift);
  p.Press(ui::kKeyDown, ui::kShift);
  EXPECT_EQ(p.Copy(), "a\nb\nc");
}

// --- Random actions, compared with a model that knows records but no rows ---

class Model {
 public:
  // The model keeps ids, which the grid holds in its third column, and finds rows by reading that
  // column. A sort by the user therefore changes nothing here, whereas a change by the program,
  // which means row numbers, has to be translated to other ids. Step() acts on both sides and
  // Check() compares them.
  Model(Clerk& clerk, unsigned seed) : p_(clerk), random_(seed) {
    for (int id = 1; id <= last_; ++id) records_[id] = {"n" + Fresh(), Fresh()};
    Load();
  }

  void Step() {
    switch (Below(14)) {
      case 0:
      case 1:
        return Click();
      case 2:
        p_.Click({Below(2), -1});  // the selection doesn't change
        p_.grid().NextEvent(true);
        return;
      case 3:
        p_.forms().Do(*p_.forms().views.at(p_.grid().view()->id()),
                      {.kind = ui::Event::kWheel, .code = Below(9) - 4});
        return;
      case 4:
        return Step(Below(2) ? 1 : -1);
      case 5:
        return Load();
      case 6:
        if (Below(3)) return Sort();
        Delete(Below(Rows()));
        return;
      case 7:
        return ClickTwice();
      case 8:
        return LoadOver();
      case 9:
        return Below(2) ? Hide() : Insert();
      default:
        return Type();
    }
  }

  void Check() {
    ASSERT_EQ(IdAt(p_.grid().current().row), current_);
    std::set<int> chosen, wanted{current_};
    for (int i = 1; i <= p_.grid().SelectedCount(); ++i)
      chosen.insert(IdAt(p_.grid().SelectedAt(i).row));
    // Without any group, just the current record counts as chosen.
    if (!groups_.empty()) wanted.clear();
    for (const auto& group : groups_) wanted.insert(group.begin(), group.end());
    ASSERT_EQ(chosen, wanted);
    ASSERT_EQ(static_cast<size_t>(Rows()), records_.size());
    for (int row = 0; row < Rows(); ++row)
      ASSERT_EQ(p_.grid().sheet().HeightOf(row) == 0, hidden_.contains(IdAt(row)));
    for (int row = 0; row < Rows(); ++row)
      for (int column : {0, 1})
        ASSERT_EQ(p_.grid().Read({column, row}), records_[IdAt(row)][static_cast<size_t>(column)]);
  }

 private:
  using Group = std::set<int>;

  int Below(int end) { return static_cast<int>(random_() % static_cast<unsigned>(end)); }
  // Gives six digits, so that texts sort like numbers and Type() can pause after three. 7919
  // shares no factor with 900,000, so values don't repeat before 900,000 have been drawn: 107919,
  // 115838 and so on.
  std::string Fresh() { return std::to_string(100'000 + (next_ += 7919) % 900'000); }
  int Rows() const { return p_.grid().sheet().rowCount(); }
  // The leading 0 turns an empty cell, as in a cleared row, into id 0, where std::stoi() would
  // throw.
  int IdAt(int row) const { return std::stoi("0" + p_.grid().Read({2, row})); }
  int RowOf(int id) const {
    for (int row = 0; row < Rows(); ++row)
      if (IdAt(row) == id) return row;
    return -1;
  }
  int Seen() {
    p_.terminal->Flush();
    const auto& rows = p_.grid().viewport().rows();
    return rows[static_cast<size_t>(Below(static_cast<int>(rows.size())))].index;
  }

  void ChooseNone() { groups_.clear(), target_ = current_; }
  // Replaces the newest group by the rows between the current record and this one, without hidden
  // rows. current_ stays as the fixed end and target_ becomes the moving one: from row 5, Shift on
  // row 2 and then on row 7 chooses 2 to 5, then 5 to 7.
  void Extend(int row) {
    const int begun = RowOf(current_);
    // std::minmax() returns references, so both arguments have to be variables that live on.
    const auto [from, to] = std::minmax(begun, row);
    if (groups_.empty()) groups_.emplace_back();
    groups_.back().clear();
    for (int i = from; i <= to; ++i)
      if (!hidden_.contains(IdAt(i))) groups_.back().insert(IdAt(i));
    target_ = IdAt(row);
  }
  // Adds a group and keeps the others, as a click with Ctrl does. For a plain click or key, the
  // caller clears groups_ first.
  void Begin(int row) {
    current_ = target_ = IdAt(row);
    groups_.push_back({current_});
  }

  void Click() {
    const int row = Seen(), how = Below(4);
    if (how == 3) {
      p_.Click({Below(2), row}, ui::kShift);
      return Extend(row);
    }
    if (how < 2) groups_.clear();
    p_.Click({Below(2), row}, how == 2 ? ui::kControl : 0);
    Begin(row);
  }
  // A key moves on from target_, the moving end of the last range, not from current_. Hidden rows
  // are passed over, and at the edge no key is pressed.
  void Step(int by) {
    int row = RowOf(target_) + by;
    while (row >= 0 && row < Rows() && hidden_.contains(IdAt(row))) row += by;
    if (row < 0 || row >= Rows()) return;
    const bool extends = Below(2);
    p_.Press(by < 0 ? ui::kKeyUp : ui::kKeyDown, extends ? ui::kShift : 0);
    if (extends) return Extend(row);
    groups_.clear();
    Begin(row);
  }

  // Types a value. Meanwhile the program may act, and even delete the row.
  void Type() {
    const int id = current_, column = p_.grid().current().column;
    const std::string typed = Fresh();
    p_.Type(typed.substr(0, 3));
    ChooseNone();
    std::string kept = typed;
    switch (Below(8)) {
      case 0:
        Load();
        break;
      case 1:
        LoadOver();
        break;
      case 2:
        Below(2) ? void(Delete(Below(Rows()))) : Insert();
        break;
      case 3:
        Sort();
        break;
      case 4: {  // the characters typed so far become an entry
        const int row = Below(Rows());
        if (IdAt(row) == id) break;
        p_.Run("GRID GOTO 10,1," + std::to_string(row + 1));
        EXPECT_EQ(p_.grid().NextEvent(true).text, typed.substr(0, 3));
        kept = typed.substr(0, 3);
        groups_.clear();
        Begin(row);
        break;
      }
      default:
        break;
    }
    // The entry is lost with a deleted record, and GRID GOTO ends it after three characters.
    // Otherwise it goes on. The change may have set current_ to the id that now has the old row
    // number, but an unfinished entry keeps its own record current, so current_ goes back to id.
    const bool isLost = !records_.contains(id), goesOn = !isLost && kept == typed;
    if (goesOn) current_ = target_ = id;
    p_.Type(typed.substr(3));
    p_.Press(ui::kKeyEnter);
    // For a deleted record, operator[] would bring it back into the model.
    if (!isLost) records_[id][static_cast<size_t>(column)] = kept;
    const gui::GridEvent event = p_.grid().NextEvent(true);
    EXPECT_EQ(event.code, goesOn ? '\r' : '\0');
    EXPECT_EQ(IdAt(event.row - 1), current_);
  }
  void ClickTwice() {
    const gui::CellPosition at{Below(2), Seen()};
    const int id = IdAt(at.row);
    // Both clicks use this place while records may move in between, so the second can meet another
    // record.
    const Point place = p_.grid().PointOn(at, false);
    p_.Mouse(ui::Event::kPress, place);
    p_.Mouse(ui::Event::kRelease, place);
    groups_.clear();
    Begin(at.row);
    if (const int change = Below(6); change == 0) {
      Sort();
    } else if (change == 1) {
      Delete(Below(Rows()));
    } else if (change == 2) {
      LoadOver();
    } else if (change == 3) {
      Load();
    }
    p_.Mouse(ui::Event::kPress, place, 0, true);
    p_.Mouse(ui::Event::kRelease, place);
    // If no editor opens, the model stays as the first click and the change left it. If one does,
    // the record clicked first must still be current.
    if (!p_.grid().IsTypedInto()) return;
    ASSERT_EQ(current_, id);
    ChooseNone();
    p_.Press(ui::kKeyEscape);
  }

  std::vector<int> Shuffled() {
    std::vector<int> ids;
    for (const auto& [id, values] : records_) ids.push_back(id);
    std::shuffle(ids.begin(), ids.end(), random_);
    return ids;
  }
  std::string TextOf(int id) {
    return records_[id][0] + "," + records_[id][1] + "," + std::to_string(id);
  }
  void Load() {
    const std::vector<int> ids = Shuffled();
    std::string rows;
    for (int id : ids) rows += TextOf(id) + ";";
    p_.Run("GRID LOAD 10,0,0,\"" + rows + "\"");
    current_ = ids[0];
    hidden_.clear();
    ChooseNone();
  }
  // Replaces the rows one by one, in one of the ways that programs use. Intermediate states can be
  // visible.
  void LoadOver() {
    const std::vector<int> ids = Shuffled();
    // Way 0 clears and then loads row by row, 1 sets RowData$, 2 writes cells, and 3 and 4 load
    // row by row over the old rows.
    const int way = Below(5);
    Rearrange([&] {
      std::string all;
      if (way == 0) all = "GRID CLEAR 10,0,0\n";
      for (size_t i = 0; i < ids.size(); ++i) {
        const std::string row = std::to_string(i + 1), text = TextOf(ids[i]);
        if (way == 1) {
          all += "C'Row=" + row + "\nC'RowData$=\"" + text + ",\"\n";
        } else if (way == 2) {
          const auto& values = records_[ids[i]];
          all += "GRID WRITE 10,1," + row + ",\"" + values[0] + "\"\nGRID WRITE 10,2," + row +
                 ",\"" + values[1] + "\"\nGRID WRITE 10,3," + row + ",\"" + std::to_string(ids[i]) +
                 "\"\n";
        } else {
          all += "GRID LOAD 10,0," + row + ",\"" + text + ";\"\n";
        }
        // Way 3 runs what has gathered after rows 1, 9, 17 and so on, so that between runs a
        // record can be in two rows or in none. Its rest and the statements of the other ways run
        // after the loop.
        if (way != 3 || i % 8) continue;
        p_.Run(all);
        all.clear();
      }
      p_.Run(all);
    });
  }
  // Sorts the rows. Hidden rows stay hidden.
  void Sort() {
    // Rearrange() ties hidden_ to row numbers, which is right when rows are overwritten. A sort
    // takes the height along with the record, so the ids from before are put back.
    const Group hidden = hidden_;
    Rearrange([&] { p_.Run("C'Sort=" + std::to_string(Below(2) ? 1 : -2)); });
    hidden_ = hidden;
  }
  // Runs a change by the program. The selection stays at the same row numbers.
  void Rearrange(const std::function<void()>& change) {
    // The map now leads from the id that a row had to the id that it has. If 7, 3, 9 become 9, 7,
    // 3, a current 7 turns into 9 and a group of 7 and 3 into 9 and 7. The number of rows must
    // stay the same, and the ids before the change must be distinct.
    std::vector<int> before;
    for (int row = 0; row < Rows(); ++row) before.push_back(IdAt(row));
    change();
    std::map<int, int> now;
    for (int row = 0; row < Rows(); ++row) now[before[static_cast<size_t>(row)]] = IdAt(row);
    current_ = now[current_], target_ = now[target_];
    const auto move = [&](Group& group) {
      Group moved;
      for (int id : group) moved.insert(now[id]);
      group = moved;
    };
    std::ranges::for_each(groups_, move);
    move(hidden_);
  }
  void Hide() {
    // A row of -1 becomes row 0 in the statement, which means all rows and shows them again.
    const int row = Below(3) ? Below(Rows()) : -1;
    p_.Run("C'Column=0\nC'Row=" + std::to_string(row + 1) +
           "\nC'RowPixels=" + (row < 0 ? "20" : "0"));
    if (row < 0) return hidden_.clear();
    hidden_.insert(IdAt(row));
  }
  // Inserts a row. If it is inserted at the current row, it becomes the current one.
  void Insert() {
    const int row = Below(Rows()), id = ++last_;
    records_[id] = {"n" + Fresh(), Fresh()};
    // RowOf() reads the grid, so this has to come before GRID ADD moves the rows.
    if (row == RowOf(current_)) current_ = id;
    const std::string at = std::to_string(row + 1);
    p_.Run("GRID ADD 10,0," + at + "\nGRID LOAD 10,0," + at + ",\"" + TextOf(id) + ";\"");
    ChooseNone();
  }
  bool Delete(int row) {
    // At least 19 records remain, so there is a row to pick and a neighbour to become current.
    if (records_.size() < 20) return false;
    const int id = IdAt(row);
    // The next record becomes current, or the one before if the last row goes. Its id has to be
    // read while the rows are still in place.
    if (id == current_) current_ = IdAt(row + 1 < Rows() ? row + 1 : row - 1);
    records_.erase(id);
    hidden_.erase(id);
    p_.Run("GRID DELETE 10,0," + std::to_string(row + 1));
    ChooseNone();
    return true;
  }

  Clerk& p_;
  std::mt19937 random_;
  int next_ = 0, last_ = 40;
  std::map<int, std::array<std::string, 2>> records_;
  std::set<int> hidden_;
  // A range begins at current_, and arrow keys go on from target_. The two differ after a range
  // was chosen with Shift.
  int current_ = 0, target_ = 0;
  std::vector<Group> groups_;  // in the order in which they were begun
};

TEST(GridRecords, AModelOfTheRecordsAgrees) {
  // The round number is the seed, so a failing round can be repeated alone. RowHiLight has to be
  // on because the model chooses whole records, not cells.
  for (int round = 0; round < (IsLongRun() ? 200 : 4); ++round) {
    Clerk clerk("C'RowHiLight=1");
    Model model(clerk, static_cast<unsigned>(round));
    for (int step = 0; step < 500; ++step) {
      model.Step();
      model.Check();
      // An ASSERT in a helper leaves just that helper, so the test itself has to stop here.
      ASSERT_FALSE(testing::Test::HasFailure()) << "step " << step;
    }
  }
}

}  // namespace
}  // namespace vlt
