// Statements on whole files: ERASE, RENAME, REFILE, PURGE; and REMOVE, which removes a record.
#include "base/text.h"
#include "channels/callback_locks.h"
#include "channels/journal.h"
#include "channels/loop_positions.h"
#include "channels/mistaken_name.h"
#include "channels/named_pictures.h"
#include "channels/side_effects.h"
#include "channels/state.h"
#include "channels/statements.h"
#include "channels/trace.h"
#include "channels/trigger.h"
#include "channels/update_logs.h"
#include "core/parameter_names.h"
#include "core/parts.h"
#include "platform/folder.h"
#include "platform/path.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

// Empties the file of a channel, unless its trigger program does that.
void PurgeChannel(Interpreter& in, Channel& channel, const Request& request) {
  // Whatever the label answers ends the purge here, before the journal or the count of removals is
  // touched. The same holds for REFILE, which comes through EmptyFile.
  if (RunLabelBefore(in, channel, Label::kPrePurge)) return;
  // The label's program can have closed the channel, so this is checked behind it and before the
  // channel is used again.
  if (channel.closed) RaiseError(in, Error::Channel);
  PositionsOf(in).Writes(in);
  if (TakesPartInJournal(in, channel))
    AppendToJournal(in, JournalKind::kPurge, {}, channel.journalId);
  // Only the purge itself is repeated while the file is busy. The journal entry stands outside the
  // lambda, so waiting does not write it again.
  RunOrRetryWhileBusy(in, [&] { channel.Purge(request); });
  // StandsStill compares this count with the one noted for an earlier attempt, so a record written
  // before the purge isn't taken for one that is still there.
  ++channel.removals;
  RunLabelAfter(in, channel, Label::kPostPurge);
}

void PurgeStatement(Interpreter& in, Cursor& c) {
  // This must come before the channel clause is read: when the purge was done the time before,
  // OnlyLabelIsLeft moves the cursor behind the statement itself, and the file isn't emptied
  // twice.
  if (OnlyLabelIsLeft(in, c, Label::kPostPurge)) return;
  if (!ReadChannelClause(in, c, Token::Purge)) return;
  const Request& request = CurrentRequest(in);
  Channel& channel = LiveChannel(in, request);
  RequireWritable(channel);
  // On a device, there is nobody to exclude.
  const bool isDevice = !channel.file && !channel.kind.hasKeys;
  // Emptying a file that others may have open needs an exclusive channel, unless its kind allows
  // it for shared ones. REFILE skips this check because EmptyFile opens the file exclusively.
  if (!channel.exclusive && !channel.kind.purgesShared && !isDevice)
    RaiseError(in, Error::MustLock);
  PurgeChannel(in, channel, request);
}

void RefileStatement(Interpreter& in, Cursor& c) {
  ForEachPart(in, c, [&] {
    const std::string_view name = c.Text();
    RefuseMistakenName(in, name);
    const ChannelKind* const kind = KindOfName(in, name);
    // A name whose kind has no runThere is emptied through a channel here, as is a name without a
    // kind.
    if (kind && kind->runThere)
      kind->runThere(in, name, "REFILE", {});
    else
      EmptyFile(in, name);
  });
  c.ErrClause();
}

}  // namespace

// The positions of loops are told twice: before the change, and afterwards only if a record has
// really gone. With any other answer AfterRemove must not run, for nothing was removed.
Answer RemoveRecord(Interpreter& in, const Request& request) {
  Channel& channel = LiveChannel(in, request);
  LoopPositions& loops = LoopsOf(in);
  loops.BeforeChange(channel);
  const Answer answer = channel.Remove(request);
  if (answer == Answer::kDone) loops.AfterRemove(channel);
  return answer;
}

