// A request to a channel: the options of a statement's channel clause, read before the statement's work begins.
//
// Strings are views, and live until the end of the statement.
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

// How the statement names its record
enum class RecordBy : uint8_t {
  kOrder,   // the next record, or the current one
  kKey,     // KEY=
  kIndex,   // IND=, and RNO= on channels that don't count their records by a key
  kNumber,  // RNO=, from 1 in the order of a key
};

// Request of INPUT to a terminal, for the current variable
struct WantedInput {
  bool isNumber : 1 = false;
  bool isOffered : 1 = false;   // the variable's value may be edited
  bool offerTaken : 1 = false;  // the answer: the user has only pressed Enter
  uint16_t limit = 0;           // the greatest length; 0: any
  uint16_t room = 0;            // length of the variable if that is fixed: terminals take no more
  std::string_view mask;
  std::string_view present;  // the string to edit, or what may have been printed there
};

// Options of OPEN. Of these, other statements use only a list that IOL= gives.
struct OpenOptions {
  enum class Layout : uint8_t { kNone, kGiven, kOwn, kOther };  // IOL=, IOL=*, IOL=^

  Layout layout = Layout::kNone;
  int recordSize = 0;            // RECORD_SIZE=
  std::string_view layoutItems;  // of kGiven
  std::string_view options;      // OPT=
};

// How long a statement waits for what others have locked: records, or a whole file
struct BusyWait {
  int seconds = 0;
  bool isGiven = false;  // by RETRY= or TIM=, not by the parameter WT
};

// Where the program continues
struct Branches {
  LineReference missing;  // DOM=
  LineReference end;      // END=
  LineReference busy;     // BUSY=
  LineReference noKey;    // EMPTY=
};

// Values that the statement has evaluated before it waits for others, besides its clause. If it is interrupted while it
// waits, it continues with these values.
struct WorkedOut {
  std::string_view value;   // the record, or the name of a file,
  std::string_view record;  // and the same after the label PRE_WRITE
  const std::shared_ptr<SelectionLoop>* selection = nullptr;  // of SELECT
};

// Each call of a method saves one. The members are packed, so that a copy takes a few moves and no loop.
struct Request {
  Channel* channel = nullptr;  // null: an OPEN or CLOSE names a channel that is not open
  int number = 0;
  Token statement = Token::None;  // distinguishes READ, FIND, EXTRACT, INSERT ...

  RecordBy by = RecordBy::kOrder;
  bool isBegin = false;      // SELECT ... BEGIN: that key, or else the first one after it
  std::string_view key;      // KEY=, its segments joined
  std::string_view lastKey;  // SELECT ... END: no record after it is wanted, see IsBeyond
  int64_t index = 0;         // IND= from 0, RNO= from 1 with kNumber
  int keyNumber = -1;        // KNO=; -1: the channel's own
  int position = 1;          // POSITION=: records to move on, including the one read
  bool wholeRecord = false;  // RECORD
  bool keepLock = false;     // WRITE LOCK: the record stays locked
  bool hasErr = false;       // ERR=, which the core reads
  bool isLabelOver = false;  // the trigger label before the work has run

  static constexpr int kNoSeparator = -2;  // nothing separates the fields
  int separator = -1;                      // ends a field; -1: fields carry their own length
  std::string_view recordName;             // REC=: a list item A means the variable name.A
  std::string_view table;  // TBL=: translates what is read or written; see TranslateBytes

  int size = 0;        // BSZ= and SIZ=
  int timeLimit = -1;  // TIM= of terminals, devices and networks, in hundredths
  BusyWait busy;
  Branches branch;

  WantedInput input;
  // Returns the greatest length of a string that a terminal takes; 0: any.
  int LongestLine() const {
    const int asked = input.limit ? input.limit : std::max(0, size), room = input.room;
    return asked && room ? std::min(asked, room) : std::max(asked, room);
  }
  OpenOptions open;

  const Step* step = nullptr;  // the statement that all this belongs to
  uint32_t behind = 0;         // end of the clause, in its line
  uint32_t loop = 0;           // LoopPosition::number of the SELECT that reads; 0 for a statement
  WorkedOut* workedOut = nullptr;
};
static_assert(sizeof(Request) <= 256);

}  // namespace vlt
