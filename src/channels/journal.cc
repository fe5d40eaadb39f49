/*
 * Appends entries to a file that processes share, and links each entry to the one the same process
 * wrote before. The first four bytes of the file say where the next entry goes; they are read and
 * moved on under one lock, so entries don't overlap. A channel gets its id late:
 * TakesPartInJournal writes its kOpen entry before its first change and keeps that entry's place
 * as the id.
 */
#include "channels/journal.h"

#include "base/bytes.h"
#include "channels/state.h"
#include "core/file_names.h"
#include "platform/clock.h"
#include "platform/process.h"

namespace vlt {
namespace {

constexpr uint64_t kFirstEntry = 4;
constexpr size_t kEntryHead = 16;
constexpr uint64_t kMostEntry = 0xFFFFFF;
constexpr uint64_t kMostSize = 0xFFFFFFFF;
constexpr Region kHead{0, 4};
constexpr int kPatience = 60000;  // milliseconds

}  // namespace

bool IsJournalOpen(const Interpreter& in) {
  return static_cast<bool>(in.channelsState->journal->file);
}

void OpenJournal(Interpreter& in, std::string_view typed) {
  Journal& journal = *StateOf(in).journal;
  if (journal.file) RaiseError(in, Error::NotAllowed);
  FileName name(in, typed);
  while (!journal.file) {
    if (!name.Next()) RaiseNoFile(in);
    if (FindFile(name.Path())) continue;
    try {
      journal.file = File::Create(name.Path());
      journal.file.Publish();
    } catch (const OsError& error) {
      journal.file.Close();
      // Another process may have created the file since FindFile looked, so the next candidate is
      // tried.
      if (error.number != kOsExists && error.number != kOsNotFound) throw;
    }
  }
  journal.previous = 0;
  // A channel that was in the last journal has to name its file in this one, too.
  for (const auto& channel : StateOf(in).open)
    if (channel->journalId > 0) channel->journalId = -1;
  AppendToJournal(in, JournalKind::kBegin,
                  name.Path() + ';' + LoginName() + ';' + FindChannel(in, 0)->givenName);
}

void CloseJournal(Interpreter& in) {
  AppendToJournal(in, JournalKind::kEnd, {});
  StateOf(in).journal->file.Close();
}

void AppendToJournal(Interpreter& in, JournalKind kind, std::string_view data, int64_t id) {
  Journal& journal = *StateOf(in).journal;
  File& file = journal.file;
  if (!file) return;
  if (!LockRegion(in, file, kHead, kPatience)) RaiseError(in, Error::Busy);
  char head[4];
  const uint64_t end =
      file.Read(0, head, sizeof head) == sizeof head ? ReadBig<uint32_t>(head) : kFirstEntry;
  const uint64_t length = kEntryHead + data.size();
  if (length > kMostEntry || end + length > kMostSize) {
    file.Unlock(kHead);
    RaiseError(in, Error::CannotExtend);
  }
  std::string entry(1, static_cast<char>(kind));
  entry.resize(4);
  WriteBigField(entry.data() + 1, 3, length);
  AppendBig<uint32_t>(entry, static_cast<uint32_t>(Clock().Seconds()));
  AppendBig<uint32_t>(entry, static_cast<uint32_t>(journal.previous));
  AppendBig<uint32_t>(entry, static_cast<uint32_t>(id));
  entry += data;
  try {
    // The entry goes before the head: if this write fails, the head still names the old end, and
    // the next entry overwrites the remains.
    file.Write(end, entry);
    WriteBig<uint32_t>(head, static_cast<uint32_t>(end + length));
    file.Write(0, head, sizeof head);
  } catch (...) {
    file.Unlock(kHead);
    throw;
  }
  file.Unlock(kHead);
  journal.previous = end;
}

bool TakesPartInJournal(Interpreter& in, Channel& channel) {
  // 0 means that the channel takes no part, a negative id that this journal has no kOpen entry for
  // it yet.
  if (channel.journalId == 0 || !IsJournalOpen(in)) return false;
  if (channel.journalId < 0) {
    if (channel.SystemFile()) StateOf(in).journal->file.OpenToNoMoreThan(channel.SystemFile());
    AppendToJournal(in, JournalKind::kOpen, channel.path);
    channel.journalId = StateOf(in).journal->previous;
  }
  return true;
}

}  // namespace vlt
