// MSGBOX, GET_FILE, POPUP_MENU and CLIP_BOARD: dialogs with the user at the program's terminal.
#include <algorithm>

#include "base/text.h"
#include "core/code.h"
#include "core/file_names.h"
#include "core/parameter_names.h"
#include "core/program_path.h"
#include "host/dialogs/errands.h"
#include "host/remote/client_request.h"
#include "host/terminal_functions.h"
#include "platform/path.h"
#include "platform/process.h"
#include "terminal/dialogs.h"

namespace vlt {
namespace {

// Nothing is read unless a comma comes first, so calls can be chained: once the arguments end,
// each further call returns "".
std::string OptionalText(Cursor& c) {
  return c.Accept(Token::Comma) ? std::string(c.Text()) : std::string();
}

void MsgBoxStatement(Interpreter& in, Cursor& c) {
  if (CallOwnBox(in, c)) return;
  // The members of a braced list are initialized from left to right, which makes the cursor read
  // text, title and options in the order of the statement.
  MessageRequest message{
      .text = std::string(c.Text()), .title = OptionalText(c), .options = OptionalText(c)};
  RunAtUserTerminal(in, message);
  // The target is read from the code only after the box has closed. The word is already final
  // then, whether the box was shown here or by a client.
  if (c.Accept(Token::Comma)) Store(in, c.Target(), std::string_view(message.word));
  c.ErrClause();
}

// --- GET_FILE ---

// Converts a filter such as "Texts|*.txt;*.csv".
std::string ReadFilter(std::string_view pair) {
  // For "Texts|*.txt;*.csv", the part before the bar is the label and the rest holds the patterns.
  // The result is "Texts (*.txt *.csv)". A filter without a bar is an error.
  const size_t bar = pair.find('|');
  if (bar == pair.npos) Fail(Error::FileType);
  std::string patterns(pair.substr(bar + 1));
  std::replace(patterns.begin(), patterns.end(), ';', ' ');
  // File names here needn't contain a ".", so *.* has to match all files.
  for (size_t at; (at = patterns.find("*.*")) != patterns.npos;) patterns.replace(at, 3, "*");
  return std::string(pair.substr(0, bar)) + " (" + patterns + ")";
}

// Splits several filters. The last character of the string is the delimiter, which may also be "|".
std::vector<std::string> ReadFilters(std::string_view text) {
  // With "A|*.a|B|*.b|", the delimiter is the bar itself. The search for the end then starts
  // behind the first bar, at 2, and finds the one at 5, which gives "A|*.a"; the next round takes
  // "B|*.b". With another delimiter, as in "A|*.a#B|*.b#", the search starts at 0. An empty string
  // gives no filters.
  std::vector<std::string> filters;
  if (text.size() == 1) Fail(Error::Length);
  while (!text.empty()) {
    const char delimiter = text.back();
    const size_t from = delimiter == '|' ? text.find('|') + 1 : 0;
    // The last character is the delimiter, so no filter reaches beyond size - 1, even if the
    // search finds nothing.
    const size_t end = std::min(text.find(delimiter, from), text.size() - 1);
    filters.push_back(ReadFilter(text.substr(0, end)));
    text.remove_prefix(end + 1);
  }
  return filters;
}

// The filters are given in one string, or in an array with one filter in each element.
std::vector<std::string> ReadFilters(Interpreter& in, Cursor& c) {
  // Looks one token ahead without moving the cursor, because only the token behind the name tells
  // an array from a string expression.
  const uint8_t* behindName =
      c.At(Token::StringName) ? SkipToken(c.Code(), c.InLine().End()) : c.Code();
  if (!IsAt(behindName, Token::All)) return ReadFilters(c.Text());
  const Variable& variable = c.Name();
  if (!variable.array || variable.array->texts.empty()) RaiseError(in, Error::Subscript);
  std::vector<std::string> filters;
  // Empty elements are skipped. If all of them are empty, the list stays empty and GET_FILE uses
  // its filter for all files.
  for (const std::string& text : variable.array->texts)
    if (!text.empty()) filters.push_back(ReadFilter(text));
  // The name has been read, but not the token behind it that stands for the whole array.
  c.Move(behindName + 1);
  return filters;
}

// Returns several names as their folder, the field separator, and the names separated by commas.
std::string JoinNames(std::string_view lines, char separator) {
  // A single name is returned as it is, with its folder.
  if (lines.find('\n') == lines.npos) return std::string(lines);
  // The folder of the first name is taken for all of them. "/a/b/x" and "/a/b/y" have their slash
  // at 4 and become "/a/b", the separator, and "x,y".
  const size_t slash = lines.substr(0, lines.find('\n')).rfind('/');
  // At least one character is kept, so that files in the root folder get "/" and not an empty
  // folder.
  std::string joined(lines.substr(0, std::max<size_t>(slash, 1)));
  for (char between = separator; !lines.empty(); between = ',') {
    const size_t end = std::min(lines.find('\n'), lines.size());
    joined += between;
    joined += NameOfEntry(NameToNative(lines.substr(slash + 1, end - slash - 1)), ",");
    lines.remove_prefix(std::min(end + 1, lines.size()));
  }
  return joined;
}

// Translates two folder names that existing programs use on every machine.
std::string RootFolder(const std::string& name) {
  if (EqualIgnoringCase(name, "My Computer")) return "/";
  return EqualIgnoringCase(name, "My Documents") ? EnvironmentValue("HOME").value_or("/") : name;
}

// Converts a path for the dialog, which supports neither drive letters nor backslashes.
std::string ReadPath(Cursor& c) {
  // "C:\data\x" becomes "/data/x". Relative names stay relative, so that the caller can tell them
  // from full paths by their first character.
  std::string path(c.Text());
  if (path.size() > 1 && path[1] == ':') path.erase(0, 2);
  std::replace(path.begin(), path.end(), '\\', '/');
  return path.starts_with('/') ? FullPath(path) : path;
}

void GetFileStatement(Interpreter& in, Cursor& c) {
  if (CallOwnProgram(in, c, "*ext/get_file")) return;
  FilesRequest files;
  using Kind = ui::FileQuestion::Kind;
  ui::FileQuestion& question = files.question;
  // These values hold if the statement names no mode. The modes below change only what differs
  // from them.
  question = {.title = "File to be Opened", .mayBeNew = true};
  if (c.Accept(Token::Directory)) {
    question.kind = Kind::kFolder;
    question.title = "Folder";
    question.mayBeNew = false;
  } else if (c.Accept(Token::Write)) {
    question.kind = Kind::kSave;
    question.title = "File to be Written";
  } else if (c.Accept(Token::Read)) {
    question.kind = c.Accept(Token::List) ? Kind::kOpenSeveral : Kind::kOpen;
    question.title = "File to be Read";
    question.mayBeNew = false;
  }
  // The first argument is both the suggested name and the target of the result. Its place in the
  // code is kept so that it can be read a second time after the dialog.
  const uint8_t* variable = c.Code();
  question.name = ReadPath(c);
  if (c.Accept(Token::Comma)) question.folder = ReadPath(c);
  // A full path, such as that of the last choice, sets the folder in which the dialog opens.
  if (question.name.starts_with('/')) {
    question.folder = FullPath(FolderPart(question.name));
    question.name = std::string(FileNamePart(question.name));
  }
  if (std::string title = OptionalText(c); !title.empty()) question.title = std::move(title);
  // The same argument has two meanings: the root for the choice of a folder, and the filters for
  // the choice of files. A starting folder that is already known takes precedence over the root.
  if (question.kind == Kind::kFolder) {
    const std::string root = c.Accept(Token::Comma) ? ReadPath(c) : std::string();
    if (question.folder.empty()) question.folder = RootFolder(root);
  } else if (c.Accept(Token::Comma)) {
    question.filters = ReadFilters(in, c);
  }
  if (question.filters.empty()) question.filters = {ReadFilter("All files (*.*)|*.*")};
  question.extension = OptionalText(c);
  c.ErrClause();

  RunAtUserTerminal(in, files);
  std::string chosen =
      JoinNames(files.chosen, static_cast<char>(in.parameters[param::kFieldSeparator]));
  // Only a name to be written may lack its extension; the other modes return names as they were
  // chosen.
  if (question.kind == Kind::kSave) chosen = WithExtension(chosen, question.extension);
  // A second cursor evaluates the target after the dialog, as the first one has already passed the
  // end of the statement.
  Cursor target(in, c.InLine(), variable);
  Store(in, target.Target(), PathForProgram(in, chosen));
}

// --- POPUP_MENU ---

void PopupMenuStatement(Interpreter& in, Cursor& c) {
  PopupMenuRequest choice;
  if (c.Accept(Token::FnAt)) {
    choice.column = c.Hundredths();
    c.Expect(Token::Comma);
    choice.line = c.Hundredths();
    c.Expect(Token::CloseParen);
    // Negative numbers are refused because -1 in the request means that no place was given.
    if (choice.column < 0 || choice.line < 0) RaiseError(in, Error::Range);
  }
  // A "-" at the start has a meaning for the menu, so blanks before it must go.
  choice.menu = TrimLeft(c.Text());
  c.Expect(Token::Comma);
  const uint8_t* const variable = c.Code();
  // The client sends back either the path or the code, so the type of the target has to be known
  // before the request runs.
  if (c.At(Token::StringName)) choice.wanted = 'S';
  RunAtUserTerminal(in, choice);
  Cursor target(in, c.InLine(), variable);
  const Place place = target.Target();
  // The target was read by the second cursor. The first must be moved behind it before it can read
  // the error clause.
  c.Move(target.Code());
  c.ErrClause();
  // If nothing was chosen, this stores the request's initial values: an empty path or 0.
  if (place.IsText()) {
    Store(in, place, std::string_view(choice.path));
  } else {
    Store(in, place, Number(choice.code));
  }
}

// --- CLIP_BOARD ---

void ClipBoardStatement(Interpreter& in, Cursor& c) {
  if (CallOwnProgram(in, c, "*ext/clip_brd")) return;
  if (c.Accept(Token::Read)) {
    PasteRequest paste;
    RunAtUserTerminal(in, paste);
    Store(in, c.Target(), std::string_view(paste.text));
  } else {
    // Without READ, the statement must say WRITE; anything else is an error before the clipboard
    // is touched.
    c.Expect(Token::Write);
    CopyRequest copy{.text = std::string(c.Text())};
    RunAtUserTerminal(in, copy);
  }
  c.ErrClause();
}

}  // namespace

// The handlers are local to this file, so other code reaches them only through these table
// entries.
void RegisterDialogStatements(HandlerTables& t) {
  t.Set(Token::Msgbox, MsgBoxStatement);
  t.Set(Token::GetFile, GetFileStatement);
  t.Set(Token::PopupMenu, PopupMenuStatement);
  t.Set(Token::ClipBoard, ClipBoardStatement);
}

}  // namespace vlt
