// What the files of this room share.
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
// The DATA lines of the program that runs, as something that statements read: one that fails finds the same items when
// it runs again.
Channel& DataLines(Interpreter& in);
void RenumberDataPlace(Interpreter& in, const std::function<int(int)>& numberOf);
void RegisterTransactionStatements(Interpreter& in);
void RegisterSelectStatements(Interpreter& in);
void EndSelection(SelectionLoop& loop);
void CloseLeftOpen(Interpreter& in);  // the files of SELECTs that have failed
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
// Writes out what the channels hold back. What fails stays, and is told by the next statement that
// writes or closes.
void FlushChannels(Interpreter& in);
void CloseUserChannels(Interpreter& in);
void CloseAllChannels(Interpreter& in);

// While a statement waits on a channel, events run program code. It gets Error::Suspended there
// instead of moving the channel under the statement's feet.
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

// What a statement does on a channel. Code of the program that has run for it, a function among the values or a label of
// the trigger program, would run twice if it began anew when something is busy: then it waits where it is.
template <typename Work>
void RunOrRetryWhileBusy(Interpreter& in, Work work) {
  if (!in.errors.attempt.ranCode) [[likely]]
    return work();
  RetryWhileBusy(in, work);
}

// For as long as the statement works with it.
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

// What the kind of the channel has to give, as long as that takes.
Answer WaitForRecord(Channel& channel, const Request& request, std::string_view& record);
// Records, with the triggers around them. The channel that a request names may be gone afterwards.
Answer ReadRecord(Interpreter& in, const Request& request, std::string_view& record);
Answer WriteRecord(Interpreter& in, const Request& request, Channel& channel,
                   std::string_view record);
Answer RemoveRecord(Interpreter& in, const Request& request);  // without the triggers
std::string KeyInHand(Interpreter& in);  // of the record that the running statement has read
// Called now and then by whoever reads for long: Ctrl-C and its like are served before the statement
// goes on, and the text, as long as it is, must fit into the memory that the program may use.
void CheckLongRead(Interpreter& in, size_t bytes);
// The channel of the running statement; Error::Channel when program code has closed it meanwhile.
Channel& LiveChannel(Interpreter& in, const Request& request);
// Before output: refuses channels that are only to be read.
void PrepareOutput(Channel& channel);

// Opens a file that the interpreter itself reads. Error::FileType when it has no keys.
Channel& OpenKeyedFile(Interpreter& in, int number, std::string_view name, OpenMode mode);

// The field list that the cursor means: behind a colon * ^ or # names one that the file offers,
// else it is the one in use.
std::shared_ptr<StoredFieldList>& ListOfChannel(Interpreter& in, Cursor& c, Channel& channel);

// Gives a field to a variable of either kind; the cursor stands behind the variable.
void StoreField(Interpreter& in, Cursor& c, const Place& place, const Value& field);
// Gives the fields of a record to the variables of a list.
void AssignFields(Interpreter& in, Cursor& c, Request& request, std::string_view record);

// Puts the fields of a list together. `wanted`: of the variables in it only these count, the fields
// of all others stay empty.
void BuildRecord(Interpreter& in, Cursor& c, Request& request, std::string& record,
                 const std::vector<const Variable*>* wanted = nullptr);

// Lists with text to show. The item at the cursor is a mnemonic or a position and nothing else: it
// is carried out.
bool IsWholeItem(const Cursor& c);
bool TakeMnemonic(Interpreter& in, Cursor& c, const Request& request);
// A number without a mask has the place of its sign in front, but not in a prompt.
enum class SignPlace { kKept, kDropped };
void PutValue(Interpreter& in, Cursor& c, const Request& request, const Value& value,
              SignPlace place = SignPlace::kKept);
void PrintFields(Interpreter& in, Cursor& c, Request& request);
void InputFields(Interpreter& in, Cursor& c, bool edit, bool noLineEnds);

// Looks a name up in the prefix file, which must be open.
void TranslateFileName(Interpreter& in, std::string& name, std::string& options);

std::optional<std::string> LookUpText(Interpreter& in, std::string_view key);

}  // namespace vlt
