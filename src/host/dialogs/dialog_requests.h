// What MSGBOX, GET_FILE, POPUP_MENU and CLIP_BOARD ask of the person at the terminal: here, or at the client that
// shows it. The client answers by the same functions.
#pragma once

#include <string>
#include <string_view>

#include "core/interpreter.h"
#include "ui/system.h"

namespace vlt {

// On a terminal without windows a site may have a program of its own ask people in place of a statement: "*text/msgbox"
// or, with an entry for each form, "*ext/menu_bar;On". It gets the statement's operands. False without such a program.
bool CallOwnProgram(Interpreter& in, Cursor& c, std::string_view program, bool hasForms = true);
bool CallOwnBox(Interpreter& in, Cursor& c);  // for MSGBOX also in a window: "*ext/msgbox.gui"

// The word of the button: "OK", "YES", "TIMEOUT" ...
std::string ShowMessage(Interpreter& in, std::string_view text, std::string_view title,
                        std::string_view options);

// The names that were chosen, one in each line.
std::string AskForFiles(Interpreter& in, ui::Question& question);
template <class Fields>
void DescribeFileQuestion(Fields& f, ui::Question& question) {
  int kind = question.kind;
  f.Byte(kind);
  const bool isForFiles = kind >= ui::Question::kOpenFile && kind <= ui::Question::kFolder;
  question.kind = isForFiles ? static_cast<ui::Question::Kind>(kind) : ui::Question::kOpenFile;
  for (std::string* text : {&question.title, &question.name, &question.folder}) f.Text(*text);
  int count = static_cast<int>(question.filters.size());
  f.Short(count);
  question.filters.resize(static_cast<size_t>(count & 0xFF));
  for (std::string& filter : question.filters) f.Text(filter);
  if constexpr (requires { f.AtEnd(); }) {
    if (f.AtEnd()) return;  // older programs end here
  }
  f.Text(question.extension);
  int mayBeNew = question.mayBeNew;
  f.Byte(mayBeNew);
  question.mayBeNew = mayBeNew != 0;
}

struct MenuChoice {
  bool wantsPath = false;
  int column = -1, line = -1;  // in hundredths of a cell; -1: where the mouse is
  std::string menu;
  // The answer: 0 and nothing when none was chosen.
  int code = 0;
  std::string path;
};
template <class Fields>
void DescribeMenuChoice(Fields& f, MenuChoice& choice) {
  char kind = choice.wantsPath ? 'S' : 'N';
  f.Byte(kind);
  choice.wantsPath = kind == 'S';
  f.Short(choice.column);
  f.Short(choice.line);
  f.Text(choice.menu);
}
void ChooseFromMenu(Interpreter& in, MenuChoice& choice);

std::string ReadClipboard(Interpreter& in);
void WriteClipboard(Interpreter& in, std::string_view text);

// SYS_HELP on this machine.
void ShowHelp(Interpreter& in, std::string_view file, std::string_view topic, int control);

void RegisterMenuAnswers(
    Interpreter& in);  // MENU_BAR, for who shows the programs of another machine

}  // namespace vlt
