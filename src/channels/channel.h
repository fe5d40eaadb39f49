// An open channel: what all kinds have in common, and the operations that each carries out in its
// own way. A kind is a class derived from Channel (or TextChannel, for those that take text in
// lines) and a row that tells the layer of it (channel_kind.h).
//
// What ends ordinary loops is no error: an operation answers kEnd or kNoRecord, and the statement
// takes the program's branch for it. Everything else is raised. What a kind doesn't override is
// refused with Error::NotAllowed.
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

// Channels that programs may number end below these; the interpreter has its own above.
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

// What the key functions ask for.
enum class KeyOf : uint8_t {
  kCurrent,   // KEC( the record last read or written
  kNext,      // KEY(
  kPrevious,  // KEP(
  kFirst,     // KEF(
  kLast,      // KEL(
  kStep,      // KEN( the next, and goes there
};

class StoredFieldList;
struct LoopPosition;
struct Picture;
struct Size;

// What a file tells of itself, beyond what is kept for every channel.
struct FileFacts {
  int64_t records = 0;      // in use
  int64_t mostRecords = 0;  // 0: any number
  int64_t position = 0;     // of the current record
  int64_t length = 0;       // in bytes, of what stands in memory and not in a file
  int keySize = 0;          // of a key beside the record
  int keys = 0;
  uint8_t flags = 0, options = 0;   // as the file's header has them
  std::string keyTable;             // packed, with its end mark
  size_t keyTableRoom = 0;          // in the header, where that has one of a fixed size
  std::string keyText, optionText;  // as statements write them
};

// What a screen or printer tells of itself.
struct DeviceFacts {
  struct Window {
    int number = 0;
    int column = 0, line = 0, width = 0, height = 0;  // on the screen, with its frame
    int innerColumn = 0, innerLine = 0, innerWidth = 0, innerHeight = 0;
    uint16_t switches = 0;
  };
  int columns = 0, lines = 0;
  uint32_t look = 0;  // of what is printed next (drawing/attributes.h)
  // Of a line, in hundredths of a graphics unit, which is a sixteenth of a column; 0: nothing is drawn there.
  int lineUnits = 0;
  std::vector<Window> windows;  // the current one first; none where there are no windows
};

// Leads a channel back to a place where it stood. Empty: it doesn't go back.
using PositionRestorer = std::function<void()>;

// What is kept for every channel.
struct ChannelData {
  int number = -1;
  uint64_t serial = 0;  // no other channel has had it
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
  bool mayNotWrite = false;  // it is only read because its owner allows no more
  bool writeOnly = false;
  bool exclusive = false;  // nobody else has the file: no record locks are needed
  bool purgedAtOpen = false, forLoad = false;
  bool deviceLink = false;
  bool isAlias = false;    // another number for the terminal
  bool isWaiting = false;  // a statement waits on it, see Waiting
  bool closed = false;     // closed while a statement still works on it
  // Who has extracted a record, by his number among the visitors, and whether they stand outside for that.
  static constexpr int kNobody = -1;
  int holder = kNobody;
  bool keepsOthersOut = false;
  bool isLockedByCaller = false;  // he asks, and his program there has the record
  int32_t owner = 0;              // the object that opened it

  // Keys
  int highestKey = 0;
  bool keyIsApart = false;  // the first key is no part of the record
  int defaultKey = 0;
  std::vector<std::string> keyNames;  // by number; may be shorter than the keys are many

  // Some fields have bytes that may be separators, see BytesBehind.
  bool hasByteFields = false;

  // Field lists: the one that statements without a list use, and those that the file itself offers.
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

  // By statements of this program
  uint32_t writes = 0, removals = 0;
  std::vector<std::shared_ptr<LoopPosition>>
      partnersLoops;           // of another machine's program, on this channel
  uint32_t texts = 0;          // begun to print, or to ask for input; see TakeBackText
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

  // Records. A text that an operation gives lives until the next operation on the channel.
  virtual Answer Read(const Request& request, std::string_view& record);
  virtual Answer Write(const Request& request, std::string_view record);
  virtual Answer Remove(const Request& request);
  // So many bytes has the field of a record that begins behind these ones, whatever they are; 0: it ends with a
  // separator. Lists that give it no format of its own go by that.
  virtual size_t BytesBehind(std::string_view /*before*/) const { return 0; }

  // Go to the record that the statement names, before its own work begins. A kind that does so as
  // part of that work leaves them empty.
  virtual Answer MoveToKey(const Request& request);
  virtual Answer MoveToIndex(const Request& request);
  // POSITION=: so many records on, or back, from where a read has left off.
  virtual void MoveBy(const Request& request, int records);

  // A statement that fails may run again, and is to find the channel where it found it the first time
  // (saved_positions.h). Before it moves the channel, that notes its place, at no cost. The way back there is made when
  // it is needed; `anyway`: also while the channel stands there still, since something else may move it now. A kind from
  // which all things come only once leaves these empty.
  virtual void MarkPosition() {}
  virtual PositionRestorer SavePosition(bool /*anyway*/) { return {}; }

