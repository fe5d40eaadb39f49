// The journal: one file for a process, which records the changes of all files that take part, one after the other and
// by all processes that share it.
//
//   0-3    where the next entry goes
//   4      entries:
//          0      kind, a letter
//          1-3    length of the entry
//          4-7    when, in seconds
//          8-11   the entry before it of the same process; 0: it is the first
//          12-15  the channel: the place of its "o" entry
//          16     the data; for a record of an encrypted file, 16 random bytes and the data encrypted
//                 with them (keyed/common/block_cipher.h)
//
// Numbers are big-endian.
#pragma once

#include <string_view>

#include "channels/channel.h"

namespace vlt {

enum class JournalKind : char {
  kOpen = 'o',     // a channel changes its file for the first time; the path
  kAfter = 'A',    // a record as it was written
  kBefore = 'B',   // a record as it was before
  kRemoved = 'D',  // a record that was removed
  kPurge = 'P',
  kClose = 'c',
  kErase = 'E',  // the file's name
  kBegin = 'O',  // of the journal: its path, the user, the terminal
  kText = 'U',   // a program's own
  kEnd = 'C',
};

struct Journal {
  File file;
  uint64_t previous = 0;  // this process's last entry
};

bool IsJournalOpen(const Interpreter& in);
// Creates a new file. Raises Error::NoFile if it exists already.
void OpenJournal(Interpreter& in, std::string_view name);
void CloseJournal(Interpreter& in);

// Does nothing while no journal is open. Without an id, the entry belongs to the process.
void AppendToJournal(Interpreter& in, JournalKind kind, std::string_view data, int64_t id = 0);

// Call this before a channel changes its file. Returns true if the change must be recorded.
bool TakesPartInJournal(Interpreter& in, Channel& channel);

}  // namespace vlt
