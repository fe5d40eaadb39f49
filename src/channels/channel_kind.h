// A kind of channel: how OPEN recognises it, and what the statements ask of all kinds alike. To add a kind, define a
// ChannelKind, register it at start-up (AddChannelKind) and derive a class from Channel. A ChannelKind lives as long as
// the program; channels are of the same kind if they refer to the same ChannelKind.
//
// docs/developing.md shows this step by step.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

#include "core/interpreter.h"
#include "platform/file.h"

namespace vlt {

class Channel;
struct ChannelKind;
struct Request;

// Results of an OPEN before the kind takes over
struct Opening {
  const Request& request;
  const ChannelKind* kind = nullptr;
  std::string path;     // the full path of a file, or the whole name if that is no file
  std::string options;  // OPT=, after what the prefix file adds for this name
  File file;            // open, to be moved into the channel; empty if the name is no file
  std::string header;   // the first 256 bytes of a native file
  int separator = 0;    // one that the file itself names takes precedence
  bool readOnly = false;
  bool forLoad = false;
  bool exclusive = false;
  bool purge = false;
  Links links = Links::kFollowed;
};

struct ChannelKind {
  // How OPEN gets here: by the beginning of a name, which is no file then, or by bytes 4 to 7 of a native file. If
  // several beginnings match, the longest one counts.
  std::array<std::string_view, 3> names = {};
  bool (*takesName)(Interpreter& in, std::string_view path) = nullptr;  // further names
  std::string_view mark = {};

  // Returns null if there is nothing of that name here, so that OPEN tries the next place. Returns null and changes the
  // path in `opening` if the name stands for another one. Raises everything else that goes wrong. The caller fills in
  // what all channels have in common.
  std::unique_ptr<Channel> (*open)(Interpreter& in, Opening& opening) = nullptr;

  // For names that are no files; statements handle files themselves. Return false if the next place may have the name.
  // If the function is missing, the name is refused.
  bool (*create)(Interpreter& in, const std::string& path, const ChannelKind& what) = nullptr;
  bool (*erase)(Interpreter& in, const std::string& path) = nullptr;
  bool (*rename)(Interpreter& in, const std::string& path, std::string_view newName) = nullptr;

  // For names of files on another machine: runs the statement there that creates or empties a file. The name stands
  // between `word` and `rest`.
  void (*runThere)(Interpreter& in, std::string_view path, std::string_view word,
                   std::string_view rest) = nullptr;
  // Saves there what was drawn on a channel.
  void (*savePicture)(Interpreter& in, Channel& channel, std::string_view path) = nullptr;

  // Returns a name or an OPT= string as it may be stored and shown: without passwords.
  std::string (*withoutSecrets)(std::string_view text) = nullptr;
  // Returns true if the name chooses a library or program that runs here. A link that other users may write can't lead
  // to such a name.
  bool (*choosesCode)(std::string_view path) = nullptr;

  // Codes of the kind in FIB( and FID(; the second number precedes a path.
  struct {
    uint8_t number = 0, beforePath = 0;
    char letter = 0;
  } code = {};
  // Returns an item of FIN(, whose name may be in any case, or nothing if it is one that every channel has.
  std::optional<std::string> (*fact)(Channel& channel, std::string_view name) = nullptr;

  // Answers FIB( (b) and FIN( (n) with its item, if only another machine knows the answer.
  std::string (*describe)(Channel& channel, char function, std::string_view item) = nullptr;

  // Abilities of the kind, and what it takes in a channel clause
  bool hasKeys = false;             // KNO=, the key functions, BEGIN and END of SELECT
  bool isKeyed = false;             // by the engine for keyed files, in a file or in memory
  bool isForwardOnly = false;       // nothing can be read twice, see replay_buffer.h
  bool countsRecords = false;       // RNO= by a key; for other kinds it is the index plus 1
  bool takesPosition = false;       // POSITION=
  bool takesRecordSize = false;     // RECORD_SIZE= with a name that is no file
  bool takesNegativeIndex = false;  // IND=
  bool takesLongIndex = false;      // IND= beyond 32 bits
  bool takesNegativeSize = false;   // SIZ=
  bool takesTimeLimit = false;      // TIM= in hundredths; for other kinds it is the same as RETRY=
  bool hasLines = false;            // each record is a line of text
  bool isDevice = false;            // with a cursor and a page, and no records to speak of
  bool hasPage = false;             // whose size TERMINAL_SIZE sets
  bool hasAnyLength = false;        // FID( gives no number of records
  bool hasJournal = false;          // its changes can go there, and into the lists of changed files
  bool purgesShared = false;        // PURGE needs no LOCK
  bool unlocksAnyTime = false;      // UNLOCK without LOCK is no error
  bool isDistant = false;           // a server has its records: each look at one is a round trip
  bool isPrivate = false;           // nobody else can reach its records: UNLOCK does nothing
  bool tellsOfInput = false;        // ENABLE EVENT DATA

  std::string Shown(std::string_view text) const;  // see withoutSecrets
  bool IsKeyedFile() const { return isKeyed && !mark.empty(); }
};

void AddChannelKind(Interpreter& in, const ChannelKind& kind);
// Returns the kind of a name that is no file, such as "[odb]...", "*memory*" or "COM1", or null.
const ChannelKind* KindOfName(Interpreter& in, std::string_view path);

// For withoutSecrets: replaces PSWD=..., PWD=... and PASSWORD=..., up to the next semicolon, by ***.
std::string WithoutPasswords(std::string_view text);
std::string StatementWithoutPasswords(std::string_view text);  // a quote mark ends them as well

}  // namespace vlt
