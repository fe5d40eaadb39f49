// The open channels of an interpreter, and what other modules do with them.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "channels/channel.h"
#include "core/callable.h"

namespace vlt {

// Registers the module's statements, functions and channel kinds, and opens a terminal that shows nothing.
void RegisterChannels(Interpreter& in);
// Sets channel 0, which is always open. Returns the one before.
std::unique_ptr<Channel> SetTerminal(Interpreter& in, std::unique_ptr<Channel> terminal);

// REDIRECT: an open channel that is a terminal replaces channel 0 until the redirection ends. It is closed then.
void RedirectTerminal(Interpreter& in, Channel& channel);
void EndRedirection(Interpreter& in);
bool IsRedirected(Interpreter& in);

// Replaces a channel by one of another kind, which takes over its ChannelData, but gets a new serial.
Channel& ReplaceChannel(Interpreter& in, Channel& channel, std::unique_ptr<Channel> other);

// Returns null if no channel with that number is open.
Channel* FindChannel(Interpreter& in, int number);
// Finds a channel by its serial, which no other channel ever gets.
Channel* FindSerial(Interpreter& in, uint64_t serial);
// Does the same as FindChannel, but raises Error::NotAllowed if there is none, and returns the terminal for an alias of
// it.
Channel& NeedChannel(Interpreter& in, int number);
// Returns the open channel with the lowest number from `number` on, or null.
Channel* ChannelFrom(Interpreter& in, int number);
// Returns true if no channel has that number, nor will have it when an OPEN that is in progress ends.
bool IsFreeNumber(Interpreter& in, int number);
int LowestFreeNumber(Interpreter& in, int from);
// Returns the highest free number in a range, or -1 if there is none.
int FreeChannelNumber(Interpreter& in, int low, int high);
// The highest number of the channels that are closed when the program ends, and of those after them, which stay open
int MostUserChannel(Interpreter& in);
int MostChannel(Interpreter& in);

// How a file is opened
struct OpenMode {
  bool readOnly = false;
  bool forLoad = false;
  bool exclusive = false;
  bool purge = false;
  bool anyJournal = false;         // also a file that needs a journal while none is open
  Links links = Links::kFollowed;  // symbolic ones and link files; kRefused: Error::Access
};
// Looks for the file and opens it. Raises Error::NoFile if no place has it.
Channel& OpenFile(Interpreter& in, int number, std::string_view name, OpenMode mode = {});
// Does the same for a request whose OPEN options have been read.
Channel& OpenNamed(Interpreter& in, const Request& request, std::string_view name, OpenMode mode);
// Returns true if OPEN with this name gives the terminal another number.
bool MeansTerminal(Interpreter& in, std::string_view name);
void CloseChannel(Interpreter& in, Channel& channel);
// Closes the channel also if a trigger program refuses or the disk is full: then what the channel has not written is
// lost. Returns the first error.
std::optional<Error> CloseAnyway(Interpreter& in, Channel& channel);
// Runs `work` on a channel that was opened only for it, then closes the channel. If either fails, raises the first error;
// the channel is closed in any case.
void WorkAndClose(Interpreter& in, Channel& channel, Callable work);
// REFILE: removes everything but the file's definition.
void EmptyFile(Interpreter& in, std::string_view name, OpenMode mode = {});
// Frees closed channels. They stay in memory while their statement may work on them, and the next statement frees them.
// Code that runs no statements calls this.
void FreeClosedChannels(Interpreter& in);

// Reads a record by its key, for the interpreter's own use. Returns nothing on any error.
std::optional<std::string> ReadByKey(Interpreter& in, Channel& channel, std::string_view key);

// Returns false after LOCK OFF: then plain reads also get records that others have locked.
bool ReadsHeedLocks(Interpreter& in);

// Takes a lock that others hold for moments only. Returns false on a timeout, or when a signal is pending.
bool LockRegion(Interpreter& in, File& file, const Region& region, int milliseconds);

// Calls the handler with the name of each system parameter that is set.
void OnParameter(Interpreter& in, std::function<void(std::string_view name)> handler);

// Sets what the log tells about the use of files. trace.h has the options.
void SetTraceOptions(Interpreter& in, int options);

// Saves the options of the running statement while something else works on a channel.
class RequestGuard {
 public:
  explicit RequestGuard(Interpreter& in);
  ~RequestGuard();
  RequestGuard(const RequestGuard&) = delete;

 private:
  Interpreter& in_;
};

// Call this before a function moves a channel. Statements do so by themselves.
void BeforeMove(Interpreter& in, Channel& channel);
// Call this as well if the channel stays at its new position: SELECT loops keep theirs.
void KeepLoopPositions(Interpreter& in, Channel& channel);

// Reads a channel clause: (number, options). Without one, it selects the terminal. Afterwards, the channel is open,
// and stands at the record that KEY= or IND= names, unless the statement is OPEN or CLOSE. Returns false if the channel
// couldn't go there and the program continues elsewhere (DOM=, END=): the statement ends at once.
bool ReadChannelClause(Interpreter& in, Cursor& c, Token statement);
Request& CurrentRequest(Interpreter& in);
// After REC=: returns the name that precedes the names in a list, or an empty string for *.
std::string_view ReadRecordName(Interpreter& in, Cursor& c);
// Returns the number of the key that a number, a name or "#n" means.
int KeyNumber(Interpreter& in, const Channel* channel, const Value& value);

// Takes the program's branch for an answer, or raises its error.
void EndAt(Interpreter& in, Answer answer);

}  // namespace vlt
