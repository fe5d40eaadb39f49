/*
 * Carries out the requests with which statements ask the user something or use the clipboard. Do
 * passes the question to the dialogs of the terminal and leaves an answer in the request itself,
 * from where the statement or the reply to a remote program takes it. DoFor wraps Do for a remote
 * program and deals with its permissions. The options of a message box are first translated from
 * words into a ui::Question. Menus are read by MenuSet, which also maps the chosen number back to
 * a path and a code.
 */
#include "host/dialogs/errands.h"

#include <algorithm>

#include "base/text.h"
#include "controls/kinds/edit_menu.h"
#include "controls/kinds/field.h"
#include "controls/kinds/kinds.h"
#include "core/parameter_names.h"
#include "host/dialogs/menu_set.h"
#include "host/dialogs/sounds.h"
#include "host/remote/client_request.h"
#include "platform/ini_file.h"
#include "terminal/dialogs.h"
#include "terminal/screen.h"

namespace vlt {
namespace {

// Calls `take` for each word of a comma-separated list.
template <typename Take>
void ForEachWord(std::string_view list, Take take) {
  // "YESNO, BEEP" gives "YESNO" and "BEEP". An empty entry between two commas is passed on as an
  // empty word.
  while (!list.empty()) {
    const size_t end = std::min(list.find(','), list.size());
    take(TrimLeft(TrimRight(list.substr(0, end))));
    // The last word has no comma behind it, so the step must not go beyond the end of the list.
    list.remove_prefix(std::min(end + 1, list.size()));
  }
}

// `atEscape` counts from 1, as the button numbers in answers do. An "&" in a caption precedes the
// button's letter.
struct ButtonSet {
  std::string_view word;
  std::vector<std::string> buttons;
  int atEscape;
};

// An unknown word gives the set for "OK", so callers must compare the word of the result to learn
// whether it was found. The sets are static, and a pointer to one stays valid.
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

// Reads the option words. If several words of a group are given, the last one counts. Returns the
// timeout in milliseconds, or -1 for none.
int ReadOptions(std::string_view options, ui::Question& question) {
  int limit = -1;
  const ButtonSet* set = &ButtonsFor("OK");
  ForEachWord(options, [&](std::string_view word) {
    // Without the comparison, any other word, such as "BEEP" after "YESNO", would bring back the
    // single OK button.
    if (const ButtonSet& named = ButtonsFor(word); EqualIgnoringCase(named.word, word))
      set = &named;
    if (const ui::Question::Icon icon = IconNamed(word)) question.icon = icon;
    if (word == "1" || word == "2" || word == "3") question.preferred = word[0] - '0';
    if (word == "^" || EqualIgnoringCase(word, "TOP")) question.onTop = true;
    if (EqualIgnoringCase(word, "BEEP")) question.beeps = true;
    if (!BeginsIgnoringCase(word, "TIM=")) return;
    int seconds = 0;
    // "TIM=30" gives 3, then 30, and a limit of 30000. The cap of 1,000,000 seconds keeps both
    // this sum and the milliseconds within an int. Without digits, or with 0, there is no limit,
    // even if an earlier word set one.
    for (char c : word)
      if (c >= '0' && c <= '9') seconds = std::min(seconds * 10 + (c - '0'), 1'000'000);
    limit = seconds > 0 ? seconds * 1000 : -1;
  });
  question.buttons = set->buttons;
  question.atEscape = set->atEscape;
  // This has to wait until all words are read, since the buttons may be named after the number.
  // "3" with "YESNO" becomes 2.
  question.preferred = std::min(question.preferred, static_cast<int>(set->buttons.size()));
  return limit;
}

}  // namespace

void MessageRequest::Do(Interpreter& in) {
  Terminal& terminal = TerminalOf(in);
  ui::Question question;
  question.text = text;
  // Programs separate the lines of the text with their field separator, which they can set
  // themselves.
  std::replace(question.text.begin(), question.text.end(),
               static_cast<char>(in.parameters[param::kFieldSeparator]), '\n');
  question.title = title;
  const int limit = ReadOptions(options, question);
  // A negative setting suppresses the box and answers "OK" at once, a positive one puts every box
  // on top, and 0 leaves that to the options.
  const int onTop = IniFile(in.start.settingsFile).Number("Config", "ForceMessageBoxOnTop");
  if (question.beeps) SystemSound(in, question.icon);
  if (onTop < 0) return void(word = "OK");
  question.onTop = question.onTop || onTop > 0;
  const Dialogs::Answer answer = terminal.dialogs().Ask(question, limit);
  in.Request(0);  // so that an interrupt that closed the box is handled before the next statement
  // A box that closed without a button also counts as "TIMEOUT". From here on, the number is at
  // least 1 and can serve as an index.
  if (answer.timedOut || answer.button <= 0) return void(word = "TIMEOUT");
  // Button 1 of "YESNO" is "&Yes", which becomes "&YES" and then "YES".
  word = MapBytes(question.buttons[static_cast<size_t>(answer.button - 1)], kUpperCase);
  std::erase(word, '&');
}

void FilesRequest::Do(Interpreter& in) {
  chosen = TerminalOf(in).dialogs().AskFile(question);
  in.Request(0);
}

void FilesRequest::DoFor(RemoteCall& call) {
  question.givesRights = true;  // the program may use the chosen file
  Do(call.in);
  // Each name is registered separately. The loop uses up a view, so that `chosen` itself stays
  // complete for the answer.
  for (std::string_view names = chosen; !names.empty();)
    call.permissions.Choose(TakePart(names, "\n"));
}

// Returns the control that was right-clicked, but only once: the next menu doesn't belong to that
// click.
static gui::Control* TakeRightClicked(Terminal& terminal) {
  if (!terminal.addition()) return nullptr;
  gui::Controls& controls = gui::Controls::Of(terminal);
  return controls.Find(std::exchange(controls.rightClicked, 0));
}

void PopupMenuRequest::Do(Interpreter& in) {
  MenuSet menus(menu, MenuDialect::kPopup);
  Terminal& terminal = TerminalOf(in);
  LoadMenuPictures(in, menus);
  ui::Menu shown = menus.Shown(terminal.screen().palette);
  const Rectangle& area = terminal.screen().window().area();
  // The place is relative to the window's area, and the division drops parts of a cell: column 250
  // is two cells from its left edge.
  Point cell{area.column + column / 100, area.line + line / 100};
  bool hasPlace = column >= 0;
  // A menu with a place of its own leaves the click pending for a later menu.
  gui::Control* control = hasPlace ? nullptr : TakeRightClicked(terminal);
  // For these kinds of controls, the menu opens below the control; for others it opens at the
  // mouse.
  if (control && control->kind.number <= gui::kTristateBox) {
    cell = control->CellBelow();
    hasPlace = true;
  }
  // The control may be gone by the time the user has chosen, so only its number is kept across the
  // dialog and the field is looked up again.
  const int number = control ? control->number : 0;
  auto* field = dynamic_cast<gui::Field*>(control);
  // A field's menu gets the editing items in front of the program's, with an empty item between
  // them. A "-" at the start of the definition prevents this.
  if (field && !menu.starts_with('-')) {
    ui::Menu edit = gui::EditMenu(*field, terminal.dialogs());
    edit.emplace_back();
    shown.insert(shown.begin(), edit.begin(), edit.end());
  }
  const int chosen = terminal.dialogs().Choose(shown, hasPlace ? &cell : nullptr);
  in.Request(0);
  if (field) field = dynamic_cast<gui::Field*>(gui::Controls::Of(terminal).Find(number));
  if (field) gui::ChooseEdit(*field, terminal.dialogs(), chosen);
  // A choice among the editing items, or none at all, leaves the path empty and the code 0.
  if (!menus.Has(chosen)) return;
  path = menus.PathOf(chosen);
  code = menus.At(chosen).code;
}

void PasteRequest::Do(Interpreter& in) {
  text = TerminalOf(in).dialogs().Clipboard();
}

void PasteRequest::DoFor(RemoteCall& call) {
  // This must come before Do, so that the clipboard isn't read until the permission has been dealt
  // with.
  call.permissions.ReadClipboard();
  Do(call.in);
}

void CopyRequest::Do(Interpreter& in) {
  TerminalOf(in).dialogs().SetClipboard(text);
}

// Paste and copy share the command '+' and differ only in their codes, 'R' and 'W'. The requests
// of MENU_BAR are registered separately, by RegisterMenuAnswers.
void RegisterUserRequests(Interpreter& in) {
  HandleClientRequest<MessageRequest>(in);
  HandleClientRequest<FilesRequest>(in);
  HandleClientRequest<PopupMenuRequest>(in);
  HandleClientRequest<HelpRequest>(in);
  HandleClientRequest<MediaRequest>(in);
  HandleClientRequest<PictureRequest>(in);
  HandleClientRequest<PasteRequest>(in);
  HandleClientRequest<CopyRequest>(in);
}

}  // namespace vlt
