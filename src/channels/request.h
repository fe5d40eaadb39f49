// What a channel statement asks for: the options of its channel clause, read before its work
// begins.
//
// Texts are views and live until the end of the statement.
#pragma once

#include <cstdint>
#include <string_view>

#include "core/cursor.h"
#include "core/token.h"

namespace vlt {

class Channel;
struct Step;

// How the statement names its record.
enum class RecordBy : uint8_t {
  kOrder,   // the next one, or the one that is current
  kKey,     // KEY=
  kIndex,   // IND=, and RNO= on channels that don't count their records by a key
  kNumber,  // RNO=, from 1 in the order of a key
};

struct Request {
  Channel* channel = nullptr;  // null: an OPEN or CLOSE names a channel that is not open
  int number = 0;
  Token statement =
      Token::None;  // the kinds of channels tell READ, FIND, EXTRACT, INSERT ... apart by it

  RecordBy by = RecordBy::kOrder;
  std::string_view key;      // KEY=, its parts joined
  int64_t index = 0;         // IND= from 0, RNO= from 1 with kNumber
  int keyNumber = -1;        // KNO=; -1: the channel's own
  std::string_view lastKey;  // SELECT ... END: no record behind it is wanted, see IsBeyond
  bool isBegin = false;      // SELECT ... BEGIN: that key, or else the first one behind it
  int position = 1;          // POSITION=: records to go on after the read, itself included
  bool wholeRecord = false;  // RECORD
  bool keepLock = false;     // WRITE LOCK: the record stays locked

  static constexpr int kNoSeparator = -2;  // fields stand side by side
  int separator = -1;                      // ends a field; -1: fields carry their own length
  std::string_view recordName;             // REC=: a list item A means the variable name.A
  std::string_view table;  // TBL=: translates what is read or written; see TranslateBytes

  int size = 0;              // BSZ= and SIZ=
  int retries = 0;           // how often a busy record is tried again, a second apart
  bool setsRetries = false;  // by RETRY= or TIM=, not by the parameter WT
  int tries = 0;             // so often it was busy
  bool runsAgain = false;    // for that reason, as soon as it has ended
  int64_t waitsSince = 0;    // for a file that others keep for themselves; 0: not yet
  int timeLimit = -1;        // TIM= of terminals, devices and networks, in hundredths
  int inputLimit = 0;        // longest input

  // What INPUT wants from a terminal for the variable in hand.
  std::string_view inputMask;
  bool inputNumber = false;
  std::string_view inputOffer;  // a text to edit
  bool offerTaken = false;      // the answer: by a mere Enter

  // OPEN
  enum class Layout : uint8_t { kNone, kGiven, kOwn, kOther };  // IOL=, IOL=*, IOL=^
  Layout layout = Layout::kNone;
  std::string_view layoutItems;
  int recordSize = 0;        // RECORD_SIZE=
  int buffers = 0;           // BUFFERS=
  std::string_view options;  // OPT=

  // Where the program goes on. An ERR= is the core's.
  bool hasErr = false;
  LineReference missing;       // DOM=
  LineReference end;           // END=
  LineReference busy;          // BUSY=
  LineReference noKey;         // EMPTY=
  const Step* step = nullptr;  // the statement that all this belongs to
};

}  // namespace vlt
