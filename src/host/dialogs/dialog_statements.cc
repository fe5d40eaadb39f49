// MSGBOX, GET_FILE, POPUP_MENU and CLIP_BOARD: what a program asks the person at its terminal.
#include <algorithm>

#include "base/text.h"
#include "core/file_names.h"
#include "core/parameter_names.h"
#include "core/program_path.h"
#include "host/dialogs/menu_set.h"
#include "host/terminal/dialogs.h"
#include "host/terminal/terminal.h"
#include "host/terminal_channel.h"
#include "host/terminal_functions.h"
#include "platform/path.h"

namespace vlt {
namespace {

std::string OptionalText(Cursor& c) {
  return c.Accept(Token::Comma) ? std::string(c.Text()) : std::string();
}

// Calls back with each word of a list that commas part.
template <typename Take>
void ForEachWord(std::string_view list, Take take) {
  while (!list.empty()) {
    const size_t end = std::min(list.find(','), list.size());
    take(TrimLeft(TrimRight(list.substr(0, end))));
    list.remove_prefix(std::min(end + 1, list.size()));
  }
}

// --- MSGBOX ---

struct ButtonSet {
  std::string_view word;
  std::vector<std::string> buttons;
  int atEscape;
};

const ButtonSet& ButtonsFor(std::string_view word) {
  static const ButtonSet kSets[] = {{"OK", {"OK"}, 1},
                                    {"CANCEL", {"OK", "Cancel"}, 2},
                                    {"RETRYCANCEL", {"&Retry", "Cancel"}, 2},
                                    {"ABORT", {"&Abort", "&Retry", "&Ignore"}, 1},
                                    {"YESNO", {"&Yes", "&No"}, 2},
                                    {"YESNOCANCEL", {"&Yes", "&No", "Cancel"}, 3}};
  for (const ButtonSet& set : kSets)
    if (EqualIgnoringCase(set.word, word)) return set;
  return kSets[0];
}

// The option words: a later one takes the place of an earlier one of its group. Gives the time
// limit in milliseconds.
int ReadOptions(std::string_view options, ui::Question& question) {
  struct IconWord {
    std::string_view word;
    ui::Question::Icon icon;
  };
  static constexpr IconWord kIcons[] = {{"STOP", ui::Question::kError},
                                        {"INFO", ui::Question::kInformation},
                                        {"QUESTION", ui::Question::kQuestionMark},
                                        {"?", ui::Question::kQuestionMark},
                                        {"EXCLAMATION", ui::Question::kWarning},
                                        {"!", ui::Question::kWarning}};
  int limit = -1;
  const ButtonSet* set = &ButtonsFor("OK");
  ForEachWord(options, [&](std::string_view word) {
    if (const ButtonSet& named = ButtonsFor(word); EqualIgnoringCase(named.word, word))
      set = &named;
    for (const IconWord& icon : kIcons)
      if (EqualIgnoringCase(icon.word, word)) question.icon = icon.icon;
    if (word == "1" || word == "2" || word == "3") question.preferred = word[0] - '0';
    if (!BeginsIgnoringCase(word, "TIM=")) return;
    int seconds = 0;
    for (char c : word)
      if (c >= '0' && c <= '9') seconds = std::min(seconds * 10 + (c - '0'), 1'000'000);
    limit = seconds * 1000;
  });
  question.buttons = set->buttons;
  question.atEscape = set->atEscape;
  question.preferred = std::min(question.preferred, static_cast<int>(set->buttons.size()));
  return limit;
}

void MsgBoxStatement(Interpreter& in, Cursor& c) {
  ui::Question question;
  question.text = std::string(c.Text());
  std::replace(question.text.begin(), question.text.end(),
               static_cast<char>(in.parameters[param::kFieldSeparator]), '\n');
  question.title = OptionalText(c);
  const int limit = ReadOptions(OptionalText(c), question);
  Terminal& terminal = TerminalOf(in);
  terminal.Flush();
  const Dialogs::Answer answer = terminal.dialogs().Ask(question, limit);
  std::string word = "TIMEOUT";
  if (!answer.timedOut && answer.button > 0) {
    word = MapBytes(question.buttons[static_cast<size_t>(answer.button - 1)], kUpperCase);
    std::erase(word, '&');
  }
  if (c.Accept(Token::Comma)) Store(in, c.Target(), std::string_view(word));
  c.ErrClause();
}

// --- GET_FILE ---

// "Texts|*.txt;..." with its last character between the pairs.
std::vector<std::string> ReadFilters(std::string_view text) {
  std::vector<std::string> filters;
  if (text.empty()) return filters;
  if (text.size() == 1) Fail(Error::Length);
  const char delimiter = text.back();
  while (!text.empty()) {
    const size_t end = text.find(delimiter);
    const std::string_view pair = text.substr(0, end);
    const size_t bar = pair.find('|');
    if (bar == pair.npos) Fail(Error::FileType);
    std::string patterns(pair.substr(bar + 1));
    std::replace(patterns.begin(), patterns.end(), ';', ' ');
    filters.push_back(std::string(pair.substr(0, bar)) + " (" + patterns + ")");
    text.remove_prefix(end + 1);
  }
  return filters;
}

// Several names come as their folder, the field separator, and the names with commas between.
std::string JoinNames(std::string_view lines, char separator) {
  if (lines.find('\n') == lines.npos) return std::string(lines);
  const size_t slash = lines.substr(0, lines.find('\n')).rfind('/');
  std::string joined(lines.substr(0, std::max<size_t>(slash, 1)));
  for (char between = separator; !lines.empty(); between = ',') {
    const size_t end = std::min(lines.find('\n'), lines.size());
    joined += between;
    joined += lines.substr(slash + 1, end - slash - 1);
    lines.remove_prefix(std::min(end + 1, lines.size()));
  }
  return joined;
}

void GetFileStatement(Interpreter& in, Cursor& c) {
  ui::Question question{.kind = ui::Question::kOpenFile, .title = "File to be Opened"};
  if (c.Accept(Token::Directory)) {
    question.kind = ui::Question::kFolder;
    question.title = "Folder";
  } else if (c.Accept(Token::Write)) {
    question.kind = ui::Question::kSaveFile;
    question.title = "File to be Written";
  } else if (c.Accept(Token::Read)) {
    question.kind = c.Accept(Token::List) ? ui::Question::kOpenFiles : ui::Question::kOpenFile;
    question.title = "File to be Read";
  }
  const uint8_t* variable = c.Code();
  question.name = std::string(c.Text());
  question.folder = OptionalText(c);
  if (std::string title = OptionalText(c); !title.empty()) question.title = std::move(title);
  std::string extension;
  if (question.kind == ui::Question::kFolder) {
    if (std::string root = OptionalText(c); question.folder.empty())
      question.folder = std::move(root);
  } else {
    question.filters = ReadFilters(OptionalText(c));
  }
  extension = OptionalText(c);
  c.ErrClause();

  Terminal& terminal = TerminalOf(in);
  terminal.Flush();
  const Dialogs::Answer answer = terminal.dialogs().Ask(question);
  std::string chosen =
      JoinNames(answer.text, static_cast<char>(in.parameters[param::kFieldSeparator]));
  const bool saves = question.kind == ui::Question::kSaveFile && !chosen.empty();
  if (saves && !extension.empty() && FileNamePart(chosen).find('.') == std::string_view::npos) {
    chosen += (extension.starts_with('.') ? "" : ".") + extension;
  }
  Cursor target(in, c.InLine(), variable);
  Store(in, target.Target(), PathForProgram(in, chosen));
}

// --- POPUP_MENU ---

void PopupMenuStatement(Interpreter& in, Cursor& c) {
  Point cell;
  const bool hasPlace = c.Accept(Token::FnAt);
  if (hasPlace) {
    cell.x = c.Hundredths() / 100;
    c.Expect(Token::Comma);
    cell.y = c.Hundredths() / 100;
    c.Expect(Token::CloseParen);
  }
  const std::string definition(c.Text());
  const MenuSet menus(definition, MenuDialect::kPopup);
  c.Expect(Token::Comma);
  Terminal& terminal = TerminalOf(in);
  terminal.Flush();
  const int chosen = terminal.dialogs().Choose(menus.Shown(), hasPlace ? &cell : nullptr);
  const Place place = c.Target();
  c.ErrClause();
  if (place.IsText()) {
    const std::string path = chosen ? menus.PathOf(chosen) : "";
    Store(in, place, std::string_view(path));
  } else {
    Store(in, place, Number(chosen ? menus.At(chosen).code : 0));
  }
}

// --- CLIP_BOARD ---

void ClipBoardStatement(Interpreter& in, Cursor& c) {
  Dialogs& dialogs = TerminalOf(in).dialogs();
  if (c.Accept(Token::Read)) {
    const std::string text = dialogs.Clipboard();
    Store(in, c.Target(), std::string_view(text));
  } else {
    c.Expect(Token::Write);
    dialogs.SetClipboard(c.Text());
  }
  c.ErrClause();
}

}  // namespace

void RegisterDialogStatements(HandlerTables& t) {
  t.Set(Token::Msgbox, MsgBoxStatement);
  t.Set(Token::GetFile, GetFileStatement);
  t.Set(Token::PopupMenu, PopupMenuStatement);
  t.Set(Token::ClipBoard, ClipBoardStatement);
}

}  // namespace vlt
