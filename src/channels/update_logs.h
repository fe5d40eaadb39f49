// The lists of changed files, for whoever saves or copies them.
//
// One is a text file of all users: a line with the path of each file that a program has changed.
// The other belongs to one user and names the files that he has open and has changed: it lies in a
// folder as user.MMDDhhmmnn.log, is written anew with every change of the list and goes when that
// is empty.
#pragma once

#include <string>
#include <string_view>

#include "channels/channel.h"

namespace vlt {

// Where changed files are listed; empty for nowhere.
struct UpdateLogs {
  std::string list;  // of all users
  std::string user;  // the user's own, without its date
  std::string file;  // and with it
};

// Notes that a channel's file changes.
void MarkUpdated(Interpreter& in, Channel& channel);
void WriteUpdateLogs(Interpreter& in);
void SetUpdateList(Interpreter& in, std::string_view name);
void SetUpdateFolder(Interpreter& in, std::string_view name);

}  // namespace vlt
