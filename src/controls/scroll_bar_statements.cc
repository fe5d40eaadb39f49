// V_SCROLLBAR and H_SCROLLBAR.
#include "controls/kinds/kinds.h"
#include "controls/statements.h"
#include "terminal/screen.h"

namespace vlt::gui {
namespace {

constexpr Token kVerbs[] = {Token::Goto, Token::Remove, Token::Disable, Token::Enable,
                            Token::Show, Token::Hide,   Token::Read,    Token::Write};

// Reads the area of a scroll bar. An empty area means the right or lower edge of the window.
Area ReadBarArea(Cursor& c, Controls& controls) {
  // WINDOW may stand with or without a comma before it. A comma before anything else is consumed
  // too, so ReadArea starts after it.
  if (c.Accept(Token::Window) || (c.Accept(Token::Comma) && c.Accept(Token::Window))) return {};
  const Rectangle& window = controls.terminal().screen().window().area();
  const int columns = window.width * 100, lines = window.height * 100;
  const Area area = ReadArea(c);
  // With 80 columns the limit is 8000: column 8000 with width 100 just fits, since 8000 + 100 -
  // 100 = 8000, but width 200 fails.
  if (area.column < 0 || area.width < 0 || area.column + area.width - 100 > columns ||
      area.line < 0 || area.height < 0 || area.line + area.height - 100 > lines)
    Fail(Error::Position);
  return area;
}

template <int kKind>
void ScrollBarStatement(Interpreter& in, Cursor& c) {
  Controls& controls = ControlsOf(in);
  if (controls.terminal().kind() == Terminal::Kind::kText) Fail(Error::NeedsWindow);
  ScrollBarRequest request;
  request.kind = kKind;
  // The first verb found wins; if there is none, the statement creates a scroll bar.
  for (Token verb : kVerbs)
    if (request.verb == Token::None && c.Accept(verb)) request.verb = verb;
  request.number = ReadNumber(c);
  std::optional<Place> target;
  if (request.verb == Token::None) {
    ReadNewNumber(request.number);
    request.area = ReadBarArea(c, controls);
    while (ReadOption(c, request)) {
    }
  } else if (request.verb == Token::Read) {
    c.Expect(Token::Comma);
    target = c.Target();
    c.Expect(Token::Comma);
    request.maximum = c.Integer(1, INT32_MAX);
    // An omitted page stays 0. The line is 1 if omitted, and a smaller one is raised to 1.
    request.line = 1;
    if (c.Accept(Token::Comma)) request.page = c.Integer(0, INT32_MAX);
    if (c.Accept(Token::Comma)) request.line = std::max(1, c.Integer());
  } else if (request.verb == Token::Write) {
    c.Expect(Token::Comma);
    request.value = c.Integer();
    c.Expect(Token::Comma);
    request.maximum = c.Integer(1, INT32_MAX);
  }
  // The statement is read to its end before the request is executed.
  c.ErrClause();
  controls.Do(request);
  // For READ, the one verb with a target, Do has left the result in `value`.
  if (target) Store(in, *target, Number(request.value));
}

}  // namespace

void RegisterScrollBarStatements(HandlerTables& t) {
  t.Set(Token::VScrollbar, ScrollBarStatement<kVerticalBar>);
  t.Set(Token::HScrollbar, ScrollBarStatement<kHorizontalBar>);
}

}  // namespace vlt::gui
