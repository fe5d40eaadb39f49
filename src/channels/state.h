// State of the module for one interpreter
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "channels/channels.h"
#include "platform/ini_file.h"
#include "platform/library.h"

namespace vlt {

class SideEffects;
class RecordFieldScope;
class LoopPositions;
class SavedPositions;
class UserLibrary;
struct Journal;
struct PictureCache;
struct Transactions;
struct UpdateLogs;

// For SYSTEM_INFO. Blocks are what channels read and write: one for each record.
struct Counters {
  int64_t opens = 0, reads = 0, writes = 0;
  int64_t blocksRead = 0, blocksWritten = 0;
  int64_t readsVerified = 0, readsRepeated = 0;
  int64_t writesVerified = 0, writesRepeated = 0;
  int64_t lockWaits = 0, locksRefused = 0;
};

// For system variables such as LFO
struct LastUsed {
  int channel = 0;  // named in a channel clause
  int opened = -1;
  std::string inputOption;  // ATTR=
};

struct ChannelsState {
  ChannelsState();
  ~ChannelsState();

  bool isEnding = false;  // the interpreter is ending: no program will try again

  // Libraries that serve channels, and outlive them
  Libraries libraries;
  std::vector<std::weak_ptr<UserLibrary>> userLibraries;

  // In ascending order of their numbers; the terminal is the first.
  std::vector<std::unique_ptr<Channel>> open;
  std::unique_ptr<Channel> ownTerminal;  // while another channel replaces it
  std::unique_ptr<Channel> dataLines;
  // Closed while a statement may still work on them; the next statement frees them.
  std::vector<std::unique_ptr<Channel>> closed;

  uint64_t lastSerial = 0;

  std::vector<int> opening;  // numbers that an OPEN will take when the program it runs has ended

  Request request;                                          // of the running statement
  const Request none;                                       // each request begins as a copy of this
  std::vector<Request> outer;                               // of the statements around it
  std::vector<const Channel*> terminals;                    // channel 0 as each of them left it
  int guards = 0;                                           // number of RequestGuards among these
  std::vector<std::shared_ptr<StoredFieldList>> textLists;  // compiled at run time, and reused
  RecordFieldScope* fieldsInHand = nullptr;                 // the innermost scope
  std::vector<int> leftOpen;                                // see CloseLeftOpen
  const std::unique_ptr<SideEffects> sideEffects;           // of the running statement
  const std::unique_ptr<SavedPositions> positions;          // to which a retry of it goes back
  uint64_t rollBacks = 0;
  const std::unique_ptr<LoopPositions> loops;

  // Waits at most that long, without running program code, until it is worth trying again to get a busy record of the
  // channel. Returns false if it can't tell for this channel. With 0 milliseconds, the statement stops waiting.
  std::function<bool(Channel&, int milliseconds)> waitForTurn;

  std::vector<const ChannelKind*> kinds;

  std::map<std::string, std::shared_ptr<StoredFieldList>> qualifiedLists;  // by name and items

  std::optional<IniFile> settings;         // see DeviceSettings
  std::shared_ptr<PictureCache> pictures;  // those that FindPicture has shown

  LastUsed last;
  std::vector<LastUsed> notes;  // to restore `last` after an event or another inner run
  int traceOptions = 0;         // see trace.h
  Counters counters;
  std::string record;  // the record that a WRITE builds

  Channel* prefixFile = nullptr;  // translates file names
  std::vector<Channel*> lookupFiles;

  const std::unique_ptr<Journal> journal;
  const std::unique_ptr<Transactions> transactions;
  const std::unique_ptr<UpdateLogs> updateLogs;
  bool locksReads = true;  // LOCK OFF: plain reads take no record lock
  std::vector<std::function<void(std::string_view)>> parameterHandlers;
};

inline ChannelsState& StateOf(Interpreter& in) {
  return *in.channelsState;
}

}  // namespace vlt
