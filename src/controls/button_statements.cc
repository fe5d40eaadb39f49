// BUTTON, CHECK_BOX, TRISTATE_BOX and RADIO_BUTTON.
#include "controls/kinds/kinds.h"
#include "controls/statements.h"
#include "terminal/screen.h"

namespace vlt::gui {
namespace {

constexpr Token kVerbs[] = {Token::On,       Token::Off,    Token::Goto, Token::Remove,
                            Token::Disable,  Token::Enable, Token::Show, Token::Hide,
                            Token::SetFocus, Token::Read,   Token::Write};

// A negative line asks for a place on a bar. If the area doesn't fit there, the check continues
// below and fails, because it requires a line of at least 0.
void CheckArea(Controls& controls, const Area& area) {
  if (area.line < 0 && FitsOnBar(controls, area)) return;
  const Rectangle& window = controls.terminal().screen().window().area();
  // The divisions drop fractions, so a control may reach less than one cell past the edge: with 80
  // columns, a right edge of 8099 gives 80 and passes, while 8100 fails. A negative height counts
  // by its size.
  const bool fits = area.column >= 0 && area.line >= 0 && area.width >= 0 &&
                    (area.column + area.width) / 100 <= window.width &&
                    (std::abs(area.height) + area.line) / 100 <= window.height;
  if (!fits) Fail(Error::Position);
}

// The caller has already read the number, so ReadNewNumber only rejects 0 here.
void ReadNewButton(Cursor& c, Controls& controls, ButtonRequest& request) {
  ReadNewNumber(request.number);
  request.area = ReadArea(c);
  request.caption = c.Text();
  for (;;) {
    if (c.Accept(Token::OptTbl)) {
      request.states = c.Text();
      // A table needs one character for each state: two for a check box, three for a tristate box.
      // Other kinds have no table and fail. An empty table passes.
      const size_t count = request.kind == kCheckBox ? 2 : request.kind == kTristateBox ? 3 : 0;
      if (!count) Fail(Error::Option);
      if (!request.states->empty() && request.states->size() != count) Fail(Error::Length);
    } else if (!ReadOption(c, request)) {
      break;
    }
  }
  // Option G has the same effect as the star before the number.
  request.isGlobal = request.isGlobal || HasOption(request, 'G');
  CheckArea(controls, request.area);
}

template <int kKind>
void ButtonStatement(Interpreter& in, Cursor& c) {
  Controls& controls = ControlsOf(in);
  ButtonRequest request;
  request.kind = kKind;
  // Once a verb is set, the first condition keeps Accept from consuming another token. If none is
  // found, the statement defines a new button.
  for (Token verb : kVerbs)
    if (request.verb == Token::None && c.Accept(verb)) request.verb = verb;
  request.isGlobal = c.Accept(Token::Star);
  request.number = ReadNumber(c);
  if (kKind == kRadioButton && c.Accept(Token::Colon)) request.member = c.Integer(1, 127);

  if (request.verb == Token::Read) {
    c.Expect(Token::Comma);
    // The variables are read before the request is executed, so an error in the operands leaves
    // the control untouched.
    const Place value = c.Target();
    std::optional<Place> key;
    if (c.Accept(Token::Comma)) key = c.Target();
    c.ErrClause();
    controls.Do(request);
    const std::string_view answer = request.answer;
    if (kKind == kButton) return Store(in, value, answer);
    if (kKind == kRadioButton) {
      // The first byte is the answer as a number, and the cast keeps bytes above 127 positive.
      // Bytes after it go to the second variable, if there is one.
      Store(in, value, Number(static_cast<uint8_t>(answer[0])));
    } else {
      Store(in, value, answer.substr(0, 1));
    }
    if (key) Store(in, *key, answer.substr(1));
    return;
  }
  if (request.verb == Token::None) {
    ReadNewButton(c, controls, request);
  } else if (request.verb == Token::SetFocus) {
    c.Expect(Token::Comma);
    request.focusValue = ReadNumber(c);
  } else if (request.verb == Token::Write) {
    c.Expect(Token::Comma);
    request.written = c.Text();
  }
  c.ErrClause();
  controls.Do(request);
}

}  // namespace

// The kind is a template argument, so the four statements share one parser and differ only where
// it tests kKind.
void RegisterButtonStatements(HandlerTables& t) {
  t.Set(Token::Button, ButtonStatement<kButton>);
  t.Set(Token::CheckBox, ButtonStatement<kCheckBox>);
  t.Set(Token::TristateBox, ButtonStatement<kTristateBox>);
  t.Set(Token::RadioButton, ButtonStatement<kRadioButton>);
}

}  // namespace vlt::gui
