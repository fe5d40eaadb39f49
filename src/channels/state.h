// What the room keeps for an interpreter.
#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "channels/channels.h"
#include "channels/field_list.h"
#include "channels/half_done.h"
#include "channels/loop_positions.h"
#include "channels/transactions.h"
#include "platform/held_interrupts.h"
#include "platform/ini_file.h"
#include "platform/library.h"

namespace vlt {

class UserLibrary;
struct PictureShelf;
class FieldsInHand;

struct Journal {
  File file;
  uint64_t previous = 0;  // this process's last entry
};

struct Transactions {
  std::vector<std::unique_ptr<TransactionPart>> parts;
  // While one is, Ctrl+C waits: nobody else should have to wait for a person at the prompt.
  std::optional<InterruptsHeldBack> open;
  int owner = 0;               // who has begun it, by his number among the visitors
  bool keepsOthersOut = true;  // as long as nobody has waited too long for its end
  std::vector<int> partners;   // visitors whose own one would be a part of it: they can't end it
  bool keepsOpen = false;      // AUTO OFF: databases never keep a change by themselves
  bool hasWarned = false;
};

// Where changed files are listed; empty for nowhere.
struct UpdateLogs {
  std::string list;  // of all users
  std::string user;  // the user's own, without its date
  std::string file;  // and with it
};

// For SYSTEM_INFO. Blocks are what channels read and write, one for a record.
struct Counters {
  int64_t opens = 0, reads = 0, writes = 0;
  int64_t blocksRead = 0, blocksWritten = 0;
  int64_t readsVerified = 0, readsRepeated = 0;
  int64_t writesVerified = 0, writesRepeated = 0;
  int64_t lockWaits = 0, locksRefused = 0;
};

struct ChannelsState {
  ChannelsState() = default;
  // One after the other: a keyed file that has to wait for its last save looks after the others meanwhile.
  ~ChannelsState() {
    while (!open.empty()) {
      const std::unique_ptr<Channel> last = std::move(open.back());
      open.pop_back();
    }
  }

  bool isEnding = false;  // the interpreter: no program will try again

  // Libraries that serve channels; they outlive them.
  Libraries libraries;
  std::vector<std::weak_ptr<UserLibrary>> userLibraries;

  // By ascending numbers; the terminal is the first.
  std::vector<std::unique_ptr<Channel>> open;
  std::unique_ptr<Channel> ownTerminal;  // while another one has its place
  std::unique_ptr<Channel> dataLines;
  // Closed while a statement may still work on them; freed by the next one.
  std::vector<std::unique_ptr<Channel>> closed;

  uint64_t lastSerial = 0;

  std::vector<int> opening;  // numbers that an OPEN will take when the program it runs has ended

  Request request;                                          // of the running statement
  const Request none;                                       // it begins as a copy of this
  std::vector<Request> outer;                               // of those around it
  std::vector<const Channel*> terminals;                    // channel 0, when each of them was left
  int guards = 0;                                           // RequestGuards among these
  std::vector<std::shared_ptr<StoredFieldList>> textLists;  // compiled at run time, used again
  FieldsInHand* fieldsInHand = nullptr;                     // the innermost ones
  std::vector<int> leftOpen;                                // see CloseLeftOpen
  Deeds deeds;                                              // of the running statement
  uint64_t rollBacks = 0;
  LoopPositions loops;

  // Waits at most that long, without program code, until a busy record of the channel is worth another look. False: only
  // its kind's engine would know. 0: the statement gives up.
  std::function<bool(Channel&, int milliseconds)> waitForTurn;

  std::vector<const ChannelKind*> kinds;

  std::map<std::string, std::shared_ptr<StoredFieldList>> qualifiedLists;  // by name and items

  std::optional<IniFile> settings;         // see DeviceSettings
  std::shared_ptr<PictureShelf> pictures;  // those that FindPicture has shown

  int lastChannel = 0;  // named in a channel clause
  int lastOpened = -1;
  std::string inputOption;  // ATTR=
  int traceOptions = 0;     // see trace.h
  Counters counters;
  std::string record;  // the record that a WRITE builds

  struct LastUsed {
    int channel, opened;
    std::string inputOption;
  };
  std::vector<LastUsed> notes;    // of these, for programs in whose midst something else runs
  Channel* prefixFile = nullptr;  // translates file names
  std::vector<Channel*> lookupFiles;

  Journal journal;
  Transactions transactions;
  UpdateLogs updateLogs;
  bool locksReads = true;  // LOCK OFF: plain reads take no record lock
  std::vector<std::function<void(std::string_view)>> parameterHandlers;
};

inline ChannelsState& StateOf(Interpreter& in) {
  return *in.channelsState;
}

}  // namespace vlt