namespace {

void RemoveStatement(Interpreter& in, Cursor& c) {
  if (OnlyLabelIsLeft(in, c, Label::kPostRemove)) return;
  if (!ReadChannelClause(in, c, Token::Remove)) return;
  const Request& request = CurrentRequest(in);
  Channel& channel = LiveChannel(in, request);
  PrepareOutput(channel);
  MarkUpdated(in, channel);
  if (Traces(in, kTraceRecords)) TraceRecord(in, request);
  // Unlike with PURGE, an answer that is text doesn't stop the statement: it is ignored and the
  // record is removed. Any other answer ends the statement with the record still there.
  if (auto answer = RunLabelBefore(in, channel, Label::kPreRemove); answer && !answer->IsText())
    return;
  Answer answer{};
  // The answer leaves the lambda by reference, and each repetition overwrites it, so the last
  // attempt counts.
  RunOrRetryWhileBusy(in, [&] { answer = RemoveRecord(in, request); });
  // If nothing was removed, neither the count nor POST_REMOVE follows, and EndAt decides how the
  // statement goes on.
  if (answer != Answer::kDone) return EndAt(in, answer);
  ++channel.removals;
  OnRecordUnlocked(channel);
  RunLabelAfter(in, channel, Label::kPostRemove);
}

// Goes through the places where the name may lie and erases the first match only. A file of the
// same name in a later place stays.
void EraseOne(Interpreter& in, std::string_view typed) {
  RefuseMistakenName(in, typed);
  for (FileName name(in, typed); name.Next();) {
    if (const ChannelKind* kind = KindOfName(in, name.Path())) {
      if (!kind->erase) RaiseNoFile(in);  // a printer, or a file in memory
      // False means that the kind had nothing to erase there, so the search goes on with the next
      // place.
      if (kind->erase(in, name.Path())) return;
      continue;
    }
    auto found = FindFile(name.Path());
    if (!found) continue;
    if (found->kind == FileKind::kFolder) {
      try {
        RemoveFolder(name.Path());
      } catch (const OsError& error) {
        // An error that carries advice is passed on as it is. One without it is reported as Busy.
        if (!error.advice.empty()) throw;
        RaiseError(in, Error::Busy);
      }
    } else {
      EraseFile(name.Path());
    }
    // Only what was erased here as a file or folder gets a journal entry from this line; a kind
    // that erased its own has returned above.
    return AppendToJournal(in, JournalKind::kErase, name.Path());
  }
  RaiseNoFile(in);
}

void EraseStatement(Interpreter& in, Cursor& c) {
  ForEachPart(in, c, [&] {
    // The flag is cleared for each name, so that what ran for one name doesn't count for the next.
    in.errors.attempt.ranCode = false;
    // EraseOne may run several times for this name, so it works on a copy that stays the same
    // throughout.
    const std::string name(c.Text());
    RunOrRetryWhileBusy(in, [&] { EraseOne(in, name); });
  });
  c.ErrClause();
}

// SAVE FILE (channel) TO name: the picture that was drawn on a channel, in the format of the name's ending.
void SavePictureStatement(Interpreter& in, Cursor& c) {
  c.Expect(Token::File);
  if (!ReadChannelClause(in, c, Token::Save)) return;
  c.Accept(Token::To);
  const std::string name(c.Text());
  // The clause is read before the checks and the writing, so that ERR= is known when one of them
  // fails.
  c.ErrClause();
  RefuseMistakenName(in, name);
  Channel& channel = LiveChannel(in, CurrentRequest(in));
  if (const ChannelKind* kind = KindOfName(in, name); kind && kind->savePicture)
    return kind->savePicture(in, channel, name);
  // The picture is complete before a place is chosen. If it can't be made, no file has been
  // touched.
  const std::string picture = PictureFileOf(channel, name);
  FileName places(in, name);
  places.RestartForCreation();
  // Only the first place for new files is used; if writing fails there, no other is tried.
  if (!places.Next()) RaiseNoFile(in);
  WriteWholeFile(places.Path(), picture);
}

// Returns the file to be renamed, or an empty string if the kind of its name has renamed it.
std::string FindOld(Interpreter& in, std::string_view typed, std::string_view newName) {
  for (FileName name(in, typed); name.Next();) {
    // A kind without a rename function, or one whose function returns false, leaves the search to
    // the next place. FindFile is never asked about a name that has a kind.
    if (const ChannelKind* kind = KindOfName(in, name.Path())) {
      if (kind->rename && kind->rename(in, name.Path(), newName)) return {};
    } else if (FindFile(name.Path())) {
      return name.Path();
    }
  }
  RaiseNoFile(in);
}

// The new file goes to the first place whose folder exists.
void RenameStatement(Interpreter& in, Cursor& c) {
  if (c.At(Token::WordControl)) RaiseError(in, Error::NotAvailable);
  std::string oldName(c.Text());
  c.Expect(Token::To);
  std::string newName(c.Text());
  c.ErrClause();
  // From 1 to 512 bytes are accepted; an empty name would leave nothing to search for.
  if (newName.empty() || newName.size() > 512) RaiseError(in, Error::Length);
  for (const std::string& name : {oldName, newName}) RefuseMistakenName(in, name);
  const std::string from = FindOld(in, oldName, newName);
  if (from.empty()) return;
  // With this parameter the new name is used as typed, without a search through places and without
  // the checks below.
  if (in.parameters[param::kRenameInPlace]) return RenameFile(from, newName);

  const std::optional<FileInfo> old = FindFile(from);
  FileName to(in, newName);
  // The first pass only checks. A file of the new name in any place stops the renaming, even in a
  // place behind the one that would be used, and it does so before anything has changed.
  while (to.Next()) {
    if (const ChannelKind* kind = KindOfName(in, to.Path())) {
      if (!kind->create) RaiseError(in, Error::FileName);
      continue;
    }
    const auto taken = FindFile(to.Path());
    // The new name may lead to the old file itself: where the file system ignores case, "orders"
    // finds "ORDERS". The same id shows this, and the renaming goes on.
    const bool isItself = taken && old && taken->id == old->id;
    if (taken && !isItself) RaiseFileExists(in);
  }
  for (to.Restart(); to.Next();) {
    if (KindOfName(in, to.Path())) continue;
    try {
      return RenameFile(from, to.Path());
    } catch (const OsError& error) {
      // Somebody else may have created the file since the first pass, so the system's answer
      // counts as well. Only a missing folder leads to the next place; other errors end the
      // search.
      if (error.number == kOsExists) RaiseFileExists(in);
      if (error.number != kOsNotFound) throw;
    }
  }
  RaiseNoFile(in);
}

}  // namespace

// Opens the file on the work channel, whatever mode the caller gives, exclusively: PurgeChannel
// itself doesn't check for that. The labels of the file run as they do for PURGE.
void EmptyFile(Interpreter& in, std::string_view name, OpenMode mode) {
  mode.exclusive = true;
  Channel& channel = OpenFile(in, kFileWorkChannel, name, mode);
  WorkAndClose(in, channel, [&] {
    RequireWritable(channel);
    PurgeChannel(in, channel, Request{.channel = &channel, .statement = Token::Refile});
  });
}

void RegisterFileStatements(Interpreter& in) {
  HandlerTables& t = in.handlers;
  t.Set(Token::Purge, PurgeStatement);
  t.Set(Token::Refile, RefileStatement);
  t.Set(Token::Remove, RemoveStatement);
  t.Set(Token::Erase, EraseStatement);
  t.Set(Token::Rename, RenameStatement);
  t.Set(Token::Rename, Token::WordControl, nullptr);
  t.Set(Token::Save, Token::File, SavePictureStatement);
}

}  // namespace vlt
