/*
 * Records which files were changed, in a list shared by all users and in a log of this user's own.
 * MarkUpdated sets a channel's changed flag and calls WriteUpdateLogs, which goes through the open
 * channels, appends new paths to the list and writes the log anew. SetUpdateList and
 * SetUpdateFolder choose where; an empty name switches that part off.
 */
#include "channels/update_logs.h"

#include <cstdio>

#include "base/characters.h"
#include "base/text.h"
#include "channels/channels.h"
#include "channels/file_information.h"
#include "channels/kinds/kinds.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "platform/clock.h"
#include "platform/path.h"
#include "platform/process.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

constexpr int kMostLogsAMinute = 1000;

// Names that come from outside must not lead out of the folder.
std::string SafeName(std::string name) {
  for (char& c : name)
    if (c == '/' || c == '\\' || c == ':' || c == '\0') c = '_';
  if (name.starts_with('.')) name[0] = '_';
  return name;
}

// Returns the first name that is free in this minute, or an empty string.
std::string FreeLogName(const std::string& user) {
  const LocalTime now = ToLocalTime(Clock().Seconds());
  for (int count = 0; count < kMostLogsAMinute; ++count) {
    // The third name tried on 5 March at 14:07 ends in .0305140702.log.
    char end[32];
    std::snprintf(end, sizeof end, ".%02d%02d%02d%02d%02d.log", now.month, now.day, now.hour,
                  now.minute, count);
    if (!FindFile(user + end)) return user + end;
  }
  return {};
}

}  // namespace

void WriteUpdateLogs(Interpreter& in) {
  UpdateLogs& logs = *StateOf(in).updateLogs;
  std::string changed;
  for (const auto& channel : StateOf(in).open) {
    if (!channel->changed) continue;
    changed += channel->path + '\n';
    // The log gets the path each time, as it is rewritten whole; the list gets it once, until
    // SetUpdateList clears logged.
    if (logs.list.empty() || std::exchange(channel->logged, true)) continue;
    try {
      AppendToFile(logs.list, channel->path + '\n');
    } catch (const OsError&) {  // changes continue without the list
    }
  }
  if (logs.user.empty()) return;
  // The name is chosen at the first write and then kept, even after the log is erased.
  if (logs.file.empty()) logs.file = FreeLogName(logs.user);
  if (logs.file.empty()) return;
  try {
    if (!changed.empty())
      WriteWholeFile(logs.file, changed);
    else if (FindFile(logs.file))
      EraseFile(logs.file);
  } catch (const OsError&) {
  }
}

void MarkUpdated(Interpreter& in, Channel& channel) {
  const UpdateLogs& logs = *StateOf(in).updateLogs;
  if (logs.user.empty() && logs.list.empty()) return;
  // A channel that is already changed still goes on if a new list has not got its path yet.
  if (!channel.kind.hasJournal || (channel.changed && (channel.logged || logs.list.empty())))
    return;
  channel.changed = true;
  WriteUpdateLogs(in);
}

void SetUpdateList(Interpreter& in, std::string_view name) {
  UpdateLogs& logs = *StateOf(in).updateLogs;
  for (const auto& channel : StateOf(in).open) channel->logged = false;
  logs.list.clear();
  if (name.empty()) return;
  std::string typed(name);
  // Opening the file finds its path and kind. If that fails, the typed name counts, made into a
  // full path. No error but an empty list means that it is no text file.
  std::optional<Error> missing = CatchError(in, [&] {
    Channel& channel = OpenFile(in, kFileWorkChannel, typed);
    logs.list = channel.path;
    const bool isText = channel.Is(kSerialKind);
    CloseChannel(in, channel);
    if (!isText) logs.list.clear();
  });
  if (missing)
    logs.list = FullPath(typed);
  else if (logs.list.empty())
    RaiseError(in, Error::NotAllowed);
}

// A user of another machine has a log with the name of that machine.
static std::string UserPart(Interpreter& in) {
  const std::string address = FileFact(in, *FindChannel(in, 0), "IPADDR");
  if (address.empty()) return LoginName();
  // The name pc4.office becomes pc4, but a numeric address would lose its meaning if cut at the
  // first dot.
  const bool isNumber = IsDigit(address[0]) || address.find(':') != address.npos;
  return isNumber ? address : address.substr(0, address.find('.'));
}

void SetUpdateFolder(Interpreter& in, std::string_view name) {
  UpdateLogs& logs = *StateOf(in).updateLogs;
  logs.user.clear();
  logs.file.clear();
  if (name.empty()) return;
  for (FileName folder(in, name); folder.Next();) {
    auto found = FindFile(folder.Path());
    if (!found) continue;
    // The first name found decides, even if a later one would be a folder.
    if (found->kind != FileKind::kFolder) RaiseError(in, Error::NotAllowed);
    logs.user = folder.Path() + '/' + SafeName(UserPart(in));
    return;
  }
  RaiseNoFile(in);
}

}  // namespace vlt
