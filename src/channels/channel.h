// An open channel: what all kinds have in common, and the operations that each kind implements. A kind is a class
// derived from Channel (or TextChannel, for those that take text in lines) and a ChannelKind, which describes it
// (channel_kind.h).
//
// What ends ordinary loops is no error: an operation returns kEnd or kNoRecord, and the statement takes the program's
// branch for it. Everything else is raised. An operation that a kind doesn't override raises Error::NotAllowed, unless
// its comment says otherwise.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/mnemonic_code.h"
#include "channels/channel_kind.h"
#include "channels/request.h"
#include "core/interpreter.h"
#include "platform/file.h"

namespace vlt {

// Highest channel number of programs. The interpreter uses the numbers above it.
inline constexpr int kMostChannel = 65000;
inline constexpr int kFileWorkChannel = 65001;  // REFILE, ADD KEY, DROP KEY, ...
inline constexpr int kPrefixFileChannel = 65002;
inline constexpr int kFormerTerminalChannel = 65003;  // while REDIRECT ends
inline constexpr int kFirstLookupChannel = 65100;
inline constexpr int kDataLines = -2;  // those of the program, see DataLines

enum class Answer : uint8_t {
  kDone,
  kEnd,       // of the data: END=, or error 2
  kNoRecord,  // there is no such record, or there is one already: DOM=, or error 11
};

// Keys that the key functions ask for
enum class KeyOf : uint8_t {
  kCurrent,   // KEC( the record last read or written
  kNext,      // KEY(
  kPrevious,  // KEP(
  kFirst,     // KEF(
  kLast,      // KEL(
  kStep,      // KEN( the next; the channel moves there
};

class StoredFieldList;
struct LoopPosition;
struct Picture;
struct Size;

// Description of a file, beyond ChannelData
struct FileFacts {
  int64_t records = 0;      // in use
  int64_t mostRecords = 0;  // 0: any number
  int64_t position = 0;     // of the current record
  int64_t length = 0;       // in bytes, of data in memory and not in a file
  int keySize = 0;          // of the external key, beside the record
  int keys = 0;
  uint8_t flags = 0, options = 0;   // as the file's header has them
  std::string keyTable;             // packed, with its end mark
  size_t keyTableRoom = 0;          // in the header, if that has one of a fixed size
  std::string keyText, optionText;  // as statements write them
};

// Description of a screen or printer
struct DeviceFacts {
  struct Window {
    int number = 0;
    int column = 0, line = 0, width = 0, height = 0;  // on the screen, with its frame
    int innerColumn = 0, innerLine = 0, innerWidth = 0, innerHeight = 0;
    uint16_t switches = 0;
  };
  int columns = 0, lines = 0;
  uint32_t look = 0;  // of what is printed next (drawing/attributes.h)
  // Height of a line, in hundredths of a graphics unit, which is a sixteenth of a column; 0: nothing is drawn there
  int lineUnits = 0;
  std::vector<Window> windows;  // the current one first; empty if there are no windows
};

// Restores a position where a channel stood. Empty if the channel doesn't go back.
using PositionRestorer = std::function<void()>;

// Data of every channel
struct ChannelData {
  int number = -1;
  uint64_t serial = 0;  // never used for another channel
  File file;

  std::string path;         // in full
  std::string typedName;    // as the program gave it
  std::string givenName;    // its last part, always 12 characters
  std::string deviceType;   // from a device link
  std::string openOptions;  // OPT=
  std::string recordName;   // REC=
  int recordSize = 0;       // the longest record that may be written
  int bufferSize = 0;
  int separator = 138;  // ends a field; -1: fields carry their own length
  bool readOnly = false;
  bool mayNotWrite = false;  // read-only because the user has no right to write
  bool writeOnly = false;
  bool exclusive = false;  // nobody else has the file: no record locks are needed
  bool purgedAtOpen = false, forLoad = false;
  bool deviceLink = false;
  bool isAlias = false;          // another number for the terminal
  bool isWaiting = false;        // a statement waits on it, see Waiting
  bool closed = false;           // closed while a statement still works on it
  bool closesAfterWork = false;  // see WorkAndClose
  // The callback that has locked a record (CallbackScheduler::current), and whether that still holds back others
  static constexpr int kNobody = -1;
  int holder = kNobody;
  bool blocksCallbacks = false;
  bool isLockedByCaller = false;  // IsHeldForProgram on the machine that has sent the request
  int32_t owner = 0;              // the object that opened it

