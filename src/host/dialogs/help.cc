// SYS_HELP: opens a help document with the desktop's program for it, or shows a short text beside a
// control.
#include "base/text.h"
#include "builtins/program/program_files.h"
#include "controls/controls.h"
#include "host/dialogs/errands.h"
#include "host/remote/client_request.h"
#include "host/terminal_functions.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/process.h"
#include "terminal/dialogs.h"
#include "terminal/screen.h"

namespace vlt {
namespace {

constexpr int kMostId = 32000;

// Returns the cell below the control, or at the bottom of the current window.
Point PlaceBelow(Terminal& terminal, int id) {
  const TextWindow& window = terminal.screen().window();
  const gui::Control* control = gui::Controls::Of(terminal).Find(id);
  return control ? control->CellBelow() : Point{window.place.width / 2, window.place.height - 1};
}

// Any click or key closes the text.
void ShowShortText(Terminal& terminal, std::string_view text, int id) {
  constexpr size_t kWidth = 60;
  ui::Menu lines;
  while (!text.empty()) {
    size_t end = std::min(text.find('\n'), text.size());
    if (end > kWidth) {
      const size_t blank = text.substr(0, kWidth + 1).rfind(' ');
      end = blank == text.npos || blank == 0 ? kWidth : blank;
    }
    std::string line;
    for (char c : text.substr(0, end)) line += c == '&' ? "&&" : std::string(1, c);
    lines.push_back({.code = 1, .text = line.empty() ? " " : line, .isNote = true});
    text.remove_prefix(std::min(
        end + (end < text.size() && (text[end] == ' ' || text[end] == '\n')), text.size()));
  }
  const Point place = PlaceBelow(terminal, id);
  terminal.dialogs().Choose(lines, &place);
}

void SysHelpStatement(Interpreter& in, Cursor& c) {
  if (CallOwnProgram(in, c, "*ext/sys_help")) return;
  constexpr size_t kLongest = 8192;
  HelpRequest help{.file = std::string(c.Text())};
  if (help.file.empty() || help.file.size() > kLongest) RaiseError(in, Error::Length);
  if (c.Accept(Token::Comma)) help.topic = c.Text();
  if (c.Accept(Token::Comma)) help.control = c.Integer(-kMostId, kMostId);
  c.ErrClause();
  RunAtUserTerminal(in, help);
}

}  // namespace

void HelpRequest::DoFor(RemoteCall& call) {
  if (!TrimLeft(file).starts_with('\'')) call.permissions.OpenDocument(file);
  Do(call.in);
}

void HelpRequest::Do(Interpreter& in) {
  const std::string_view named = TrimLeft(file);
  if (named.starts_with('\'')) return ShowShortText(TerminalOf(in), named.substr(1), control);

  std::string target = FindOnSearchPath(in, named);
  target = target.empty() ? std::string(named) : RealPath(target);
  const bool isAddress = target.find("://") != target.npos;
  // Only a URL can refer to a place within a page.
  if (!topic.empty()) target = (isAddress ? "" : "file://") + target + "#" + topic;
  try {
    OpenByDesktop(target);
  } catch (const OsError&) {
    RaiseError(in, Error::SystemCall, "Opening documents needs a desktop");
  }
}

void RegisterHelp(HandlerTables& t) {
  t.Set(Token::SysHelp, SysHelpStatement);
}

}  // namespace vlt
