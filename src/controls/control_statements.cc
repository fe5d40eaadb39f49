// SHOW CONTROL, HIDE CONTROL, ENABLE CONTROL, DISABLE CONTROL, RENAME CONTROL and SET_FOCUS; and operands
// common to all statements for controls.
#include "builtins/program/programs.h"
#include "channels/channels.h"
#include "controls/kinds/component.h"
#include "controls/properties.h"
#include "controls/register.h"
#include "controls/remote_controls.h"
#include "controls/statements.h"
#include "core/parameter_names.h"
#include "terminal/screen.h"

namespace vlt::gui {

// Finds the controls of the terminal on channel 0 and fails if that channel has none. It also
// connects them to the calling interpreter, so statements should get them here rather than keep a
// reference from an earlier one.
Controls& ControlsOf(Interpreter& in) {
  auto* holder = dynamic_cast<TerminalHolder*>(FindChannel(in, 0));
  if (!holder) Fail(Error::NotAvailable);
  Controls& controls = Controls::Of(holder->terminal());
  // These are copied at each call, so a parameter that the program has changed takes effect with
  // its next statement for controls.
  controls.separator = static_cast<char>(in.parameters[param::kFieldSeparator]);
  controls.wheel = in.parameters[param::kWheel];
  controls.arithmetic = &in.arithmetic;
  controls.interpreter = &in;
  const std::shared_ptr<RemoteLink>& link = RemoteStateOf(in).client;
  // The remote side is created once, when a link first exists, and then kept.
  if (link && !controls.client) controls.client = std::make_unique<RemoteControls>(controls, link);
  return controls;
}

Controls& ControlsInWindow(Interpreter& in, std::string_view needed) {
  Controls& controls = ControlsOf(in);
  // With a client the local terminal doesn't matter, because the controls appear on the other
  // machine, which makes its own check for grids and charts.
  if (!controls.client && controls.terminal().kind() != Terminal::Kind::kWindow)
    RaiseErrorSaying(in, Error::NotAvailable,
                     std::string(needed) + " needs a desktop window (VLTTERM=window)");
  return controls;
}

// Accepts 0, which ReadNewNumber refuses for a control that is about to be created.
int ReadNumber(Cursor& c) {
  return c.Integer(-kHighestNumber, kHighestNumber);
}

int ReadNewNumber(int number) {
  if (number == 0) Fail(Error::Range);
  return number;
}

char ReadKey(Cursor& c) {
  const std::string_view text = c.Text();
  if (text.size() > 1) Fail(Error::Length);
  // Empty text means no access key. Letters are stored in upper case.
  return text.empty() ? '\0' : MapByte(text[0], kUpperCase);
}

Area ReadArea(Cursor& c) {
  Area area;
  c.Take();  // @(
  // The pointers are in the order of the operands. The Take in the loop removes the comma after
  // each of the first three values and the closing parenthesis after the last.
  for (int* part : {&area.column, &area.line, &area.width, &area.height}) {
    *part = c.Hundredths();
    c.Take();
  }
  return area;
}

void CheckInside(Controls& controls, const Area& area, bool drops) {
  if (area.column < 0 || area.line < 0) Fail(Error::Position);
  if (area.width < 0 || area.height < 0) Fail(Error::Range);
  const Rectangle& window = controls.terminal().screen().window().area();
  // Allows one cell beyond the right and lower edges: with 80 columns, column 7000 and width 1100
  // give 8100 - 100 = 8000 and pass. If `drops` is set, the lower edge isn't checked, as a list
  // may open past it. The error needs controls.interpreter, which ControlsOf has set.
  if (area.column + area.width - 100 > window.width * 100 ||
      (!drops && area.line + area.height - 100 > window.height * 100))
    RaiseErrorWithHint(*controls.interpreter, Error::Position,
                       "The window has " + std::to_string(window.width) + " columns and " +
                           std::to_string(window.height) + " lines");
}

// Uses the eighty columns of a bar, not the width of the window, and refuses windows that stand
// alone. The line is left to the caller.
bool FitsOnBar(Controls& controls, const Area& area) {
  constexpr int kColumns = 80 * 100;
  return area.column >= 0 && area.width >= 0 && area.column + area.width <= kColumns &&
         !controls.terminal().screen().window().standsAlone;
}

bool HasOption(const ControlRequest& request, char letter) {
  return request.options.find(letter) != std::string::npos;
}

// Reads one option if there is one. False means that nothing was consumed, so a caller can test
// for options of its own or end its loop.
bool ReadOption(Cursor& c, ControlRequest& request) {
  struct Option {
    Token token;
    std::string ControlRequest::*text;
    size_t longest;
  };
  static constexpr Option kOptions[] = {{Token::OptOpt, &ControlRequest::options, 255},
                                        {Token::OptFont, &ControlRequest::font, 255},
                                        {Token::OptMsg, &ControlRequest::message, 8192},
                                        {Token::OptTip, &ControlRequest::tip, 511},
                                        {Token::OptName, &ControlRequest::spokenName, 8192}};
  for (const Option& option : kOptions) {
    if (!c.Accept(option.token)) continue;
    const std::string_view text = c.Text();
    if (text.size() > option.longest) Fail(Error::Length);
    // The table holds pointers to members, so a new text option needs just another row with its
    // token, field and greatest length.
    request.*option.text = text;
    return true;
  }
  // This option takes a number and therefore can't be in the table of texts.
  if (!c.Accept(Token::OptMenu)) return false;
  request.menuValue = ReadNumber(c);
  return true;
}

namespace {

// Reads two bytes, the high one first, as a signed number: 0 and 30 give 30, 255 and 246 give -10.
// The casts to uint8_t keep bytes above 127 from being extended with their sign. The caller must
// make sure that both bytes exist.
int ReadShort(std::string_view bytes, size_t at) {
  return static_cast<int16_t>(static_cast<uint8_t>(bytes[at]) << 8 |
                              static_cast<uint8_t>(bytes[at + 1]));
}

// Reads 10,20:2, or a string with three bytes for each control: its number and its member.
std::vector<ListedControl> ReadList(Cursor& c) {
  std::vector<ListedControl> list;
  const Value first = c.Any();
  if (first.IsText()) {
    // Empty text passes and gives an empty list.
    if (first.text.size() % 3) Fail(Error::Length);
    for (size_t i = 0; i < first.text.size(); i += 3)
      list.push_back({ReadShort(first.text, i), static_cast<uint8_t>(first.text[i + 2])});
    return list;
  }
  int number = ToInt32(first.number);
  for (;;) {
    // The test is inside the loop because the first number came from Any, which has no limits. For
    // 10,20:2 the first round adds 10 with member 0, meaning that none was given, and the second
    // adds 20 with member 2.
    if (number < -kHighestNumber || number > kHighestWidget) Fail(Error::Range);
    list.push_back({number, c.Accept(Token::Colon) ? c.Integer(1, 255) : 0});
    if (!c.Accept(Token::Comma)) return list;
    number = c.Integer();
  }
}

template <Token kVerb>
void SwitchControls(Interpreter& in, Cursor& c) {
  c.Expect(Token::WordControl);
  const std::vector<ListedControl> list = ReadList(c);
  c.ErrClause();
  // The list is complete before the controls are looked up, so a mistake in its last entry changes
  // nothing.
  ControlsOf(in).Do(kVerb, list);
}

void RenameControl(Interpreter& in, Cursor& c) {
  c.Expect(Token::WordControl);
  std::vector<std::pair<int, int>> pairs;
  const Value first = c.Any();
  if (first.IsText()) {
    // Each pair takes four bytes, the old number and then the new one.
    if (first.text.size() % 4) Fail(Error::Length);
    for (size_t i = 0; i < first.text.size(); i += 4)
      pairs.push_back({ReadShort(first.text, i), ReadShort(first.text, i + 2)});
  } else {
    const int from = ToInt32(first.number);
    c.Expect(Token::Comma);
    const int to = c.Integer(-kHighestNumber, kHighestWidget);
    // The old number was read without limits to find out its type, so its range is tested here;
    // Integer has already limited the new one.
    if (from < -kHighestNumber || from > kHighestWidget) Fail(Error::Range);
    pairs.push_back({from, to});
  }
  // At only looks at the token, so anything other than SHOW or HIDE stays for the lines below.
  const Token then = c.At(Token::Show) || c.At(Token::Hide) ? c.Take() : Token::None;
  c.Accept(Token::Restore);
  c.ErrClause();
  Controls& controls = ControlsOf(in);
  for (const auto& [from, to] : pairs) {
    // The pairs are executed in order, so a later pair refers to the numbers as the earlier ones
    // left them. SHOW or HIDE must use the new number, since the control has already been renamed.
    controls.Renumber(from, to);
    if (then != Token::None) controls.Do(then, {{to}});
  }
}

void SetFocusStatement(Interpreter& in, Cursor& c) {
  Controls& controls = ControlsOf(in);
  if (c.Accept(Token::Read)) {
    const Place place = c.Target();
    c.ErrClause();
    // Reading the focus ends the statement here; RETRY and a number belong only to the form that
    // moves it.
    return AssignNumber(in, place, controls.FocusedNumber());
  }
  const bool again = c.Accept(Token::Retry);
  const int number = c.Integer(-kHighestWidget, kHighestWidget);
  c.ErrClause();
  controls.FocusOn(number, again);
}

// DROP 30 TO 31 RETURN 500: allows dragging items from one control to the other.
void LinkControls(Interpreter& in, Cursor& c, int32_t from) {
  // The number was read by the caller, so its range must be tested here.
  if (from < -kHighestNumber || from > kHighestNumber) Fail(Error::Range);
  LinkRequest request{.from = from};
  c.Expect(Token::To);
  request.to = ReadNumber(c);
  // The token after the second number is itself the verb of the request, and only RETURN is
  // followed by a value.
  request.verb = c.Take();
  if (request.verb == Token::Return) request.value = ReadNumber(c);
  c.ErrClause();
  ControlsOf(in).Do(request);
}

}  // namespace

void RegisterControlStatements(HandlerTables& t) {
  // SHOW and HIDE are registered by their first word alone, the next three with CONTROL as the
  // second. The handlers expect that word themselves in both cases, so the dispatch must leave it
  // unread.
  t.Set(Token::Show, SwitchControls<Token::Show>);
  t.Set(Token::Hide, SwitchControls<Token::Hide>);
  t.Set(Token::Enable, Token::WordControl, SwitchControls<Token::Enable>);
  t.Set(Token::Disable, Token::WordControl, SwitchControls<Token::Disable>);
  t.Set(Token::Rename, Token::WordControl, RenameControl);
  t.Set(Token::SetFocus, SetFocusStatement);
}

}  // namespace vlt::gui

namespace vlt {

void TakeOverControls(Interpreter& in) {
  auto* holder = dynamic_cast<TerminalHolder*>(FindChannel(in, 0));
  // Called for its side effects: ControlsOf points existing controls to this interpreter and its
  // parameters. The holder is tested first because ControlsOf would fail without a terminal.
  if (holder && holder->terminal().addition()) gui::ControlsOf(in);
}

void RegisterControls(Interpreter& in) {
  gui::RegisterButtonStatements(in.handlers);
  gui::RegisterListStatements(in.handlers);
  gui::RegisterGridStatement(in.handlers);
  gui::RegisterControlStatements(in.handlers);
  gui::RegisterChartStatement(in.handlers);
  gui::RegisterScrollBarStatements(in.handlers);
  gui::RegisterClientControlStatement(in.handlers);
  gui::RegisterProperties(in);
  // Hands the function over as a pointer, so that the code for programs can execute DROP without
  // depending on the controls.
  ProgramsOf(in).linkControls = gui::LinkControls;
  // Must be the last owner.
  ProgramsOf(in).memberOwners.push_back(std::make_unique<gui::Components>(in));
}

}  // namespace vlt