  // Keys
  int highestKey = 0;
  bool keyIsApart = false;  // the first key is not a part of the record
  int defaultKey = 0;
  std::vector<std::string> keyNames;  // by number; may be shorter than the number of keys

  // Some fields contain arbitrary bytes, also the separator: see ByteFieldLength.
  bool hasByteFields = false;

  // Field lists: the one that statements without a list use, and those that the file itself offers
  std::shared_ptr<StoredFieldList> fieldList, ownList, otherList, thirdList;

  std::map<uint16_t, MnemonicDefinition> definitions;  // by the mnemonic's code
  const MnemonicDefinition* FindDefinition(uint16_t code) const {
    auto found = definitions.find(code);
    return found == definitions.end() ? nullptr : &found->second;
  }

  // Triggers
  std::string trigger;         // the program; empty: none
  uint32_t missingLabels = 0;  // labels it doesn't have, see trigger.h
  bool inTrigger = false;
  bool closeTriggered = false;

  // Changes by statements of this program
  uint32_t writes = 0, removals = 0;
  // Loops of another machine's program on this channel
  std::vector<std::shared_ptr<LoopPosition>> partnersLoops;
  uint32_t texts = 0;          // changes when a text or a question begins; see TakeBackText
  bool hasMadeRecord = false;  // the last WRITE added a record instead of replacing one

  // Journal and update logs
  int64_t journalId = 0;  // 0: takes no part; -1: not in the journal yet
  bool changed = false;
  bool logged = false;
};

class Channel : public ChannelData {
 public:
  Channel(Interpreter& i, const ChannelKind& k) : in(i), kind(k) {}
  virtual ~Channel();
  Channel(const Channel&) = delete;

  bool Is(const ChannelKind& other) const { return &kind == &other; }

  // Record operations. A string that they return lives until the next operation on the channel.
  virtual Answer Read(const Request& request, std::string_view& record);
  virtual Answer Write(const Request& request, std::string_view record);
  virtual Answer Remove(const Request& request);
  // Returns the length of the field that begins after these bytes of a record, if the field may contain any bytes; 0 if
  // it ends with a separator. Applies to list items without a format of their own.
  virtual size_t ByteFieldLength(std::string_view /*before*/) const { return 0; }

  // Go to the record that the statement names, before its own work begins. A kind that does this as a part of that work
  // overrides them with empty functions.
  virtual Answer MoveToKey(const Request& request);
  virtual Answer MoveToIndex(const Request& request);
  // POSITION=: moves so many records forward, or back, from where a read has left the channel.
  virtual void MoveBy(const Request& request, int records);

  // For retries: a statement that fails may be retried, and must find the channel where it found it the first time
  // (saved_positions.h). MarkPosition is called before the statement moves the channel, and costs nothing. SavePosition
  // returns the function that goes back there, when it is needed; with `anyway`, also if the channel still stands
  // there, since something else may move it now. A kind whose records come only once implements both by a ReplayBuffer.
  // A kind that can't repeat anything doesn't override them: a retry gets the next record.
  virtual void MarkPosition() {}
  virtual PositionRestorer SavePosition(bool /*anyway*/) { return {}; }

  // Returns where the current record stands in the order of a key. For the first key, this identifies the record in its
  // file. Empty if there is no current record or the kind can't tell. The string of the last read stays valid.
  virtual std::string PlaceInKey(int /*key*/) { return {}; }

  virtual Answer Key(const Request& request, KeyOf which, std::string_view& key);
  virtual Answer Index(const Request& request, vlt::Number& index);  // IND(
  // RNO(: by default the index plus 1
  virtual Answer RecordNumber(const Request& request, vlt::Number& number);
  void SetKeyName(int key, std::string_view name);  // for this channel alone
  // Joins the values for the key's segments to one string. By default it raises Error::Key.
  virtual std::string_view JoinKey(int key, const std::vector<std::string_view>& parts);
  // Returns true if a record's key comes after `end` in the order of that key. `end` may lack its last segments.
  virtual bool IsBeyond(int keyNumber, std::string_view key, std::string_view end) const;
  // Returns true if another machine has the records, and keeps the positions of SELECT loops: see
  // LoopPositions::Describe.
  virtual bool HasLoopsElsewhere() const { return false; }
  // If HasLoopsElsewhere: called when the condition or the body of a SELECT loop begins, at the loop's record.
  virtual void BeginAtLoopRecord() {}
  // Returns true if the channel gives no record after Request::lastKey, so that callers needn't check.
  virtual bool StopsAtLastKey() const { return false; }

