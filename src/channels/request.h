// What a channel statement asks for: the options of its channel clause, read before its work
// begins.
//
// Texts are views and live until the end of the statement.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string_view>

#include "core/cursor.h"
#include "core/token.h"

namespace vlt {

class Channel;
struct SelectionLoop;
struct Step;

// How the statement names its record.
enum class RecordBy : uint8_t {
  kOrder,   // the next one, or the one that is current
  kKey,     // KEY=
  kIndex,   // IND=, and RNO= on channels that don't count their records by a key
  kNumber,  // RNO=, from 1 in the order of a key
};

// What INPUT wants from a terminal for the variable in hand.
struct WantedInput {
  bool isNumber : 1 = false;
  bool isOffered : 1 = false;   // its value is there to be edited
  bool offerTaken : 1 = false;  // the answer: by a mere Enter
  uint16_t limit = 0;           // the longest text; 0: any
  uint16_t room = 0;  // what the variable has, where its length is fixed: terminals take no more
  std::string_view mask;
  std::string_view present;  // the text to edit, or what it may have printed there
};

// What OPEN can ask for. Others use a list that is given.
struct OpenOptions {
  enum class Layout : uint8_t { kNone, kGiven, kOwn, kOther };  // IOL=, IOL=*, IOL=^

  Layout layout = Layout::kNone;
  int recordSize = 0;            // RECORD_SIZE=
  std::string_view layoutItems;  // of kGiven
  std::string_view options;      // OPT=
};

// How a statement waits for what others keep for themselves: records, or a whole file.
struct BusyWait {
  int seconds = 0;
  bool isGiven = false;  // by RETRY= or TIM=, not by the parameter WT
};

// Where the program goes on.
struct Branches {
  LineReference missing;  // DOM=
  LineReference end;      // END=
  LineReference busy;     // BUSY=
  LineReference noKey;    // EMPTY=
};

// What the statement has worked out before it waits for others, besides its clause. When it is interrupted there, it goes
// on with that.
struct WorkedOut {
  std::string_view value;   // the record, or the name of a file,
  std::string_view record;  // and what the label PRE_WRITE has made of that
  const std::shared_ptr<SelectionLoop>* selection = nullptr;  // of SELECT
};

// Every call of a method sets one aside. Its members are packed, so that a copy takes a few moves and no loop.
struct Request {
  Channel* channel = nullptr;  // null: an OPEN or CLOSE names a channel that is not open
  int number = 0;
  Token statement = Token::None;  // tells READ, FIND, EXTRACT, INSERT ... apart

  RecordBy by = RecordBy::kOrder;
  bool isBegin = false;      // SELECT ... BEGIN: that key, or else the first one behind it
  std::string_view key;      // KEY=, its parts joined
  std::string_view lastKey;  // SELECT ... END: no record behind it is wanted, see IsBeyond
  int64_t index = 0;         // IND= from 0, RNO= from 1 with kNumber
  int keyNumber = -1;        // KNO=; -1: the channel's own
  int position = 1;          // POSITION=: records to go on after the read, itself included
  bool wholeRecord = false;  // RECORD
  bool keepLock = false;     // WRITE LOCK: the record stays locked
  bool hasErr = false;       // ERR=, which the core reads
  bool isLabelOver = false;  // the trigger program has had its say before the work

  static constexpr int kNoSeparator = -2;  // fields stand side by side
  int separator = -1;                      // ends a field; -1: fields carry their own length
  std::string_view recordName;             // REC=: a list item A means the variable name.A
  std::string_view table;  // TBL=: translates what is read or written; see TranslateBytes

  int size = 0;        // BSZ= and SIZ=
  int timeLimit = -1;  // TIM= of terminals, devices and networks, in hundredths
  BusyWait busy;
  Branches branch;

  WantedInput input;
  // The longest text that a terminal takes; 0: any.
  int LongestLine() const {
    const int asked = input.limit ? input.limit : std::max(0, size), room = input.room;
    return asked && room ? std::min(asked, room) : std::max(asked, room);
  }
  OpenOptions open;

  const Step* step = nullptr;  // the statement that all this belongs to
  uint32_t behind = 0;         // the clause, in its line
  uint32_t loop = 0;           // LoopPosition::number of the SELECT that reads; 0: a statement does
  WorkedOut* workedOut = nullptr;
};
static_assert(sizeof(Request) <= 256);

}  // namespace vlt
