// Requests of statements to the user at the terminal or to the user's machine. They are carried out
// here, or by the client that shows the terminal (host/remote/client_request.h).
#pragma once

#include <string>
#include <string_view>

#include "core/interpreter.h"
#include "devices/remote/answers.h"
#include "ui/system.h"

namespace vlt {

// Without windows, a site can replace a statement that asks the user by a program of its own:
// "*text/msgbox" or, with an entry point for each form of the statement, "*ext/menu_bar;On". The
// program gets the statement's arguments. Returns false if there is no such program.
bool CallOwnProgram(Interpreter& in, Cursor& c, std::string_view program, bool hasForms = true);
bool CallOwnBox(Interpreter& in, Cursor& c);  // MSGBOX: in a window, too, as "*ext/msgbox.gui"

struct MessageRequest {  // MSGBOX
  static constexpr char kCommand = '?', kCode = ' ';
  std::string text, title, options;
  std::string word;  // of the chosen button: "OK", "YES", "TIMEOUT", ...
  void Fields(auto& f) { f.Text(text), f.Text(title), f.Text(options); }
  void Do(Interpreter& in);
  void Answer(auto& f) { f.Rest(word); }
};

struct FilesRequest {  // GET_FILE
  static constexpr char kCommand = 'g', kCode = ' ';
  static constexpr int kLeastLevel = 13;  // level of the client; older ones don't support it
  ui::FileQuestion question;
  std::string chosen;  // file names, separated by line ends
  void Fields(auto& f);
  void Do(Interpreter& in);
  void DoFor(RemoteCall& call);
  void Answer(auto& f) { f.Rest(chosen); }
};

struct PopupMenuRequest {  // POPUP_MENU
  static constexpr char kCommand = 'N', kCode = '@';
  static constexpr bool kNamesPictures = true;
  char wanted = 'N';           // S: returns the path, else the code
  int column = -1, line = -1;  // in hundredths of a cell; -1: at the mouse
  std::string menu;
  // The answer: 0 and empty if nothing was chosen.
  int code = 0;
  std::string path;
  void Fields(auto& f) { f.Byte(wanted), f.Short(column), f.Short(line), f.Text(menu); }
  void Do(Interpreter& in);
  void Answer(auto& f) { wanted == 'S' ? f.Rest(path) : f.Short(code); }
};

struct HelpRequest {  // SYS_HELP
  static constexpr char kCommand = 'H', kCode = ' ';
  std::string file, topic;
  int control = 0;
  void Fields(auto& f) { f.Text(file), f.Text(topic), f.Short(control); }
  void Do(Interpreter& in);
  void DoFor(RemoteCall& call);
};

struct MediaRequest {  // MULTI_MEDIA: "play FILE [wait] [notify]", "stop" or "close"
  static constexpr char kCommand = 'm', kCode = ' ';
  std::string command;
  int notice = 0;
  std::string fault;  // error text
  void Fields(auto& f) { f.Text(command), f.Short(notice); }
  void Do(Interpreter& in);
  void Answer(auto& f) {
    int error = fault.empty() ? 0 : static_cast<int>(Error::SystemCall);
    f.Short(error), f.Rest(fault);
  }
};

// SAVE CONTROL: the image of a control, or of the current window (0), as a file.
struct PictureRequest {
  static constexpr char kCommand = 'F', kCode = 'S';
  int control = 0;
  std::string name;
  void Fields(auto& f) { f.Short(control), f.Text(name); }
  void Do(Interpreter& in);
  void DoFor(RemoteCall& call);
};

struct PasteRequest {  // CLIP_BOARD READ
  static constexpr char kCommand = '+', kCode = 'R';
  std::string text;
  void Fields(auto&) {}
  void Do(Interpreter& in);
  void DoFor(RemoteCall& call);
  void Answer(auto& f) { f.Rest(text); }
};

struct CopyRequest {  // CLIP_BOARD WRITE
  static constexpr char kCommand = '+', kCode = 'W';
  std::string text;
  void Fields(auto& f) { f.Text(text); }
  void Do(Interpreter& in);
};

inline void FilesRequest::Fields(auto& f) {
  int kind = question.kind;
  f.Byte(kind);
  using Kind = ui::FileQuestion::Kind;
  const bool isKnown = kind >= Kind::kOpen && kind <= Kind::kFolder;
  question.kind = isKnown ? static_cast<Kind>(kind) : Kind::kOpen;
  for (std::string* text : {&question.title, &question.name, &question.folder}) f.Text(*text);
  int count = static_cast<int>(question.filters.size());
  f.Short(count);
  question.filters.resize(static_cast<size_t>(count & 0xFF));
  for (std::string& filter : question.filters) f.Text(filter);
  if constexpr (requires { f.AtEnd(); }) {
    if (f.AtEnd()) return;  // older programs send no more
  }
  f.Text(question.extension);
  int mayBeNew = question.mayBeNew;
  f.Byte(mayBeNew);
  question.mayBeNew = mayBeNew != 0;
}

// For an interpreter that shows a program of another machine.
void RegisterUserRequests(Interpreter& in);
void RegisterMenuAnswers(Interpreter& in);  // the same for MENU_BAR

}  // namespace vlt
