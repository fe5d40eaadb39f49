// GRID.
#include "base/number_text.h"
#include "gui/kinds/grid/grid.h"
#include "gui/kinds/kinds.h"
#include "gui/statements.h"

namespace vlt::gui {
namespace {

// The kind is tested before the cast. Verbs call this after their last argument has been read, so
// a mistake in the syntax leaves usedLast and the grid as they were.
Grid& FindGrid(Controls& controls, int number) {
  Control& found = controls.Need(number);
  if (found.kind.number != kGrid) Fail(Error::NotAllowed);
  controls.usedLast = &found;
  return static_cast<Grid&>(found);
}

// Column and row, and for some verbs how many.
GridCells ReadCells(Cursor& c, bool withCounts = false) {
  GridCells cells;
  c.Expect(Token::Comma);
  cells.column = c.Integer();
  c.Expect(Token::Comma);
  cells.row = c.Integer();
  // Both counts or neither: a comma after the row demands the two of them.
  if (withCounts && c.Accept(Token::Comma)) {
    cells.columns = c.Integer(0, INT32_MAX);
    c.Expect(Token::Comma);
    cells.rows = c.Integer(0, INT32_MAX);
  }
  return cells;
}

Place NextTarget(Cursor& c) {
  c.Expect(Token::Comma);
  return c.Target();
}

void Read(Interpreter& in, Cursor& c, Controls& controls) {
  c.Accept(Token::Next);
  const int number = ReadNumber(c);
  // The declarations are carried out from left to right, so the targets are read in the order in
  // which they are written.
  const Place column = NextTarget(c), row = NextTarget(c), value = NextTarget(c);
  std::optional<Place> code;
  if (c.Accept(Token::Comma)) code = c.Target();
  c.ErrClause();
  // Taken from the grid after the whole statement has been read, so that a syntax error does not
  // cost an event.
  const GridEvent event = FindGrid(controls, number).NextEvent(true);
  AssignNumber(in, column, event.column);
  AssignNumber(in, row, event.row);
  Store(in, value, std::string_view(event.text));
  // One byte with its length given, so a zero byte is stored as well.
  if (code) Store(in, *code, std::string_view(&event.code, 1));
}

void Find(Interpreter& in, Cursor& c, Controls& controls) {
  const int number = ReadNumber(c);
  const GridCells cell = ReadCells(c);
  const Place value = NextTarget(c);
  c.ErrClause();
  const Grid& grid = FindGrid(controls, number);
  Store(in, value, std::string_view(grid.Read(grid.One(cell))));
}

void Select(Interpreter& in, Cursor& c, Controls& controls) {
  // READ gives the first selected cell and NEXT the following one, so a program can go through a
  // selection until NoRecord ends it.
  const bool reads = c.Accept(Token::Read), goesOn = !reads && c.Accept(Token::Next);
  const bool resets = c.Accept(Token::Reset);
  const int number = ReadNumber(c);
  if (reads || goesOn) {
    const Place column = NextTarget(c), row = NextTarget(c);
    c.ErrClause();
    Grid& grid = FindGrid(controls, number);
    const std::optional<Spot> found = reads ? grid.FirstSelected() : grid.NextSelected();
    if (!found) Fail(Error::NoRecord);
    // Spots count from 0 and the program from 1: column 0 is stored as 1.
    AssignNumber(in, column, found->column + 1);
    return AssignNumber(in, row, found->row + 1);
  }
  // RESET takes no cells, because it ends the whole selection.
  const GridCells cells = resets ? GridCells() : ReadCells(c, true);
  c.ErrClause();
  Grid& grid = FindGrid(controls, number);
  resets ? grid.SelectNone() : grid.Select(cells);
}

void Goto(Cursor& c, Controls& controls) {
  const int number = ReadNumber(c);
  // Looks at the comma without taking it, since ReadCells expects to find it.
  const bool moves = c.At(Token::Comma);
  const GridCells cell = moves ? ReadCells(c) : GridCells();
  c.ErrClause();
  Grid& grid = FindGrid(controls, number);
  if (grid.IsHidden()) Fail(Error::NotAllowed);
  // Column 0 and row 0 together, or no cells at all, leave the current cell alone and just
  // activate the grid.
  if (cell.column || cell.row) grid.GoTo(cell);
  grid.Activate();
}

void Write(Interpreter& in, Cursor& c, Controls& controls) {
  const int number = ReadNumber(c);
  const GridCells cells = ReadCells(c);
  c.Expect(Token::Comma);
  const Value value = c.Any();
  c.ErrClause();
  // A number is turned into text by the current arithmetic of the interpreter, so the grid
  // receives text in both cases.
  const std::string text =
      value.IsText() ? std::string(value.text) : NumberToText(in.arithmetic, {}, value.number);
  FindGrid(controls, number).Write(cells, text);
}

void Load(Cursor& c, Controls& controls) {
  const int number = ReadNumber(c);
  const GridCells from = ReadCells(c);
  c.Expect(Token::Comma);
  const std::string_view text = c.Text();
  c.ErrClause();
  FindGrid(controls, number).Load(from.column, from.row, text);
}

void New(Cursor& c, Controls& controls) {
  ListRequest request;
  request.kind = kGrid;
  request.number = ReadNumber(c);
  ReadNewList(c, controls, request);
  c.ErrClause();
  // The number must be free among the controls in reach, whatever their kind.
  if (controls.Find(request.number)) Fail(Error::NoObject);
  controls.Add(std::make_unique<Grid>(controls, KindOf(kGrid), request), HasOption(request, 'G'));
  // Called for its effect: it makes the new grid the one used last.
  FindGrid(controls, request.number);
}

// Those that only name cells.
struct CellVerb {
  Token verb;
  bool hasCounts;
  void (*run)(Grid& grid, const GridCells& cells);
};
// The flag decides whether ReadCells looks for counts. ADD and DELETE take a position alone, so a
// further comma is left unread.
constexpr CellVerb kCellVerbs[] = {
    {Token::Add, false, [](Grid& g, const GridCells& at) { g.Insert(at.column, at.row); }},
    {Token::Delete, false, [](Grid& g, const GridCells& at) { g.Delete(at.column, at.row); }},
    {Token::Clear, true, [](Grid& g, const GridCells& cells) { g.Clear(cells); }},
    {Token::Lock, true,
     [](Grid& g, const GridCells& cells) { g.Set<bool>(cells, &Look::isLocked, true); }},
    {Token::Unlock, true,
     [](Grid& g, const GridCells& cells) { g.Set<bool>(cells, &Look::isLocked, false); }},
};

void GridStatement(Interpreter& in, Cursor& c) {
  Controls& controls = ControlsOf(in);
  // Comes before anything is read, so on other terminals each form of the statement gives this
  // error.
  if (controls.terminal().kind() != Terminal::Kind::kWindow)
    RaiseErrorSaying(in, Error::NotAvailable,
                     "A grid needs a window of the desktop (VLTTERM=window)");
  for (const CellVerb& entry : kCellVerbs) {
    // Accept moves on only if the verb matches, so the verbs can be tried one after the other.
    if (!c.Accept(entry.verb)) continue;
    const int number = ReadNumber(c);
    const GridCells cells = ReadCells(c, entry.hasCounts);
    c.ErrClause();
    return entry.run(FindGrid(controls, number), cells);
  }
  if (c.Accept(Token::Read)) return Read(in, c, controls);
  if (c.Accept(Token::Find)) return Find(in, c, controls);
  if (c.Accept(Token::Select)) return Select(in, c, controls);
  if (c.Accept(Token::Goto)) return Goto(c, controls);
  if (c.Accept(Token::Write)) return Write(in, c, controls);
  if (c.Accept(Token::Load)) return Load(c, controls);
  for (Token verb : {Token::Auto, Token::Remove, Token::Disable, Token::Enable, Token::Show,
                     Token::Hide, Token::SetFocus}) {
    if (!c.Accept(verb)) continue;
    ControlRequest request;
    request.verb = verb;
    request.number = ReadNumber(c);
    if (verb == Token::SetFocus) {
      c.Expect(Token::Comma);
      request.focusValue = ReadNumber(c);
    }
    c.ErrClause();
    return FindGrid(controls, request.number).Do(request);
  }
  // Without a verb the statement defines a new grid, so this must stay behind the tests for verbs.
  New(c, controls);
}

}  // namespace

void RegisterGridStatement(HandlerTables& t) {
  t.Set(Token::Grid, GridStatement);
}

}  // namespace vlt::gui
