// CLIENT_CONTROL.
#include "base/number_text.h"
#include "controls/remote_controls.h"
#include "controls/statements.h"

namespace vlt::gui {
namespace {

constexpr Token kVerbs[] = {Token::Defctl, Token::Load,   Token::Read, Token::Write,
                            Token::Goto,   Token::Show,   Token::Hide, Token::Remove,
                            Token::Enable, Token::Disable};
constexpr int kHighestPart = 32000;

// The options may come in any order, and a repeated one replaces the earlier value. The first
// token that isn't an option ends the loop and is left for the caller.
void ReadNewControl(Cursor& c, Controls& controls, ClientControlRequest& request) {
  request.area = ReadArea(c);
  CheckInside(controls, request.area);
  request.type = c.Text();
  c.Expect(Token::Comma);
  request.content = c.Text();
  for (;;) {
    if (c.Accept(Token::OptKey)) {
      request.key = ReadKey(c);
    } else if (c.Accept(Token::OptOpt)) {
      request.options = c.Text();
    } else if (c.Accept(Token::OptTbl)) {
      request.table = c.Text();
    } else if (c.Accept(Token::OptMsg)) {
      request.message = c.Text();
    } else if (c.Accept(Token::OptName)) {
      request.setting = c.Integer();
    } else {
      return;
    }
  }
}

// Reads an item number or name.
void ReadItem(Cursor& c, ClientControlRequest& request) {
  // An item given as text is marked by kByName in the number field, so whoever evaluates the
  // request must look at that before using the number.
  const Value item = c.Any();
  request.item = item.IsText() ? ClientControlRequest::kByName : ToInt32(item.number);
  if (item.IsText()) request.itemName = item.text;
}

// Without a comma the part keeps the default of the request.
void ReadPart(Cursor& c, ClientControlRequest& request) {
  if (c.Accept(Token::Comma)) request.part = c.Integer(-1, kHighestPart);
}

// Numbers are converted to text, because the request carries values of both types in one text
// field.
std::string ReadValue(Cursor& c) {
  const Value value = c.Any();
  return value.IsText() ? std::string(value.text) : NumberToText({}, {}, value.number);
}

// Reads the operands of DEFCTL: `*,variable` reads a value, a number and a value change one.
std::optional<Place> ReadDefinition(Cursor& c, ClientControlRequest& request) {
  if (c.Accept(Token::Star)) {
    request.item = ClientControlRequest::kWhole;
    c.Expect(Token::Comma);
    return c.Target();
  }
  request.item = ReadNumber(c);
  c.Expect(Token::Comma);
  request.text = ReadValue(c);
  // An empty value is refused here, whereas WRITE accepts one.
  if (request.text->empty()) Fail(Error::Length);
  // No place is returned, which tells the caller that there is no answer to store.
  return {};
}

// Reads the variable for the result, after an optional item.
Place ReadWanted(Cursor& c, ClientControlRequest& request) {
  if (c.Accept(Token::Star)) {
    request.item = ClientControlRequest::kWhole;
    c.Expect(Token::Comma);
  } else {
    // Whether an item is present shows only after the first expression: if a comma follows, it was
    // an item, otherwise it is the variable itself. The cursor therefore skips it, looks, and
    // moves back to read it properly. As a result, a part can follow the variable only if an item
    // or a star came first.
    const uint8_t* first = c.Code();
    c.Skip();
    const bool hasItem = c.At(Token::Comma);
    c.Move(first);
    if (hasItem) {
      ReadItem(c, request);
      c.Expect(Token::Comma);
    }
  }
  const Place place = c.Target();
  ReadPart(c, request);
  return place;
}

// The answer arrives as text. A numeric variable gets it only if it can be parsed; otherwise the
// statement fails before the variable is changed.
void StoreAnswer(Interpreter& in, const Place& place, std::string_view answer) {
  if (place.IsText()) return Store(in, place, answer);
  Number number;
  if (!ParseNumber({}, answer, number)) Fail(Error::ValueKind);
  Store(in, place, number);
}

void ClientControlStatement(Interpreter& in, Cursor& c) {
  Controls& controls = ControlsOf(in);
  ClientControlRequest request;
  // At most one verb is consumed; without one the statement creates a control.
  for (Token verb : kVerbs)
    if (request.verb == Token::None && c.Accept(verb)) request.verb = verb;
  request.number = ReadNumber(c);
  std::optional<Place> target;
  if (request.verb == Token::None) {
    ReadNewControl(c, controls, request);
  } else if (request.verb == Token::Defctl) {
    c.Expect(Token::Comma);
    target = ReadDefinition(c, request);
  } else if (request.verb == Token::Load) {
    c.Expect(Token::Comma);
    request.item = c.Integer();
    c.Expect(Token::Comma);
    // A star leaves the text unset, which the request can distinguish from an empty string.
    if (!c.Accept(Token::Star)) request.text = c.Text();
  } else if (request.verb == Token::Read) {
    c.Expect(Token::Comma);
    target = ReadWanted(c, request);
  } else if (request.verb == Token::Write) {
    c.Expect(Token::Comma);
    ReadItem(c, request);
    c.Expect(Token::Comma);
    request.text = ReadValue(c);
    ReadPart(c, request);
  }
  c.ErrClause();
  // This is tested after the operands have been read, so errors in them are reported first, even
  // without a client. ControlsOf sets the client if the interpreter has a remote link.
  if (!controls.client) Fail(Error::NotAvailable);
  controls.client->Do(request);
  // Only READ and the star form of DEFCTL have set a target.
  if (target) StoreAnswer(in, *target, request.answer);
}

}  // namespace

void RegisterClientControlStatement(HandlerTables& t) {
  t.Set(Token::ClientControl, ClientControlStatement);
}

}  // namespace vlt::gui
