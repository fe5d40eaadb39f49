// MENU_BAR. Each text window has a set of menus of its own; the bar shows that of the current one, or
// of the nearest window below that has one.
#include "host/dialogs/menu_set.h"
#include "host/terminal/dialogs.h"
#include "host/terminal/screen.h"
#include "host/terminal/terminal.h"
#include "host/terminal_channel.h"
#include "host/terminal_functions.h"

namespace vlt {
namespace {

constexpr int kHighestCode = 32000;

// Hangs on the text window that it belongs to.
struct WindowMenus : WindowAddition {
  MenuSet menus;
  std::string chosen;  // the path of the last choice, until a program has read it
};

WindowMenus& MenusOf(TextWindow& window) {
  return window.Addition<WindowMenus>();
}

TextWindow* WindowWithMenu(Screen& screen) {
  const auto& windows = screen.windows();
  for (auto at = windows.rbegin(); at != windows.rend(); ++at)
    if (!MenusOf(**at).menus.IsEmpty()) return at->get();
  return nullptr;
}

void ShowBar(Terminal& terminal) {
  TextWindow* window = WindowWithMenu(terminal.screen());
  terminal.dialogs().onChosen = [&terminal](int place) {
    TextWindow* owner = WindowWithMenu(terminal.screen());
    if (!owner) return;
    WindowMenus& menus = MenusOf(*owner);
    menus.chosen = menus.menus.PathOf(place);
    terminal.PutEvent(menus.menus.At(place).code);
  };
  terminal.screen().onOtherWindow = [&terminal] { ShowBar(terminal); };
  terminal.dialogs().SetMenuBar(window ? MenusOf(*window).menus.Shown() : ui::Menu());
}

void Replace(Terminal& terminal, MenuSet menus) {
  WindowMenus& own = MenusOf(terminal.screen().window());
  own.menus = std::move(menus);
  own.chosen.clear();
  ShowBar(terminal);
}

// One entry of the list behind ON, OFF, ENABLE and DISABLE: "#99" is an item's code, "FO" its path.
// Gives how many items have changed.
int ChangeItems(MenuSet& menus, std::string_view entry, void (*change)(MenuSet::Item&)) {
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
      number = std::min(number * 10 + (c - '0'), kHighestCode + 1);
    } else {
      Fail(Error::Range);
    }
  }
  if (number < 1 || number > kHighestCode) Fail(Error::Range);
  return menus.Change(sign * number, change);
}

void ChangeList(Terminal& terminal, std::string_view list, void (*change)(MenuSet::Item&)) {
  if (list.empty()) Fail(Error::Length);
  int changed = 0;
  MenuSet& menus = MenusOf(terminal.screen().window()).menus;
  while (!list.empty()) {
    const size_t end = std::min(list.find(','), list.size());
    if (end > 0) changed += ChangeItems(menus, list.substr(0, end), change);
    list.remove_prefix(std::min(end + 1, list.size()));
  }
  if (changed == 0) Fail(Error::NoRecord);
  ShowBar(terminal);
}

void MenuBarStatement(Interpreter& in, Cursor& c) {
  struct Verb {
    Token token;
    void (*change)(MenuSet::Item&);
  };
  static constexpr Verb kChanges[] = {
      {Token::On, [](MenuSet::Item& i) { i.checked = true; }},
      {Token::Off, [](MenuSet::Item& i) { i.checked = false; }},
      {Token::Enable, [](MenuSet::Item& i) { i.disabled = false; }},
      {Token::Disable, [](MenuSet::Item& i) { i.disabled = true; }}};
  Terminal& terminal = TerminalOf(in);
  for (const Verb& verb : kChanges) {
    if (!c.Accept(verb.token)) continue;
    const Value given = c.Any();
    const std::string list =
        given.IsText() ? std::string(given.text) : "#" + std::to_string(ToInt32(given.number));
    c.ErrClause();
    return ChangeList(terminal, list, verb.change);
  }
  if (c.Accept(Token::Read)) {
    const std::string path = std::exchange(MenusOf(terminal.screen().window()).chosen, {});
    Store(in, c.Target(), std::string_view(path));
    c.ErrClause();
    return;
  }
  if (c.Accept(Token::Goto)) {
    c.ErrClause();
    if (!WindowWithMenu(terminal.screen())) RaiseError(in, Error::NoObject);
    terminal.Flush();
    return terminal.dialogs().OpenMenuBar();
  }
  const bool clears = c.Accept(Token::Clear) || c.Accept(Token::Remove);
  if (clears || c.Accept(Token::Reset)) {
    c.ErrClause();
    return Replace(terminal, clears ? MenuSet() : MenuSet::Standard());
  }
  const int code = c.Integer(-kHighestCode, kHighestCode);
  if (code == 0) RaiseError(in, Error::Range);
  c.Expect(Token::Comma);
  const std::string definition(c.Text());
  c.ErrClause();
  if (definition.empty() || definition == "-") {
    return Replace(terminal, definition.empty() ? MenuSet::Standard() : MenuSet());
  }
  MenuSet menus;
  try {
    menus = MenuSet(definition, MenuDialect::kBar, code);
  } catch (const ValueError&) {
    Replace(terminal, MenuSet::Standard());
    throw;
  }
  Replace(terminal, std::move(menus));
}

}  // namespace

void RegisterMenuBar(HandlerTables& t) {
  t.Set(Token::MenuBar, MenuBarStatement);
}

}  // namespace vlt