  // Text output. A kind that neither is a TextChannel nor overrides these takes none (Error::Refused).
  virtual void PutText(std::string_view text);  // including the mnemonics in it
  virtual void Mnemonic(uint16_t code);
  virtual void MoveTo(int column, int line);
  virtual void MoveToColumn(int column);
  virtual int Column() { return 0; }
  virtual int Line() { return 0; }
  // Called when a statement begins to print. Its text may be sent when the statement ends. If the statement fails,
  // TakeBackText removes the text, where that is still possible.
  virtual void BeginText() {}
  virtual void EndText(const Request&) {}
  virtual bool TakeBackText() { return false; }  // returns true if nothing of it is left
  // Called when a question begins. A mnemonic that a text has left unfinished doesn't swallow it.
  virtual void BeginInput() {}
  // Called when an input has ended. Where the input is visible, the next text begins on a new line.
  virtual void EndInput() {}

  virtual FileFacts Facts() { return {}; }
  virtual std::optional<FileInfo> Info() const;  // empty if the channel is no file
  // Returns the statement that creates such a file. Raises Error::FileType if no statement does.
  virtual std::string CreationText() { Refuse(Error::FileType); }
  virtual int64_t MemoryTaken() const { return 0; }  // by data in place of a file
  virtual DeviceFacts AsDevice() { return {}; }
  virtual void Resize(int columns, int lines);  // of a page; 0 keeps its present size
  // Returns the size, in graphics units, of a text in a font (see FONT=), wrapped at a width unless that is 0. Where
  // all characters have the same size, this is the number of characters and of lines.
  virtual Size TextSize(std::string_view text, std::string_view font, int width);
  // Returns an item of FIN( that only this kind has.
  virtual std::optional<std::string> Fact(std::string_view name) {
    return kind.fact ? kind.fact(*this, name) : std::nullopt;
  }
  virtual std::string Fonts(std::string_view /*query*/) { return {}; }  // see drawing/font_list.h
  virtual Picture Shown();  // what was drawn on it; empty if nothing can be
  // Returns the file, for questions about it. The engine of a kind may have the file to itself.
  virtual const File& SystemFile() const { return file; }

  virtual void AttendInput(bool /*on*/) {}  // see ChannelPort

  // Called before every output statement.
  virtual void PrepareOutput() {}
  virtual void Purge(const Request& request);
  // Lets the file take part in the journal from now on, or no longer. Raises Error::FileType if it can't.
  virtual void SetJournaled(bool on);
  // Writes out what is buffered, between statements and before the interpreter waits.
  virtual void Flush() {}
  // Does the same while the program continues to run.
  virtual void FlushIfDue() { Flush(); }
  // Raises what prevents closing the channel now, before anything is given up.
  virtual void CheckClose() {}
  virtual void Close() {}
  // Called when all other channels have been closed. A terminal shows its first window alone then.
  virtual void Reset() {}

  // Returns the greatest length of a key that the statement may name, for messages; 0 if there is no limit.
  virtual size_t LongestKey(const Request&) const { return 0; }

  // Locks the whole file for exclusive use. Returns false if somebody else has it open.
  virtual bool TryLockExclusive();
  virtual void UnlockExclusive();
  virtual void ReleaseRecordLock() {}
  virtual bool HasRecordLock() const { return false; }  // by EXTRACT
  // Whether TRANSACTION RESTORE would undo its changes.
  virtual bool IsInTransaction() const { return false; }

  // Raises an error with a hint: the file's name, and after it the reason.
  [[noreturn]] void RefuseSaying(std::string_view reason, Error error = Error::NotAllowed) const;

  Interpreter& in;
  const ChannelKind& kind;

 protected:
  std::string QuotedName() const;     // the name as the program gave it
  std::string SeparatorText() const;  // ,SEP=...
  [[noreturn]] void Refuse(Error error = Error::NotAllowed) const { RaiseError(in, error); }
};

inline constexpr std::string_view kTakesNoText = "write its records with WRITE, not with PRINT";

// Raises Error::NotAllowed if the channel is read-only.
void RequireWritable(const Channel& channel);

}  // namespace vlt
