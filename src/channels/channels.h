// The open channels of an interpreter, and what its rooms do with them beside the statements of
// programs.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "channels/channel.h"

namespace vlt {

// Enters the room's statements, functions and channel kinds, and opens a terminal that shows
// nothing.
void RegisterChannels(Interpreter& in);
// Channel 0, which is always open. Gives back the one before.
std::unique_ptr<Channel> SetTerminal(Interpreter& in, std::unique_ptr<Channel> terminal);

// REDIRECT: an open channel that is a terminal takes the place of channel 0, until the redirection
// ends. It is closed then.
void RedirectTerminal(Interpreter& in, Channel& channel);
void EndRedirection(Interpreter& in);
bool IsRedirected(Interpreter& in);

// Another kind takes over a channel with all that is kept for it.
Channel& ReplaceChannel(Interpreter& in, Channel& channel, std::unique_ptr<Channel> other);

// Null when that number is not open.
Channel* FindChannel(Interpreter& in, int number);
// By its serial number, which no other one ever gets.
Channel* FindSerial(Interpreter& in, uint64_t serial);
// The same with Error::NotAllowed for none, and the terminal for another number of it.
Channel& NeedChannel(Interpreter& in, int number);
// In the order of their numbers; the next one open from that number on, null behind the last.
Channel* ChannelFrom(Interpreter& in, int number);
// No channel has that number, nor will one have it when an OPEN that is under way is done.
bool IsFreeNumber(Interpreter& in, int number);
int LowestFreeNumber(Interpreter& in, int from);
// The highest free number in a range; -1 when there is none.
int FreeChannelNumber(Interpreter& in, int low, int high);
// The highest number of the channels that are closed when the program ends, and of those behind
// them, which stay open.
int MostUserChannel(Interpreter& in);
int MostChannel(Interpreter& in);

// What an OPEN statement can ask for.
struct OpenMode {
  bool readOnly = false;
  bool forLoad = false;
  bool exclusive = false;
  bool purge = false;
  bool anyJournal = false;         // also a file that needs a journal while none is open
  Links links = Links::kFollowed;  // also those that are files; kRefused: Error::Access
};
// Looks for the file and opens it. Error::NoFile when no place has it.
Channel& OpenFile(Interpreter& in, int number, std::string_view name, OpenMode mode = {});
// The same by a request whose OPEN options were read.
Channel& OpenNamed(Interpreter& in, const Request& request, std::string_view name, OpenMode mode);
// By that name OPEN gives the terminal another number.
bool MeansTerminal(Interpreter& in, std::string_view name);
void CloseChannel(Interpreter& in, Channel& channel);
// The same if a trigger program refuses, or a full disk: what the channel has not written is lost then. Returns the first
// error.
std::optional<Error> CloseAnyway(Interpreter& in, Channel& channel);
// REFILE: only what the file is made for stays.
void EmptyFile(Interpreter& in, std::string_view name, OpenMode mode = {});
// A closed one lives on while its statement may work on it, and goes with the next. Whoever runs none calls this.
void FreeClosedChannels(Interpreter& in);

// A record by its key, for the interpreter's own use; nothing when anything stands against it.
std::optional<std::string> ReadByKey(Interpreter& in, Channel& channel, std::string_view key);

// LOCK OFF: plain reads look at records that others hold.
bool ReadsHeedLocks(Interpreter& in);

// A lock that others hold for moments only. False when it was not to be had in that time, or a signal
// waits to be served.
bool LockRegion(Interpreter& in, File& file, const Region& region, int milliseconds);

// Calls back with the name of each system parameter that is set.
void OnParameter(Interpreter& in, std::function<void(std::string_view name)> handler);

// Has the log tell what is done on files; the options stand in trace.h.
void SetTraceOptions(Interpreter& in, int options);

// Keeps the options of the running statement while something else works on a channel.
class RequestGuard {
 public:
  explicit RequestGuard(Interpreter& in);
  ~RequestGuard();
  RequestGuard(const RequestGuard&) = delete;

 private:
  Interpreter& in_;
};

// A function is about to move a channel. Statements say so by themselves.
void BeforeMove(Interpreter& in, Channel& channel);
// The same where the channel stays at its new place: SELECT loops keep theirs.
void KeepLoopPositions(Interpreter& in, Channel& channel);

// Reads a channel clause: (number, options). Without one it means the terminal. The channel is
// open, and stands at the record that KEY= or IND= names, except where the statement is OPEN or
// CLOSE. False when it couldn't go there and the program goes on elsewhere (DOM=, END=): the
// statement ends at once.
bool ReadChannelClause(Interpreter& in, Cursor& c, Token statement);
Request& CurrentRequest(Interpreter& in);
// Behind REC=: the name in front of the names in a list; empty for *.
std::string_view ReadRecordName(Interpreter& in, Cursor& c);
// The key that a number, a name or "#n" means.
int KeyNumber(Interpreter& in, const Channel* channel, const Value& value);

// Takes the program's branch for an answer, or raises its error.
void EndAt(Interpreter& in, Answer answer);

}  // namespace vlt
