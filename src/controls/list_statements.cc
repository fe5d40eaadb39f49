// LIST_BOX, DROP_BOX, MULTI_LINE and similar statements.
#include "base/text.h"
#include "controls/kinds/kinds.h"
#include "controls/statements.h"
#include "core/code.h"
#include "core/expression_nodes.h"

namespace vlt::gui {
namespace {

// A statement takes at most one of these. Without any, it creates a new list.
constexpr Token kVerbs[] = {Token::Auto,   Token::Lock,     Token::Unlock, Token::Goto,
                            Token::Remove, Token::Disable,  Token::Enable, Token::Show,
                            Token::Hide,   Token::SetFocus, Token::Find,   Token::Load,
                            Token::Read,   Token::Write};

// Lists can also be placed on the bar above the window, but not on those below.
void CheckArea(Controls& controls, const ListRequest& request) {
  const Area& area = request.area;
  constexpr int kToolBar = -100;
  const bool isDrawn = request.kind == kGrid || request.kind == kChart;
  // Grids and charts are refused this early exit, so even on the tool bar line they must pass
  // CheckInside.
  if (area.line == kToolBar && !isDrawn && FitsOnBar(controls, area)) return;
  CheckInside(controls, area, request.kind == kDropBox || request.kind == kVardropBox);
}

char ReadCharacter(Cursor& c) {
  const std::string_view text = c.Text();
  if (text.size() != 1) Fail(Error::Length);
  return text[0];
}

std::string ReadText(Cursor& c, size_t longest) {
  const std::string_view text = c.Text();
  if (text.size() > longest) Fail(Error::Length);
  return std::string(text);
}

}  // namespace

// Only the member matching the value's type is set; the other keeps what it had.
void ReadWritten(Cursor& c, ListRequest& request) {
  c.Expect(Token::Comma);
  const Value value = c.Any();
  if (value.IsText())
    request.text = value.text;
  else
    request.value = value.number;
}

// Options may come in any order, and a repeated one replaces the earlier value. The first token
// that is no option ends the loop, and the area is checked only then.
void ReadNewList(Cursor& c, Controls& controls, ListRequest& request) {
  constexpr size_t kLongestTable = 255;
  constexpr int kHighestLimit = 32000;
  ReadNewNumber(request.number);
  request.area = ReadArea(c);
  for (;;) {
    if (c.Accept(Token::OptKey)) {
      request.key = ReadKey(c);
    } else if (c.Accept(Token::OptTbl)) {
      request.table = ReadText(c, kLongestTable);
    } else if (c.Accept(Token::OptEmpty)) {
      request.hint = c.Text();
    } else if (c.Accept(Token::OptFormat)) {
      request.format = c.Text();
    } else if (c.Accept(Token::OptSep)) {
      request.separator = ReadCharacter(c);
    } else if (c.Accept(Token::OptAttr)) {
      if (request.kind != kMultiLine) Fail(Error::Syntax);
      request.attributes = c.Text();
    } else if (c.Accept(Token::Comma)) {
      // Both forms begin with a comma, so the token behind it decides: > introduces the limit,
      // otherwise the font is set.
      if (c.Accept(Token::Greater)) {
        request.limit = c.Integer(0, kHighestLimit);
      } else {
        c.Take();  // *
        request.font = "*";
      }
    } else if (!ReadOption(c, request)) {
      break;
    }
  }
  CheckArea(controls, request);
}

namespace {

// Reads all elements up to the last one that is set. Unset ones in between become a space.
std::vector<std::string> ReadArray(Interpreter& in, Cursor& c) {
  // Works on a copy, so the program's array keeps its unset elements. For example, "A", "", "C",
  // "" gives "A", " ", "C", and an array with nothing set gives an empty list.
  const Variable& variable = c.Name();
  if (variable.kind != Kind::Text || !variable.array) Fail(Error::Subscript);
  std::vector<std::string> texts = ArrayOf(in, variable).texts;
  while (!texts.empty() && texts.back().empty()) texts.pop_back();
  for (std::string& text : texts)
    if (text.empty()) text = " ";
  return texts;
}

void ReadLoad(Interpreter& in, Cursor& c, ListRequest& request) {
  // Looks one token ahead without consuming anything, because a name may also begin an ordinary
  // expression that c.Any() must read from its start.
  const uint8_t* behind = SkipToken(c.Code(), c.InLine().End());
  const bool isName = c.At(Token::StringName) || c.At(Token::NumberName);
  // Number names are let in too, so that a whole numeric array fails in ReadArray with
  // Error::Subscript.
  if (isName && *behind == static_cast<uint8_t>(Token::All)) {
    request.texts = ReadArray(in, c);
    return;
  }
  // The type of the first value selects the form. A string is the whole text to load. A number is
  // an item: 3,"X" sets item 3 and text "X", while 3,* sets item 3 and deletes, leaving the text
  // empty.
  const Value value = c.Any();
  if (value.IsText()) {
    request.text = value.text;
    return;
  }
  request.item = ToInt32(value.number);
  c.Expect(Token::Comma);
  request.deletes = c.Accept(Token::Star);
  if (!request.deletes) request.text = c.Text();
}

// The kind is a template argument because the handler table gets one plain function for each
// statement.
template <int kKind>
void ListStatement(Interpreter& in, Cursor& c) {
  Controls& controls = ControlsOf(in);
  ListRequest request;
  request.kind = kKind;
  // Once a verb is found, the first condition stops further tokens from being accepted.
  for (Token verb : kVerbs)
    if (request.verb == Token::None && c.Accept(verb)) request.verb = verb;
  request.number = ReadNumber(c);

  const bool reads = request.verb == Token::Read, finds = request.verb == Token::Find;
  if (request.verb == Token::None) {
    ReadNewList(c, controls, request);
  } else if (request.verb == Token::SetFocus) {
    c.Expect(Token::Comma);
    request.focusValue = ReadNumber(c);
  } else if (request.verb == Token::Load) {
    c.Expect(Token::Comma);
    ReadLoad(in, c, request);
  } else if (request.verb == Token::Write) {
    ReadWritten(c, request);
  }
  // Only Read and Find return something. All other verbs are complete here and need no target
  // variables.
  if (!reads && !finds) {
    c.ErrClause();
    return controls.Do(request);
  }

  c.Expect(Token::Comma);
  if (finds) {
    request.item = c.Integer(1, 0);
    c.Expect(Token::Comma);
  }
  // Both targets are read before Do, so a syntax error in them leaves the control untouched.
  const Place value = c.Target();
  std::optional<Place> code;
  if (c.Accept(Token::Comma)) code = c.Target();
  c.ErrClause();
  // Only Read asks for a number, and only when its target is numeric. Find leaves this false.
  request.wantsNumber = reads && !value.IsText();
  controls.Do(request);
  // The code is stored before the value, so if both targets are the same variable, the value
  // remains.
  if (code) Store(in, *code, std::string_view(&request.code, 1));
  Store(in, value,
        request.foundNumber ? Value(*request.foundNumber) : Value(std::string_view(request.found)));
}

}  // namespace

void RegisterListStatements(HandlerTables& t) {
  t.Set(Token::ListBox, ListStatement<kListBox>);
  t.Set(Token::VarlistBox, ListStatement<kVarlistBox>);
  t.Set(Token::DropBox, ListStatement<kDropBox>);
  t.Set(Token::VardropBox, ListStatement<kVardropBox>);
  t.Set(Token::MultiLine, ListStatement<kMultiLine>);
}

}  // namespace vlt::gui
