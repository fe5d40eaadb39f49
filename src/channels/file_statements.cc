// Statements on whole files: ERASE, RENAME, REFILE, PURGE; and REMOVE, which takes a record away.
#include "base/text.h"
#include "builtins/program/program_library.h"
#include "channels/journal.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "channels/trace.h"
#include "channels/trigger.h"
#include "core/parameter_names.h"
#include "platform/path.h"

namespace vlt {
namespace {

// Empties the file of a channel, unless its trigger program sees to it.
void PurgeChannel(Interpreter& in, Channel& channel, const Request& request) {
  if (RunTrigger(in, channel, Label::kPrePurge)) return;
  if (channel.closed) RaiseError(in, Error::Channel);
  if (TakesPartInJournal(in, channel))
    AppendToJournal(in, JournalKind::kPurge, {}, channel.journalId);
  channel.Purge(request);
  RunTrigger(in, channel, Label::kPostPurge);
}

void PurgeStatement(Interpreter& in, Cursor& c) {
  if (!ReadChannelClause(in, c, Token::Purge)) return;
  const Request& request = CurrentRequest(in);
  Channel& channel = LiveChannel(in, request);
  if (channel.readOnly) RaiseError(in, Error::NotAllowed);
  // Databases see to it themselves, and a device has nobody to be kept out.
  const bool isElsewhere = IsSql(channel.type) || channel.type == ChannelType::kRemote;
  const bool isDevice = !channel.file && !HasKeys(channel.type);
  if (!channel.exclusive && !isElsewhere && !isDevice) RaiseError(in, Error::MustLock);
  PurgeChannel(in, channel, request);
}

void RefileStatement(Interpreter& in, Cursor& c) {
  do {
    Channel& channel = OpenFile(in, kFileWorkChannel, c.Text(), {.exclusive = true});
    std::optional<Error> refused = Protected(in, [&] {
      if (channel.readOnly) RaiseError(in, Error::NotAllowed);
      PurgeChannel(in, channel, Request{.channel = &channel, .statement = Token::Refile});
    });
    CloseChannel(in, channel);
    if (refused) RaiseError(in, *refused);
  } while (c.Accept(Token::Comma));
  c.ErrClause();
}

void RemoveStatement(Interpreter& in, Cursor& c) {
  if (!ReadChannelClause(in, c, Token::Remove)) return;
  const Request& request = CurrentRequest(in);
  Channel& channel = LiveChannel(in, request);
  PrepareOutput(in, channel);
  MarkUpdated(in, channel);
  if (Traces(in, kTraceRecords)) TraceRecord(in, request);
  if (auto answer = RunTrigger(in, channel, Label::kPreRemove); answer && !answer->IsText()) return;
  Answer answer = LiveChannel(in, request).Remove(request);
  if (answer != Answer::kDone) return EndAt(in, answer);
  channel.ReleaseRecordLock();
  RunTrigger(in, channel, Label::kPostRemove);
}

// What a database holds is erased by that, which isn't here; a printer or a file in memory
// is no file at all.
void RefuseSpecial(Interpreter& in, std::string_view path) {
  const std::optional<ChannelType> type = SpecialType(in, path);
  if (type == ChannelType::kRemote) RaiseError(in, Error::FileName);
  if (type && path[0] == '[') RaiseError(in, Error::NotAvailable);
  if (type) RaiseError(in, Error::NoFile);
}

void EraseOne(Interpreter& in, std::string_view typed) {
  for (FileName name(in, typed); name.Next();) {
    if (IsInLibrary(name.Path())) {
      if (EraseProgram(name.Path())) return;
      continue;
    }
    RefuseSpecial(in, name.Path());
    auto found = FindFile(name.Path());
    if (!found) continue;
    if (found->kind == FileKind::kFolder) {
      try {
        RemoveFolder(name.Path());
      } catch (const OsError&) {
        RaiseError(in, Error::Busy);
      }
    } else {
      EraseFile(name.Path());
    }
    return AppendToJournal(in, JournalKind::kErase, name.Path());
  }
  RaiseError(in, Error::NoFile);
}

void EraseStatement(Interpreter& in, Cursor& c) {
  do EraseOne(in, c.Text());
  while (c.Accept(Token::Comma));
  c.ErrClause();
}

// SAVE FILE: the picture that a printer's channel holds. No kind of channel has one yet.
void SavePictureStatement(Interpreter& in, Cursor& c) {
  c.Expect(Token::File);
  if (ReadChannelClause(in, c, Token::Save)) LiveChannel(in, CurrentRequest(in));
  const std::string name(c.Text());
  c.ErrClause();
  if (BeginsIgnoringCase(name, "[rmt]")) RaiseError(in, Error::FileName);
  RaiseError(in, Error::FileType);
}

std::string FindOld(Interpreter& in, std::string_view typed) {
  for (FileName name(in, typed); name.Next();)
    if (FindProgramFile(name.Path())) return name.Path();
  RaiseError(in, Error::NoFile);
}

// The new file goes to the first place whose folder exists.
void RenameStatement(Interpreter& in, Cursor& c) {
  std::string oldName(c.Text());
  c.Expect(Token::To);
  std::string newName(c.Text());
  c.ErrClause();
  if (newName.empty() || newName.size() > 512) RaiseError(in, Error::Length);
  const std::string from = FindOld(in, oldName);
  if (IsInLibrary(from)) {
    RenameProgram(from, newName);
    return;
  }
  if (in.parameters[param::kRenameInPlace]) return RenameFile(from, newName);

  const std::optional<FileInfo> old = FindFile(from);
  FileName to(in, newName);
  while (to.Next()) {
    if (IsInLibrary(to.Path())) continue;
    if (SpecialType(in, to.Path())) RaiseError(in, Error::FileName);
    const auto taken = FindFile(to.Path());
    const bool isItself = taken && old && taken->id == old->id;
    if (taken && !isItself) RaiseError(in, Error::NoFile);
  }
  for (to.Restart(); to.Next();) {
    if (IsInLibrary(to.Path())) continue;
    try {
      return RenameFile(from, to.Path());
    } catch (const OsError& error) {
      if (error.number == kOsExists) RaiseError(in, Error::NoFile);
      if (error.number != kOsNotFound) throw;
    }
  }
  RaiseError(in, Error::NoFile);
}

}  // namespace

void RegisterFileStatements(Interpreter& in) {
  HandlerTables& t = in.handlers;
  t.Set(Token::Purge, PurgeStatement);
  t.Set(Token::Refile, RefileStatement);
  t.Set(Token::Remove, RemoveStatement);
  t.Set(Token::Erase, EraseStatement);
  t.Set(Token::Rename, RenameStatement);
  t.Set(Token::Save, Token::File, SavePictureStatement);
}

}  // namespace vlt
