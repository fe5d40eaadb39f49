// What the layer must know of a kind of channel before one is open, and what its statements ask of
// all kinds alike. Whoever brings a kind defines one row, enters it at start-up (AddChannelKind) and
// derives a class from Channel. Rows live as long as the program; a channel is of a kind when it
// refers to that row.
//
// docs/developing.md shows the way step by step.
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

// What an OPEN has found out before the kind takes over.
struct Opening {
  const Request& request;
  const ChannelKind* kind = nullptr;
  std::string path;     // the file in full, or the whole name of what is no file
  std::string options;  // OPT=, behind what the prefix file adds for this name
  File file;            // open; to be moved into the channel. What is no file has none
  std::string header;   // the first 256 bytes of a native file
  int separator = 0;    // what the file itself says counts more
  bool readOnly = false;
  bool forLoad = false;
  bool exclusive = false;
  bool purge = false;
  Links links = Links::kFollowed;
};

struct ChannelKind {
  // How an OPEN gets here: by what a name begins with, which then stands for no file, or by bytes 4
  // to 7 of a native file. Of several beginnings the longest counts.
  std::array<std::string_view, 3> names = {};
  bool (*takesName)(Interpreter& in, std::string_view path) = nullptr;  // names beside these
  std::string_view mark = {};

  // Null when there is nothing of that name here: it is looked for in the next place. Null with
  // another path in `opening`: the name stands for that one. Raises whatever else goes wrong; the
  // layer fills in what is common to all channels.
  std::unique_ptr<Channel> (*open)(Interpreter& in, Opening& opening) = nullptr;

  // For names only; of files the layer sees to these. False: the next place may have it. A kind
  // without them refuses the name.
  bool (*create)(Interpreter& in, const std::string& path, const ChannelKind& what) = nullptr;
  bool (*erase)(Interpreter& in, const std::string& path) = nullptr;
  bool (*rename)(Interpreter& in, const std::string& path, std::string_view newName) = nullptr;

  // For names of another machine's files: runs the statement there that makes or empties one. The name stands
  // between the word and the rest.
  void (*runThere)(Interpreter& in, std::string_view path, std::string_view word,
                   std::string_view rest) = nullptr;
  // Keeps there what was drawn on a channel.
  void (*savePicture)(Interpreter& in, Channel& channel, std::string_view path) = nullptr;

  // A name or an OPT= text as it may be kept and shown: without passwords.
  std::string (*withoutSecrets)(std::string_view text) = nullptr;

  // How FIB( and FID( call the kind; the second number stands in front of a path.
  struct {
    uint8_t number = 0, beforePath = 0;
    char letter = 0;
  } code = {};
  // An item of FIN(, whose name may be in any case. Nothing: it is one that every channel has.
  std::optional<std::string> (*fact)(Channel& channel, std::string_view name) = nullptr;

  // FIB( (b) and FIN( (n) with its item, where only another machine knows them.
  std::string (*describe)(Channel& channel, char function, std::string_view item) = nullptr;

  // What it can do, and what it takes in a channel clause
  bool hasKeys = false;             // KNO=, the key functions, BEGIN and END of SELECT
  bool isKeyed = false;             // by the engine for keyed files, in a file or in memory
  bool isForwardOnly = false;       // what is read of it, see replay_buffer.h
  bool countsRecords = false;       // RNO= by a key; elsewhere it is the index and 1
  bool takesPosition = false;       // POSITION=
  bool takesRecordSize = false;     // RECORD_SIZE= with a name that stands for no file
  bool takesNegativeIndex = false;  // IND=
  bool takesLongIndex = false;      // IND= beyond 32 bits
  bool takesNegativeSize = false;   // SIZ=
  bool takesTimeLimit = false;      // TIM= in hundredths; elsewhere it counts tries
  bool hasLines = false;            // each record is a line of text
  bool isDevice = false;            // with a cursor and a page, and no records to speak of
  bool hasPage = false;             // whose size TERMINAL_SIZE sets
  bool hasAnyLength = false;        // FID( gives no number of records
  bool hasJournal = false;          // its changes can go there, and into the lists of changed files
  bool purgesShared = false;        // PURGE needs no LOCK
  bool unlocksAnyTime = false;      // UNLOCK without LOCK is no error of the layer's
  bool isDistant = false;           // a server has its records: each look at one is a journey
  bool isPrivate = false;           // nobody else can reach its records: UNLOCK does nothing
  bool tellsOfInput = false;        // ENABLE EVENT DATA

  std::string Shown(std::string_view text) const;  // see withoutSecrets
  bool IsKeyedFile() const { return isKeyed && !mark.empty(); }
};

void AddChannelKind(Interpreter& in, const ChannelKind& kind);
// The kind of a name that stands for no file, such as "[odb]...", "*memory*" or "COM1".
const ChannelKind* KindOfName(Interpreter& in, std::string_view path);

// For withoutSecrets: PSWD=..., PWD=... and PASSWORD=... up to the next semicolon become ***.
std::string WithoutPasswords(std::string_view text);
std::string StatementWithoutPasswords(std::string_view text);  // a quote mark ends them as well

}  // namespace vlt
