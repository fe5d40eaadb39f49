// The GRID statement.
#include "controls/statements.h"

#include "base/number_text.h"
#include "controls/kinds/grid/grid.h"
#include "controls/kinds/kinds.h"

namespace vlt::gui {

// --- Executing requests ---

namespace {

// Without a further word, selects the given cells. Reset removes the selection, Read returns its
// first cell and Next the following one, both through request.cells.
void SelectCells(Grid& grid, GridRequest& request) {
  if (request.then == Token::Reset) return grid.SelectNone();
  if (request.then == Token::None) return grid.Select(request.cells);
  const std::optional<CellPosition> found =
      request.then == Token::Read ? grid.FirstSelected() : grid.NextSelected();
  // The position is read from `found` right after this, so Fail must not return.
  if (!found) Fail(Error::NoRecord);
  // The sheet counts from 0, the program from 1: column 0, row 4 is returned as 1, 5.
  request.cells = {found->column + 1, found->row + 1};
}

void TakeEvent(Grid& grid, GridRequest& request) {
  // Column and row are passed on as the event holds them, without the 1 that SelectCells adds.
  GridEvent event = grid.NextEvent(true);
  request.cells = {event.column, event.row};
  request.found = std::move(event.text);
  request.code = event.code;
}

}  // namespace

// Executes one request on this grid. Results go back into the same request, from which
// GridStatement stores them in the program's variables.
void Grid::Do(GridRequest& request) {
  owner_.usedLast = this;
  const GridCells cells = request.cells;
  switch (request.verb) {
    case Token::Add:
      return Insert(cells.column, cells.row);
    case Token::Delete:
      return Delete(cells.column, cells.row);
    case Token::Clear:
      return Clear(cells);
    case Token::Lock:
    case Token::Unlock:
      return Set<bool>(cells, &CellStyle::isLocked, request.verb == Token::Lock);
    case Token::Select:
      return SelectCells(*this, request);
    case Token::Goto:
      return Activate(cells);
    case Token::Find:
      request.found = Read(One(cells));
      return;
    case Token::Read:
      return TakeEvent(*this, request);
    case Token::Load:
      return Load(cells.column, cells.row, *request.text);
    case Token::Write:
      // The number takes precedence if there is one. Otherwise the text must be set, as it is read
      // without a check.
      return request.value ? Write(cells, *request.value) : Write(cells, *request.text);
    case Token::Auto:
      reportsAll = true;
      return;
    default:
      DoAsAnyControl(request);  // the grid may have been destroyed
      // The verb must be tested first: after other verbs the grid may be gone, and both
      // CanHaveFocus and owner_ need it.
      if (request.verb == Token::Enable && CanHaveFocus())
        owner_.focus().Give(this, MovedBy::kProgram);
  }
}

// --- Reading statements ---

namespace {

// The two counts come together or not at all: a comma after the row demands both. Without them,
// the defaults of GridCells remain.
void ReadCells(Cursor& c, GridCells& cells, bool withCounts = false) {
  c.Expect(Token::Comma);
  cells.column = c.Integer();
  c.Expect(Token::Comma);
  cells.row = c.Integer();
  if (!withCounts || !c.Accept(Token::Comma)) return;
  cells.columns = c.Integer(0, INT32_MAX);
  c.Expect(Token::Comma);
  cells.rows = c.Integer(0, INT32_MAX);
}

// Variables for the result.
struct Targets {
  // Empty for results that the statement doesn't ask for, so that GridStatement skips them.
  std::optional<Place> column, row, value, code;
};

Place NextTarget(Cursor& c) {
  c.Expect(Token::Comma);
  return c.Target();
}

// Reads what follows the number of the grid, in the order in which the program writes it. Inputs
// go into the request, variables for results into `targets`. Verbs without operands end in the
// default case.
void ReadOperands(Cursor& c, GridRequest& request, Targets& targets) {
  switch (request.verb) {
    case Token::Add:
    case Token::Delete:
      return ReadCells(c, request.cells);
    case Token::Clear:
    case Token::Lock:
    case Token::Unlock:
      return ReadCells(c, request.cells, true);
    case Token::Select:
      // Only Read and Next get past these two tests; they need variables for the position found.
      if (request.then == Token::None) return ReadCells(c, request.cells, true);
      if (request.then == Token::Reset) return;
      targets.column = NextTarget(c);
      targets.row = NextTarget(c);
      return;
    case Token::Goto:
      // The position may be left out; request.cells then keeps its defaults.
      if (c.At(Token::Comma)) ReadCells(c, request.cells);
      return;
    case Token::Find:
      ReadCells(c, request.cells);
      targets.value = NextTarget(c);
      return;
    case Token::Read:
      targets.column = NextTarget(c);
      targets.row = NextTarget(c);
      targets.value = NextTarget(c);
      // The variable for the code is optional, unlike the three before it.
      if (c.Accept(Token::Comma)) targets.code = c.Target();
      return;
    case Token::Load:
      ReadCells(c, request.cells);
      c.Expect(Token::Comma);
      request.text = c.Text();
      return;
    case Token::Write: {
      ReadCells(c, request.cells);
      c.Expect(Token::Comma);
      const Value value = c.Any();
      // A number is passed on in both forms: as a value, which Grid::Do prefers, and as text.
      if (!value.IsText()) request.value = value.number;
      request.text = value.IsText() ? std::string(value.text) : NumberToText({}, {}, value.number);
      return;
    }
    case Token::SetFocus:
      c.Expect(Token::Comma);
      request.focusValue = ReadNumber(c);
      return;
    default:
      return;
  }
}

constexpr Token kVerbs[] = {
    Token::Read,   Token::Write,   Token::Find,   Token::Load, Token::Select, Token::Goto,
    Token::Add,    Token::Delete,  Token::Clear,  Token::Lock, Token::Unlock, Token::Auto,
    Token::Remove, Token::Disable, Token::Enable, Token::Show, Token::Hide,   Token::SetFocus};

void GridStatement(Interpreter& in, Cursor& c) {
  Controls& controls = ControlsInWindow(in, "A grid");
  GridRequest request;
  Targets targets;
  request.kind = kGrid;
  // Takes the first verb that matches. Once one is set, the first condition keeps Accept from
  // consuming further words.
  for (Token verb : kVerbs)
    if (request.verb == Token::None && c.Accept(verb)) request.verb = verb;
  if (request.verb == Token::Select || request.verb == Token::Read)
    for (Token then : {Token::Read, Token::Next, Token::Reset})
      if (c.Accept(then)) request.then = then;
  request.number = ReadNumber(c);
  // Without a verb, the statement describes a new grid instead of changing an existing one.
  if (request.verb == Token::None) {
    ReadNewList(c, controls, request);
  } else {
    ReadOperands(c, request, targets);
  }
  c.ErrClause();

  controls.Do(request);
  // Variables are assigned only after controls.Do has returned, so a request that fails, such as
  // Next after the last selected cell, leaves them unchanged.
  if (targets.column) AssignNumber(in, *targets.column, request.cells.column);
  if (targets.row) AssignNumber(in, *targets.row, request.cells.row);
  if (targets.value) Store(in, *targets.value, std::string_view(request.found));
  // The code is a single character without a terminator, so its length is given.
  if (targets.code) Store(in, *targets.code, std::string_view(&request.code, 1));
}

}  // namespace

void RegisterGridStatement(HandlerTables& t) {
  t.Set(Token::Grid, GridStatement);
}

}  // namespace vlt::gui