  // Where the current record stands in the order of a key; in that of the first key, this identifies the record in its
  // file. Empty if there is no current record or the kind can't tell. The text of the last read stays valid.
  virtual std::string PlaceInKey(int /*key*/) { return {}; }

  virtual Answer Key(const Request& request, KeyOf which, std::string_view& key);
  virtual Answer Index(const Request& request, vlt::Number& index);  // IND(
  // RNO(: the index and 1.
  virtual Answer RecordNumber(const Request& request, vlt::Number& number);
  void SetKeyName(int key, std::string_view name);  // for this channel alone
  // One text made of the values for the key's segments.
  virtual std::string_view JoinKey(int key, const std::vector<std::string_view>& parts);
  // In the order of that key a record's key comes behind `end`, which may leave out its last parts.
  virtual bool IsBeyond(int keyNumber, std::string_view key, std::string_view end) const;
  // Another machine has the records, and keeps the positions of SELECT loops: see LoopPositions::Describe.
  virtual bool HasLoopsElsewhere() const { return false; }
  // It gives no record behind Request::lastKey: nobody need look.
  virtual bool StopsAtLastKey() const { return false; }

  // Text. Without TextChannel a kind takes none (Error::Refused).
  virtual void PutText(std::string_view text);  // with the mnemonics that it carries
  virtual void Mnemonic(uint16_t code);
  virtual void MoveTo(int column, int line);
  virtual void MoveToColumn(int column);
  virtual int Column() const { return 0; }
  virtual int Line() const { return 0; }
  // A statement begins to print. What it has printed may go out when it ends; of one that fails
  // nothing stays, where that can still be helped.
  virtual void BeginText() {}
  virtual void EndText(const Request&) {}
  virtual bool TakeBackText() { return false; }  // whether none of it is there any more
  // A question begins: a mnemonic that a text has left unfinished doesn't swallow it.
  virtual void BeginInput() {}
  // An input has ended: where it can be seen, the next text begins on a new line.
  virtual void EndInput() {}

  virtual FileFacts Facts() { return {}; }
  virtual std::optional<FileInfo> Info() const;  // nothing: it is no file
  // The statement that makes such a file. Error::FileType for what no statement makes.
  virtual std::string CreationText() { Refuse(Error::FileType); }
  virtual int64_t MemoryTaken() const { return 0; }  // by what it keeps in the place of a file
  virtual DeviceFacts AsDevice() { return {}; }
  virtual void Resize(int columns, int lines);  // a page's; 0 keeps what it has
  // In graphics units: of a text in a font (see FONT=), wrapped at a width when that is not 0. Where all letters
  // are alike it is their number, and that of the lines.
  virtual Size TextSize(std::string_view text, std::string_view font, int width);
  // An item of FIN( that only this kind has.
  virtual std::optional<std::string> Fact(std::string_view name) {
    return kind.fact ? kind.fact(*this, name) : std::nullopt;
  }
  virtual std::string Fonts(std::string_view /*query*/) { return {}; }  // see drawing/font_list.h
  virtual Picture Shown();  // what was drawn on it; an empty one where nothing can be
  // For questions about the file. The engine of a kind may keep it to itself.
  virtual const File& SystemFile() const { return file; }

  virtual void AttendInput(bool /*on*/) {}  // see ChannelPort

  // Called before every output statement.
  virtual void PrepareOutput() {}
  virtual void Purge(const Request& request);
  // The file takes part in the journal from now on, or no longer. Error::FileType where it can't.
  virtual void SetJournaled(bool on);
  // Writes out what is held back, between statements and before the interpreter waits.
  virtual void Flush() {}
  // The same while the program runs on.
  virtual void FlushNowAndThen() { Flush(); }
  // Raises what stands against closing it now, before anything is given up.
  virtual void CheckClose() {}
  virtual void Close() {}
  // All other channels were closed: a terminal shows its first window alone.
  virtual void Reset() {}

  // The length of a key that the statement may name, for messages; 0: any.
  virtual size_t LongestKey(const Request&) const { return 0; }

  // Sole use of the whole file. False when somebody else has it open.
  virtual bool TryLockExclusive();
  virtual void Share();
  virtual void ReleaseRecordLock() {}
  virtual bool HoldsRecord() const { return false; }  // by EXTRACT
  virtual bool IsInTransaction() const {
    return false;
  }  // TRANSACTION RESTORE would undo its changes

  // With what is in the way of it, behind the file's name.
  [[noreturn]] void RefuseSaying(std::string_view reason, Error error = Error::NotAllowed) const;

  Interpreter& in;
  const ChannelKind& kind;

 protected:
  std::string QuotedName() const;     // the name as the program gave it
  std::string SeparatorText() const;  // ,SEP=...
  [[noreturn]] void Refuse(Error error = Error::NotAllowed) const { RaiseError(in, error); }
};

inline constexpr std::string_view kTakesNoText = "its records are made by WRITE, not by PRINT";

// Error::NotAllowed for a channel that is only read.
void RequireWritable(const Channel& channel);

}  // namespace vlt
