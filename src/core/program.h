// A program in memory: its lines in the order of their numbers, each with its token code and what
// was prepared for running it.
//
// Programs are shared: the cache, several call levels and a running program can all use the same
// one. The state of a single run (variables, open loops) is in Level.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "base/encoding.h"
#include "base/text.h"
#include "core/value.h"

namespace vlt {

class Program;
struct PreparedLine;
struct ExecutedText;

inline constexpr uint32_t kNoName = 0xFFFFFFFF;  // used instead of an index into NameTable
inline constexpr int kLastLine = 64999;          // the highest number of a program line
inline constexpr int kEndLine = 65000;  // the line after the last one, which ends the program

// Token code: line number (two bytes, big-endian), tokens, 255. Number 0 is a line typed at the
// prompt to run at once, or a string that EXECUTE runs.
struct Line {
  std::string code;
  Program* program;
  std::unique_ptr<PreparedLine> prepared;
  std::unique_ptr<ExecutedText> executed;  // only for a string of EXECUTE

  Line(std::string c, Program* p);
  ~Line();
  int Number() const { return static_cast<uint8_t>(code[0]) << 8 | static_cast<uint8_t>(code[1]); }
  const uint8_t* Begin() const { return reinterpret_cast<const uint8_t*>(code.data()); }
  const uint8_t* End() const { return Begin() + code.size(); }  // after the 255
  const uint8_t* FirstToken() const { return Begin() + 2; }
};

// Every variable name in a program has an index. With it, a level finds its variable in a single
// load.
class NameTable {
 public:
  struct Entry {
    Kind kind;
    std::string name;
  };
  uint32_t Index(Kind kind, std::string_view name);
  const Entry& operator[](uint32_t index) const { return entries_[index]; }
  // Needed by every call: a deque would have to compute it.
  size_t Size() const { return indexes_.size(); }

 private:
  std::deque<Entry> entries_;  // references to names stay valid
  std::unordered_map<std::string, uint32_t> indexes_;
};

class Program {
 public:
  Program();
  ~Program();

  // Lines in ascending order; the last one is the end line, numbered 65000.
  const std::vector<std::shared_ptr<Line>>& Lines() const { return lines_; }
  size_t IndexAt(int number) const;  // index of the first line with at least this number
  Line& LineAt(int number) const { return *lines_[IndexAt(number)]; }
  Line* FindExactly(int number) const;
  Line& After(const Line& line) const;  // the end line follows itself
  // Returns the next line with this label after the line number `after`, or else the first one in
  // the program. Null if there is none.
  Line* FindLabel(std::string_view label, int after) const;

  // Stores, replaces or (without statements) deletes a line. Returns false if there was no line to
  // delete.
  bool Store(std::string code);
  void Erase(size_t first, size_t last);         // by index, excluding `last`
  void Replace(std::vector<std::string> codes);  // replaces all lines
  bool IsEmpty() const { return lines_.size() == 1; }
  size_t Size() const;  // in bytes: each line's code plus 4

  // Changes with every edit. References that were resolved in an older edition must be looked up
  // again.
  uint32_t Edition() const { return edition_; }
  // The steps of a line can have direct links to the next line. When lines change, the program
  // clears these links, even those of a replaced line that is still running.
  void StepsAreLinked(Line& line, PreparedLine& prepared);
  void ForgetPlaces();  // also clears them, after steps have been inserted
  // Lines that were removed may still be running. They stay alive until nothing runs any more, and
  // so do lines typed at the prompt.
  void Retire(std::shared_ptr<Line> line) { retired_.push_back(std::move(line)); }
  void ForgetRetiredLines();

  NameTable names;
  std::string name;  // as the caller wrote it
  std::string path;
  bool changed = false;
  bool isProtected = false;  // by a password: it can't be listed
  bool isLocked = false;     // the password wasn't given: it can't be changed or saved
  std::string passwordDigest;
  TextEncoding encoding;        // that of the text file from which it was loaded
  std::string starter;          // "#!...": first line of that file, by which a shell runs it
  std::vector<int> lossyLines;  // lines of that file in which characters became "?"
  bool isUnnumbered = false;    // that file had no line numbers
  uint16_t accessMask = 0;

  // Whether each loop of a kind has exactly one end, in this edition of the program.
  struct LoopEnds {
    uint32_t edition = 0;
    bool areMatched = false;
  };
  std::array<LoopEnds, 7> loopEnds;  // by FrameKind

 private:
  void Changed();
  void ClearLinks();

  std::vector<std::shared_ptr<Line>> lines_;
  std::vector<std::shared_ptr<Line>> retired_;
  uint32_t edition_ = 1;
  std::vector<PreparedLine*> linked_;  // since the last change
  mutable uint32_t labelsEdition_ = 0;
  mutable TextMap<std::vector<size_t>> labels_;  // indexes of their lines
};

}  // namespace vlt
