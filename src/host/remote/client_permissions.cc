/*
 * Decides what a remote program may do on the user's machine, from the program's section in the
 * settings file and from the user's answers. Trust=1 there permits files, programs, the clipboard
 * and documents without a question. For files, Allow() first checks earlier answers and the stored
 * folders through MayUse(), and only then calls Ask(); a refusal is raised as Error::Access.
 * AskAt() has to come before the first question, since without a terminal the reply is kNo.
 */
#include "host/remote/client_permissions.h"

#include <algorithm>

#include "base/text.h"
#include "platform/folder.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/service_manager.h"
#include "terminal/dialogs.h"

namespace vlt {

// Ignores a settings file that other users may write: they could grant permissions on this user's
// behalf.
ClientPermissions::ClientPermissions(const RemoteProgram& remote, const std::string& settingsFile)
    : section_(remote.section),
      host_(remote.host),
      settings_(IsFromTrusted(settingsFile) || !FindFile(settingsFile) ? IniFile(settingsFile)
                                                                       : IniFile()) {}

// Rejects names with control characters: a line break could change the meaning of the question.
static void CheckPlain(std::string_view name) {
  // Where char is signed, the UTF-8 bytes of "é" (C3 A9) are negative and would count as control
  // characters without the cast.
  if (std::ranges::any_of(name, [](char c) { return static_cast<uint8_t>(c) < ' '; }))
    Fail(Error::Access);
}

// The button numbers match Reply only when there are three buttons: 1 is kOnce, 2 is kAlways, 3 is
// kNo. With "Yes" and "No", button 2 equals `no` and becomes kNo before the cast could turn it
// into kAlways.
ClientPermissions::Reply ClientPermissions::Ask(std::string text, bool mayBeAlways) {
  if (!terminal_) return kNo;
  ui::Question question{.icon = ui::Question::kQuestionMark, .title = host_};
  question.text = std::move(text);
  question.givesRights = true;
  question.buttons = {"Once", "Always in this folder", "No"};
  if (!mayBeAlways) question.buttons = {"Yes", "No"};
  const int no = static_cast<int>(question.buttons.size());
  question.preferred = question.atEscape = no;
  terminal_->Flush();
  const int button = terminal_->dialogs().Ask(question).button;
  return button == no || button < 1 ? kNo : static_cast<Reply>(button);
}

bool ClientPermissions::MayEnd() {
  return Ask("End the connection to the program at " + host_ + "?", false) == kOnce;
}

bool ClientPermissions::MayUse(const std::string& path, Use use) const {
  return IsTrusted() || chosen_.contains(path) || (use == kRead && readable_.contains(path)) ||
         IsInFolders(path);
}

bool ClientPermissions::IsInFolders(const std::string& path) const {
  const std::string all = settings_.Text(section_, "Files");
  for (std::string_view rest = all; !rest.empty();) {
    const std::string folder = RealPath(TakePart(rest, ";"));
    if (folder.empty()) continue;
    // The added slash keeps neighbours out: "/srv/data" covers "/srv/data/a" but not
    // "/srv/data2/a". The root already ends in a slash, and "//" would match nothing.
    if (path == folder || path.starts_with(folder == "/" ? folder : folder + "/")) return true;
  }
  return false;
}

// An existing folder is treated as a request to list it, whatever the use, except for kErase.
// After a yes, a path in readable_ is open for reading only, while one in chosen_ passes MayUse()
// for every later use.
AllowedFile ClientPermissions::Allow(const std::string& path, Use use) {
  constexpr const char* kWishes[] = {"read", "change", "create", "delete or empty"};
  CheckPlain(path);
  const std::optional<FileInfo> there = FindFile(path);
  const bool isListed = there && there->kind == FileKind::kFolder && use != kErase;
  if (isListed) use = kRead;
  if (MayUse(path, use)) return {path};
  const std::string folder(isListed ? path : TrimRight(FolderPart(path), '/'));
  const std::string what = isListed ? "list this folder" : std::string(kWishes[use]) + " this file";
  std::string text = "The program at " + host_ + " wants to " + what + ":\n\n" + path;
  // A file directly below "/" leaves an empty folder name after trimming, so the length test
  // excludes that case as well.
  const bool mayBeAlways = folder.size() > 1;  // not for "/", which is the whole machine
  if (mayBeAlways) text += "\n\nAlways: it may change and delete all files in " + folder;
  const Reply reply = Ask(std::move(text), mayBeAlways);
  if (reply == kNo) Fail(Error::Access);
  (use == kRead ? readable_ : chosen_).insert(path);
  if (reply == kAlways) Remember(folder);
  return {path};
}

// If the settings can't be written, the permission only applies to this file and until the
// connection ends.
void ClientPermissions::Remember(std::string_view folder) {
  if (settings_.Name().empty()) return;
  std::string folders = settings_.Text(section_, "Files");
  if (!folders.empty()) folders += ';';
  try {
    MakeFolders(FolderPart(settings_.Name()));
    settings_.Set(section_, "Files", folders.append(folder));
  } catch (const OsError&) {
  }
}

std::string ClientPermissions::Program(vlt::Interpreter&, std::string_view name) {
  RunAnything();
  return std::string(name);
}

// The user isn't asked for this, since nobody could judge the risk.
void ClientPermissions::RunAnything() {
  if (!IsTrusted()) Fail(Error::Access);
}

void ClientPermissions::ReadClipboard() {
  // The question comes up once per connection: the first reply, even a refusal, is kept in
  // clipboard_ and decides all later calls.
  if (!std::exchange(hasAskedForClipboard_, true))
    clipboard_ = IsTrusted()
                     ? kOnce
                     : Ask("The program at " + host_ + " wants to read the clipboard.", false);
  if (clipboard_ == kNo) Fail(Error::Access);
}

void ClientPermissions::OpenDocument(std::string_view name) {
  CheckPlain(name);
  std::string text = "The program at " + host_ + " wants to open this document:\n\n";
  if (!IsTrusted() && Ask(text.append(name), false) == kNo) Fail(Error::Access);
}

}  // namespace vlt
