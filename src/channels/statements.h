// Shared by the files of this module
#pragma once

#include <utility>

#include "channels/channels.h"
#include "core/waiting.h"

namespace vlt {

void RegisterOpenStatements(Interpreter& in);
void RegisterCloseStatement(Interpreter& in);
void RegisterReadStatements(Interpreter& in);
void RegisterWriteStatements(Interpreter& in);
void RegisterPrintStatements(Interpreter& in);
void RegisterInputStatements(Interpreter& in);
void RegisterCreateStatements(Interpreter& in);
void RegisterFileStatements(Interpreter& in);
void RegisterLockStatements(Interpreter& in);
void RegisterDataStatements(Interpreter& in);
// Returns the DATA lines of the running program, as a channel that statements read: a statement that fails finds the
// same items when it is retried.
Channel& DataLines(Interpreter& in);
void RenumberDataPlace(Interpreter& in, const std::function<int(int)>& numberOf);
void RegisterTransactionStatements(Interpreter& in);
void RegisterSelectStatements(Interpreter& in);
void EndSelection(SelectionLoop& loop);
void CloseLeftOpen(Interpreter& in);  // closes the files of SELECTs that have failed
void RegisterAttributeStatements(Interpreter& in);
void RegisterLookupStatement(Interpreter& in);
void RegisterPrefixFileStatement(Interpreter& in);
void RegisterKeyFunctions(Interpreter& in);
void RegisterLayoutFunctions(Interpreter& in);
void RegisterChannelFunctions(Interpreter& in);
void RegisterFileInformation(Interpreter& in);
void RegisterDumpStatement(Interpreter& in);
void RegisterTemplateFunction(Interpreter& in);
void RegisterKinds(Interpreter& in);

std::string AdviceOnChannel(Interpreter& in, Error error);  // see ChannelPort::AdviceOn

// The list of open channels
void AddChannel(Interpreter& in, std::unique_ptr<Channel> channel);
void RemoveChannel(Interpreter& in, Channel& channel);
std::unique_ptr<Channel> TakeOutChannel(Interpreter& in, Channel& channel);  // it stays open
// Writes out what the channels have buffered. What can't be written stays in the buffer, and the next statement that
// writes or closes reports the error.
void FlushChannels(Interpreter& in);
void CloseUserChannels(Interpreter& in);
void CloseAllChannels(Interpreter& in);

// Marks a channel on which a statement waits. Events run program code meanwhile: it gets Error::Suspended if it uses
// the channel, and can't move it during the statement.
class Waiting {
 public:
  explicit Waiting(Channel& channel)
      : channel_(channel), before_(std::exchange(channel.isWaiting, true)) {}
  ~Waiting() { channel_.isWaiting = before_; }
  Waiting(const Waiting&) = delete;

 private:
  Channel& channel_;
  const bool before_;
};

// Runs the work of a statement on a channel. If something is busy, the whole statement is retried. But program code
// that has run for it, such as a function among its values or a label of the trigger program, would run twice. So after
// such code, only `work` is retried, and the statement waits where it is.
template <typename Work>
void RunOrRetryWhileBusy(Interpreter& in, Work work) {
  if (!in.errors.attempt.ranCode) [[likely]]
    return work();
  RetryWhileBusy(in, work);
}

// Keeps the statement's values at hand while it works with them, in case it is interrupted (SideEffects::KeepValues).
class Holding {
 public:
  Holding(Request& request, const WorkedOut& workedOut) : request_(request), workedOut_(workedOut) {
    request.workedOut = &workedOut_;
  }
  ~Holding() { request_.workedOut = nullptr; }
  Holding(const Holding&) = delete;

 private:
  Request& request_;
  WorkedOut workedOut_;
};

// Reads from the channel itself, however long that takes.
Answer WaitForRecord(Channel& channel, const Request& request, std::string_view& record);
// Read and write records, and run the trigger labels around that. The channel that a request names may be gone
// afterwards.
Answer ReadRecord(Interpreter& in, const Request& request, std::string_view& record);
Answer WriteRecord(Interpreter& in, const Request& request, Channel& channel,
                   std::string_view record);
Answer RemoveRecord(Interpreter& in, const Request& request);  // without the triggers
std::string KeyInHand(Interpreter& in);  // of the record that the running statement has read
// Call this now and then during a long read. Raises Error::Interrupted if Ctrl+C or the like is pending, which is
// served before the statement continues, and Error::MemoryLimit if the string doesn't fit into the memory that the
// program may use.
void CheckLongRead(Interpreter& in, size_t bytes);
// Returns the channel of the running statement. Raises Error::Channel if program code has closed it meanwhile.
Channel& LiveChannel(Interpreter& in, const Request& request);
// Call this before output. Refuses channels that are read-only.
void PrepareOutput(Channel& channel);

// Opens a file that the interpreter itself reads. Raises Error::FileType if it has no keys.
Channel& OpenKeyedFile(Interpreter& in, int number, std::string_view name, OpenMode mode);

// Returns the field list that the cursor means: after a colon, * ^ or # means one that the file offers, otherwise it is
// the one in use.
std::shared_ptr<StoredFieldList>& ListOfChannel(Interpreter& in, Cursor& c, Channel& channel);

// Assigns a field to a variable of either kind.
// Requires: the cursor is after the variable.
void StoreField(Interpreter& in, Cursor& c, const Place& place, const Value& field);
// Assigns the fields of a record to the variables of a list.
void AssignFields(Interpreter& in, Cursor& c, Request& request, std::string_view record);

// Builds a record from the fields of a list. With `wanted`, only these variables are written, and the fields of all
// others stay empty.
void BuildRecord(Interpreter& in, Cursor& c, Request& request, std::string& record,
                 const std::vector<const Variable*>* wanted = nullptr);

// For lists of text to show. If the item at the cursor is only a mnemonic or a position, TakeMnemonic carries it out
// and returns true.
bool IsWholeItem(const Cursor& c);
bool TakeMnemonic(Interpreter& in, Cursor& c, const Request& request);
// A number without a mask begins with a place for its sign, but not in a prompt.
enum class SignPlace { kKept, kDropped };
void PutValue(Interpreter& in, Cursor& c, const Request& request, const Value& value,
              SignPlace place = SignPlace::kKept);
void PrintFields(Interpreter& in, Cursor& c, Request& request);
void InputFields(Interpreter& in, Cursor& c, bool edit, bool noLineEnds);

// Looks a name up in the prefix file.
// Requires: the prefix file is open.
void TranslateFileName(Interpreter& in, std::string& name, std::string& options);

std::optional<std::string> LookUpText(Interpreter& in, std::string_view key);

}  // namespace vlt
