// A program in memory: its lines in the order of their numbers, each with its token code and what
// was prepared from it for running.
//
// Programs are shared: the cache, several call levels and a running program may hold the same one.
// What belongs to one run (variables, open loops) is in Level.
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

inline constexpr uint32_t kNoName = 0xFFFFFFFF;  // in the place of an index of a name
inline constexpr int kLastLine = 64999;          // the highest number of a program line
inline constexpr int kEndLine = 65000;  // the line behind the last one, which ends the program

// Token code: line number (two bytes, high one first), tokens, 255. Number 0 is a line typed to run
// at once, or a text that EXECUTE runs.
struct Line {
  std::string code;
  Program* program;
  std::unique_ptr<PreparedLine> prepared;
  std::unique_ptr<ExecutedText> executed;  // only with such a text

  Line(std::string c, Program* p);
  ~Line();
  int Number() const { return static_cast<uint8_t>(code[0]) << 8 | static_cast<uint8_t>(code[1]); }
  const uint8_t* Begin() const { return reinterpret_cast<const uint8_t*>(code.data()); }
  const uint8_t* End() const { return Begin() + code.size(); }  // behind the 255
  const uint8_t* FirstToken() const { return Begin() + 2; }
};

// Every variable name in a program has an index. A level finds its variable for it in one load.
class NameTable {
 public:
  struct Entry {
    Kind kind;
    std::string name;
  };
  uint32_t Index(Kind kind, std::string_view name);
  const Entry& operator[](uint32_t index) const { return entries_[index]; }
  size_t Size() const { return indexes_.size(); }  // every call asks: a deque would have to count

 private:
  std::deque<Entry> entries_;  // names stay where they are
  std::unordered_map<std::string, uint32_t> indexes_;
};

class Program {
 public:
  Program();
  ~Program();

  // Lines in ascending order; the last one is the end line, numbered 65000.
  const std::vector<std::shared_ptr<Line>>& Lines() const { return lines_; }
  size_t IndexAt(int number) const;  // the first line numbered at least this
  Line& LineAt(int number) const { return *lines_[IndexAt(number)]; }
  Line* FindExactly(int number) const;
  Line& After(const Line& line) const;  // the end line follows itself
  // From the line behind `after` on, around.
  Line* FindLabel(std::string_view label, int after) const;

  // Stores, replaces or (without statements) deletes a line. False when a delete found none.
  bool Store(std::string code);
  void Erase(size_t first, size_t last);         // by index, last not included
  void Replace(std::vector<std::string> codes);  // the whole text
  bool IsEmpty() const { return lines_.size() == 1; }
  size_t Size() const;  // bytes: each line's code and 4

  // Changes with every edit. What was resolved against an older edition must be looked up again.
  uint32_t Edition() const { return edition_; }
  // The steps of a line may lead straight into the next line. When lines change, the program clears these links, also
  // those of a replaced line that still runs.
  void StepsAreLinked(Line& line, PreparedLine& prepared);
  void ForgetPlaces();  // the same after steps have been put in between
  // Lines taken out while they may still run stay alive until nothing runs any more, and so do those
  // typed at the prompt.
  void Retire(std::shared_ptr<Line> line) { retired_.push_back(std::move(line)); }
  void ForgetRetiredLines();

  NameTable names;
  std::string name;  // as the caller wrote it
  std::string path;
  bool changed = false;
  bool isProtected = false;  // by a password: not to be listed
  bool isLocked = false;     // and the password has not been given: not to be changed or saved
  std::string passwordDigest;
  TextEncoding encoding;        // of the text file that it came from
  std::string starter;          // "#!...": the first line of that file, by which a shell runs it
  std::vector<int> lossyLines;  // of that file: characters in them became "?"
  bool isUnnumbered = false;    // which had no line numbers
  uint16_t accessMask = 0;

  // Whether each loop of a kind has one end, in this edition of the program.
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
  mutable TextMap<std::vector<size_t>> labels_;  // their lines
};

}  // namespace vlt
