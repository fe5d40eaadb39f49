// Lists of changed files, for backups and copies.
//
// One list is a text file for all users: a line with the path of each file that a program has changed. The other
// belongs to one user, and names the files that this user has open and has changed. It lies in a folder as
// user.MMDDhhmmnn.log, is rewritten with every change, and is deleted when it is empty.
#pragma once

#include <string>
#include <string_view>

#include "channels/channel.h"

namespace vlt {

// Where changed files are listed; empty: nowhere
struct UpdateLogs {
  std::string list;  // for all users
  std::string user;  // the user's own, without its date
  std::string file;  // and with it
};

// Call this when a channel changes its file.
void MarkUpdated(Interpreter& in, Channel& channel);
void WriteUpdateLogs(Interpreter& in);
void SetUpdateList(Interpreter& in, std::string_view name);
void SetUpdateFolder(Interpreter& in, std::string_view name);

}  // namespace vlt
