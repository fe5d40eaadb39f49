// What the room keeps for an interpreter.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "channels/channels.h"
#include "channels/driver.h"
#include "channels/field_list.h"

namespace vlt {

struct Journal {
  File file;
  uint64_t previous = 0;  // this process's last entry
};

struct ChannelsState {
  // By ascending numbers; the terminal is the first.
  std::vector<std::unique_ptr<Channel>> open;
  // Closed while a statement may still work on them; freed by the next one.
  std::vector<std::unique_ptr<Channel>> closed;

  Request request;                                          // of the running statement
  std::vector<Request> outer;                               // of those around it
  std::vector<std::shared_ptr<StoredFieldList>> textLists;  // compiled at run time, used again

  std::array<OpenChannelKind, kChannelTypes> kinds = {};

  int lastChannel = 0;  // named in a channel clause
  int lastOpened = -1;
  std::string inputOption;  // ATTR=
  int64_t opens = 0, reads = 0, writes = 0;
  std::string record;  // the record that a WRITE builds

  Journal journal;
  bool logsPending = false;  // some changed file isn't in the update logs yet
  bool locksReads = true;    // LOCK OFF: plain reads take no record lock
};

inline ChannelsState& StateOf(Interpreter& in) {
  return *in.channelsState;
}

}  // namespace vlt
