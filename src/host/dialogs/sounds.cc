/*
 * Plays sound files by starting an external player, for the multimedia statement as well as for
 * message sounds. The terminal's dialogs hold one shared state with the running player, the watch
 * on it and the last notice, so a new sound ends the one before. When the player's descriptor
 * becomes readable, the sound counts as finished: the state is cleared, which also releases a
 * waiting statement, and the notice is given as input.
 */
#include "host/dialogs/sounds.h"

#include <memory>
#include <vector>

#include "base/text.h"
#include "builtins/program/program_files.h"
#include "core/ports.h"
#include "host/dialogs/errands.h"
#include "host/remote/client_request.h"
#include "host/terminal_functions.h"
#include "platform/folder.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/process.h"
#include "platform/wait.h"
#include "terminal/dialogs.h"
#include "terminal/terminal.h"
#include "terminal/view.h"

namespace vlt {

struct Sounds {
  std::unique_ptr<StartedProgram> player;
  int watch = 0;   // on the end of the player
  // Kept between statements: one that gives no number uses this again.
  int notice = 0;  // of the last statement that gave one
};

namespace {

constexpr int kMostNotice = 32000;

// Creates the state on first use, so the result can be used without a test.
Sounds& SoundsOf(Interpreter& in) {
  std::shared_ptr<Sounds>& sounds = TerminalOf(in).dialogs().sounds;
  if (!sounds) sounds = std::make_shared<Sounds>();
  return *sounds;
}

// `ends` is false when the player has finished by itself and needs no ending. The watch is
// forgotten first, since it refers to the descriptor of the player that is released below.
void Stop(Interpreter& in, bool ends) {
  Sounds& sounds = SoundsOf(in);
  if (sounds.watch) in.host->waitPoint().Forget(std::exchange(sounds.watch, 0));
  if (sounds.player && ends) sounds.player->End();
  sounds.player.reset();
}

// Returns false if no player is installed.
bool Play(Interpreter& in, const std::string& file, bool waits, int notice) {
  Stop(in, true);
  Sounds& sounds = SoundsOf(in);
  // The first player that can be started is used; an OsError from starting one moves on to the
  // next. "--" keeps a file name that begins with "-" from being read as an option.
  for (const char* player : {"paplay", "aplay"}) {
    try {
      sounds.player = std::make_unique<StartedProgram>(
          std::vector<std::string>{player, "--", NativePath(file)});
      break;
    } catch (const OsError&) {
    }
  }
  if (!sounds.player) return false;
  // `notice` is captured by value, since the caller's variable is gone by the time the sound ends.
  // 0 means that no input is wanted.
  sounds.watch = in.host->waitPoint().OnReadable(sounds.player->Descriptor(), [&in, notice] {
    Stop(in, false);
    if (notice) in.host->PreInput(notice);
  });
  // The player is looked up again at each test, because the callback above clears it while this
  // waits.
  if (waits) in.host->WaitFor([&in] { return !SoundsOf(in).player; }, -1);
  return true;
}

// Returns an empty string if there is no such file. Devices are excluded, since they would play
// forever.
std::string FoundFile(Interpreter& in, std::string_view name) {
  if (name.empty()) return {};
  std::string path = FindOnSearchPath(in, name);
  // A name that isn't on the search path is tried as it stands.
  if (path.empty()) path = name;
  const std::optional<FileInfo> info = FindFile(path);
  return info && info->kind == FileKind::kFile ? path : std::string();
}

std::string ThemeSound(ui::Question::Icon icon) {
  // Indexed by the icon's value, so the order must match that of ui::Question::Icon.
  static constexpr const char* kNames[] = {"", "dialog-information", "dialog-warning",
                                           "dialog-error", "dialog-question"};
  std::string name = std::string("/usr/share/sounds/freedesktop/stereo/") + kNames[icon] + ".oga";
  return icon != ui::Question::kNoIcon && FindFile(name) ? name : std::string();
}

void MultiMediaStatement(Interpreter& in, Cursor& c) {
  if (CallOwnProgram(in, c, "*text/m_media", false)) return;
  MediaRequest media{.command = std::string(c.Text())};
  Place answer;
  // A reference into the shared state: after a statement with the number 5, one without a number
  // also sends 5.
  int& notice = SoundsOf(in).notice;
  while (c.Accept(Token::Comma)) {
    if (c.At(Token::StringName)) {
      answer = c.Target();
    } else {
      notice = c.Integer(-kMostNotice, kMostNotice);
    }
  }
  c.ErrClause();
  media.notice = notice;
  RunAtUserTerminal(in, media);
  // The variable is set before the error is raised, so the program can read the reason in its
  // error handling. After success it gets an empty string.
  if (answer.variable) Store(in, answer, std::string_view(media.fault));
  if (!media.fault.empty()) RaiseError(in, Error::SystemCall, media.fault);
}

}  // namespace

// Example: for `play "a b.wav" wait notify` the verb is "play", the quotes delimit the file "a
// b.wav", and the remaining words make it wait and keep the notice. Failures are left in `fault`
// for the statement to raise.
void MediaRequest::Do(Interpreter& in) {
  std::string_view rest = TrimLeft(command);
  const std::string_view verb = TakePart(rest, " ");
  if (EqualIgnoringCase(verb, "play")) {
    rest = TrimLeft(rest);
    const bool isQuoted = rest.starts_with('"');
    if (isQuoted) rest.remove_prefix(1);
    const std::string file(TakePart(rest, isQuoted ? "\"" : " "));
    const std::string words = MapBytes(rest, kLowerCase);
    const bool waits = words.find("wait") != words.npos;
    // Clears only this request's notice; the one remembered for later statements stays.
    if (words.find("notify") == words.npos) notice = 0;
    const std::string path = FoundFile(in, FileUsedHere(in, file, Permissions::kRead).path);
    if (path.empty())
      fault = "There is no sound " + file;
    else if (!Play(in, path, waits, notice))
      fault = "Playing sounds needs paplay or aplay, and neither is installed";
  } else if (EqualIgnoringCase(verb, "stop") || EqualIgnoringCase(verb, "close")) {
    Stop(in, true);
  } else {
    fault = "No command for sounds: " + command;
  }
}

ui::Question::Icon IconNamed(std::string_view word) {
  static constexpr std::pair<std::string_view, ui::Question::Icon> kWords[] = {
      {"STOP", ui::Question::kError},
      {"INFO", ui::Question::kInformation},
      {"QUESTION", ui::Question::kQuestionMark},
      {"?", ui::Question::kQuestionMark},
      {"EXCLAMATION", ui::Question::kWarning},
      {"!", ui::Question::kWarning}};
  for (const auto& [name, icon] : kWords)
    if (EqualIgnoringCase(name, word)) return icon;
  return ui::Question::kNoIcon;
}

// kNoIcon has no theme sound, so it leads to the bell, like a missing file or player.
void SystemSound(Interpreter& in, ui::Question::Icon icon) {
  const std::string file = ThemeSound(icon);
  if (file.empty() || !Play(in, file, false, 0)) TerminalOf(in).view().Bell();
}

void PlaySound(Interpreter& in, std::string_view text) {
  if (text.starts_with('*')) {
    text.remove_prefix(1);
    // For "*ding.oga,W" the file is "ding.oga" and "W" remains, which must follow the comma
    // directly to count.
    const std::string file = FoundFile(in, TakePart(text, ","));
    const bool waits = text.starts_with('w') || text.starts_with('W');
    if (file.empty() || !Play(in, file, waits, 0)) TerminalOf(in).view().Bell();
    return;
  }
  SystemSound(in, IconNamed(text));
}

void RegisterSounds(HandlerTables& t) {
  t.Set(Token::MultiMedia, MultiMediaStatement);
}

}  // namespace vlt
