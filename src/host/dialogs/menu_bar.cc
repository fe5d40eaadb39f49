// MENU_BAR: each text window can have a set of menus of its own, which may be empty. Otherwise it
// uses that of the window below it.
#include "devices/remote/answers.h"
#include "host/dialogs/errands.h"
#include "host/dialogs/menu_set.h"
#include "host/remote/remote_terminal.h"
#include "host/terminal_channel.h"
#include "host/terminal_functions.h"
#include "terminal/dialogs.h"
#include "terminal/screen.h"
#include "terminal/terminal.h"

namespace vlt {
namespace {

// Codes may also be negative, down to -32000. One more than this value marks a number that is too
// large.
constexpr int kHighestCode = 32000;

// The menus of a text window, stored with that window.
struct WindowMenus : WindowAddition {
  // Also true for an empty set that a program asked for. This is what distinguishes a window
  // without menus from one that uses the menus below it.
  bool isOwn = false;
  MenuSet menus;
  std::string chosen;  // path of the last choice, until a program has read it
};

WindowMenus& MenusOf(TextWindow& window) {
  return window.Addition<WindowMenus>();
}

// Searches from the last window to the first. If none has menus of its own, the current window is
// returned, whose set is then empty.
TextWindow& WindowWithMenus(Screen& screen) {
  const auto& windows = screen.windows();
  for (auto at = windows.rbegin(); at != windows.rend(); ++at)
    if (MenusOf(**at).isOwn) return **at;
  return screen.window();
}
WindowMenus& CurrentMenus(Terminal& terminal) {
  return MenusOf(WindowWithMenus(terminal.screen()));
}

// The dialogs get a menu built from the set and not the set itself, so this must run after every
// change of items or menus.
void ShowBar(Terminal& terminal) {
  terminal.dialogs().onChosen = [&terminal](int place) {
    // The menus are looked up when the user chooses, not when the bar is built. `place` is the
    // running number that Shown gave the item, not the program's code.
    WindowMenus& menus = CurrentMenus(terminal);
    if (!menus.menus.Has(place)) return;
    // The program learns of a choice in two ways: the code arrives as an event, and the path waits
    // here for READ.
    menus.chosen = menus.menus.PathOf(place);
    if (terminal.addition()) terminal.addition()->FinishEntry();
    terminal.PutEvent(menus.menus.At(place).code);
  };
  terminal.screen().onOtherWindow = [&terminal] { ShowBar(terminal); };
  TextWindow& current = terminal.screen().window();
  // The items come from the nearest window with menus in either case. The letter 'M' only decides
  // which window is passed along with them.
  terminal.dialogs().SetMenuBar(
      CurrentMenus(terminal).menus.Shown(terminal.screen().palette),
      current.HasLetter('M') ? &current : &WindowWithMenus(terminal.screen()));
}

// Gives the current window a set of its own, even if it has used that of a lower window so far.
// The last choice is forgotten because its path belongs to the old menus.
void Replace(Terminal& terminal, MenuSet menus) {
  WindowMenus& own = MenusOf(terminal.screen().window());
  own.isOwn = true;
  own.menus = std::move(menus);
  own.chosen.clear();
  ShowBar(terminal);
}

// Changes the items of one entry in the list of ON, OFF, ENABLE or DISABLE: "#99" is an item's
// code, "FO" its path. Returns the number of changed items.
int ChangeItems(MenuSet& menus, std::string_view entry, void (*change)(MenuSet::Item&)) {
  // The entry must not be empty; ChangeList skips empty ones. For a path, -1 means that there is
  // no such list, and 0 that the list has no item with that letter.
  if (entry.front() != '#') {
    const int count = menus.Change(entry, change);
    if (count < 0) Fail(Error::NoObject);
    if (count == 0) Fail(Error::NoRecord);
    return count;
  }
  int number = 0, sign = 1;
  for (char c : entry.substr(1)) {
    if (c == '-') {
      sign = -1;
    } else if (c >= '0' && c <= '9') {
      // "#-12" gives 12 and the sign -1. Long numbers stop at 32001, so they can't overflow and
      // still fail the range check below.
      number = std::min(number * 10 + (c - '0'), kHighestCode + 1);
    } else {
      Fail(Error::Range);
    }
  }
  if (number < 1 || number > kHighestCode) Fail(Error::Range);
  // A code that no item has is no error by itself. The caller complains only if the whole list
  // changed nothing.
  return menus.Change(sign * number, change);
}

void ChangeList(Terminal& terminal, std::string_view list, void (*change)(MenuSet::Item&)) {
  if (list.empty()) Fail(Error::Length);
  int changed = 0;
  // This may be the set of a lower window, which is then changed for all windows that use it.
  MenuSet& menus = CurrentMenus(terminal).menus;
  try {
    while (!list.empty()) {
      const size_t end = std::min(list.find(','), list.size());
      if (end > 0) changed += ChangeItems(menus, list.substr(0, end), change);
      list.remove_prefix(std::min(end + 1, list.size()));
    }
  } catch (...) {
    ShowBar(terminal);  // shows the items that were changed before the error
    throw;
  }
  // Only codes can lead here, since a path without an item has already failed.
  if (changed == 0) Fail(Error::NoRecord);
  ShowBar(terminal);
}

// A request of MENU_BAR. `verb` is also its letter in the protocol with clients.
struct MenuRequest {
  char verb = '$';  // a new bar
  int code = 0;
  // The definition of a new bar, or the list of items to change. The other verbs leave it empty.
  std::string text;
};

// Verbs without `change` take no argument and are handled one by one in Do.
struct Verb {
  Token token;
  char letter;
  void (*change)(MenuSet::Item&);
};
constexpr Verb kVerbs[] = {{Token::On, 'Y', [](MenuSet::Item& i) { i.checked = true; }},
                           {Token::Off, 'N', [](MenuSet::Item& i) { i.checked = false; }},
                           {Token::Enable, 'E', [](MenuSet::Item& i) { i.disabled = false; }},
                           {Token::Disable, 'D', [](MenuSet::Item& i) { i.disabled = true; }},
                           {Token::Read, 'R', nullptr},
                           {Token::Goto, 'G', nullptr},
                           {Token::Clear, 'c', nullptr},
                           {Token::Remove, '-', nullptr},
                           {Token::Reset, 'r', nullptr}};

void Define(Interpreter& in, const MenuRequest& request) {
  Terminal& terminal = TerminalOf(in);
  // An empty definition brings back the standard menus, while "-" stands for a bar without any.
  if (request.text.empty() || request.text == "-")
    return Replace(terminal, request.text.empty() ? MenuSet::Standard() : MenuSet());
  MenuSet menus;
  // A faulty definition replaces the old menus, too: the window gets the standard ones before the
  // error goes on to the program.
  try {
    menus = MenuSet(request.text, MenuDialect::kBar, request.code);
    LoadMenuPictures(in, menus);
  } catch (...) {
    Replace(terminal, MenuSet::Standard());
    throw;
  }
  Replace(terminal, std::move(menus));
}

// Returns the result of READ.
std::string Do(Interpreter& in, const MenuRequest& request) {
  Terminal& terminal = TerminalOf(in);
  // Handles the verbs that change items; the rest fall through to the switch.
  for (const Verb& verb : kVerbs) {
    if (verb.letter != request.verb || !verb.change) continue;
    ChangeList(terminal, request.text, verb.change);
    return {};
  }
  switch (request.verb) {
    case 'R':
      // The path is cleared as it is read, so each choice is reported once.
      return std::exchange(CurrentMenus(terminal).chosen, {});
    case 'G':
      if (CurrentMenus(terminal).menus.IsEmpty()) Fail(Error::NoObject);
      terminal.Flush();
      terminal.dialogs().OpenMenuBar();
      return {};
    case 'c':
    case '-':
      Replace(terminal, MenuSet());
      return {};
    case 'r':
      Replace(terminal, MenuSet::Standard());
      return {};
    // '$' arrives here, as it isn't in the table of verbs.
    default:
      Define(in, request);
      return {};
  }
}

// Serves both directions: the sender writes the fields with it and the client reads them. The verb
// must be set beforehand because the code is present only for '$'.
template <class Fields>
void Describe(Fields& f, MenuRequest& request) {
  if (request.verb == '$') f.Short(request.code);
  f.Text(request.text);
}

std::string DoHereOrThere(Interpreter& in, MenuRequest& request) {
  ClientLink* client = ClientOf(in);
  if (!client) return Do(in, request);
  FieldsWithPictures fields(in, *client);
  Describe(fields, request);
  // Only READ has a result to wait for. The other verbs are sent without asking for an answer.
  if (request.verb == 'R') return client->Ask('N', request.verb, fields);
  client->Tell(in, 'N', request.verb, fields);
  return {};
}

void MenuBarStatement(Interpreter& in, Cursor& c) {
  if (CallOwnProgram(in, c, "*ext/menu_bar")) return;
  MenuRequest request;
  // If no keyword follows, the verb stays '$' and the statement defines a new bar.
  for (const Verb& verb : kVerbs) {
    if (!c.Accept(verb.token)) continue;
    request.verb = verb.letter;
    if (!verb.change) break;
    const Value given = c.Any();
    // A number is turned into the form it has within a list: 99 becomes "#99" and -5 becomes
    // "#-5". ChangeItems then needs to know only one form.
    request.text =
        given.IsText() ? std::string(given.text) : "#" + std::to_string(ToInt32(given.number));
    break;
  }
  if (request.verb == 'R') {
    const std::string path = DoHereOrThere(in, request);
    Store(in, c.Target(), std::string_view(path));
    c.ErrClause();
    return;
  }
  if (request.verb == '$') {
    request.code = c.Integer(-kHighestCode, kHighestCode);
    // The range includes 0, which has to be refused separately.
    if (request.code == 0) RaiseError(in, Error::Range);
    c.Expect(Token::Comma);
    request.text = c.Text();
  }
  c.ErrClause();
  DoHereOrThere(in, request);
}

}  // namespace

// For a client that shows programs of another machine.
void RegisterMenuAnswers(Interpreter& in) {
  const auto answer = [](RemoteCall& call) {
    MenuRequest request;
    // Set before Describe, which decides by the verb which fields to read.
    request.verb = call.code;
    Describe(call.fields, request);
    call.answer = Do(call.in, request);
  };
  // The verb for a new bar is missing from the table and needs its own entry.
  SetAnswer(in, 'N', '$', answer);
  for (const Verb& verb : kVerbs) SetAnswer(in, 'N', verb.letter, answer);
}

// The current window gets these menus as its own, so it no longer uses those of a lower window.
void ShowStandardMenuBar(Terminal& terminal) {
  Replace(terminal, MenuSet::Standard());
}

void RegisterMenuBar(HandlerTables& t) {
  t.Set(Token::MenuBar, MenuBarStatement);
}

}  // namespace vlt
