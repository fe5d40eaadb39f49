// Programs in memory, found by the path of their file.
//
// A program that runs, or is resident, is never read again; of the others the "PC" most recent
// ones. That is the rule programs can see. Further ones are kept as well, but only as long as their
// file is provably the same, which makes a repeated call fast and changes nothing else.
#pragma once

#include <list>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "core/interpreter.h"
#include "platform/folder.h"

namespace vlt {

// What a file was when it was read.
class FileState {
 public:
  FileState() = default;
  explicit FileState(const FileInfo& info);
  // Provably: two changes within one tick of the system's clock would look like one.
  bool IsStill(const FileInfo& now) const { return version_ == now.version && file_ == now.id; }

 private:
  FileId file_;
  uint64_t version_ = 0;  // 0 when it was too young to tell a further change
};

struct LoadedProgram {
  std::string path;
  std::shared_ptr<Program> program;
  int id = 0;
  bool isListed = false;  // in the cache
  bool isText = false;    // read anew whenever it has changed, also while it runs
  bool isResident = false;
  bool isStale = false;         // no longer found by its path
  bool isOnlyRetained = false;  // good only while the file is as it was

  FileState file;
  size_t fileHash = 0;                              // of its bytes, whose time any copy changes
  std::vector<std::unique_ptr<Level>> spareLevels;  // with their variables in place, all empty
};
using LoadedProgramPtr = std::shared_ptr<LoadedProgram>;  // whoever holds one uses the program

// "NAME" or "NAME;LABEL".
struct ProgramEntry {
  LoadedProgramPtr loaded;
  int line = 0;  // of the label; 0 for the start
};

class ProgramCache {
 public:
  // Error::NoFile, Error::NoLine
  ProgramEntry FindEntry(Interpreter& in, std::string_view name);
  // The program of a file as the rules above give it. Error::NoFile when no place has it.
  LoadedProgramPtr Find(Interpreter& in, std::string_view name);
  // Its text for whoever does not run it: nothing is kept. Null when no place has it.
  std::shared_ptr<Program> Look(Interpreter& in, std::string_view name);

  // A user lets go. Of the programs that nobody uses now only the "PC" most recent ones stay.
  void Release(const Interpreter& in, LoadedProgramPtr&& program);
  // Before a RUN or SAVE at the prompt: only residents are still found, unused programs go.
  void Refresh();
  void Clear();

  // ADD and DROP. Error::FileType for what is no program file, or not resident.
  void MakeResident(Interpreter& in, std::string_view name);
  void DropResident(Interpreter& in, std::string_view name);

  // The most recent one first.
  const std::list<LoadedProgramPtr>& Programs() const { return programs_; }
  int Loads() const { return lastId_; }  // from files, so far

 private:
  void Trim(const Interpreter& in);
  LoadedProgramPtr* FindPath(std::string_view path);
  LoadedProgramPtr Load(Interpreter& in, const std::string& path, const FileInfo& info);
  LoadedProgramPtr LoadSpecial(Interpreter& in, const std::string& name);

  // What a name led to, right as long as Interpreter::outside stands still. The program may be gone all the
  // same: one whose file is too young to tell a change is read anew under another name of it.
  struct KnownEntry {
    std::weak_ptr<LoadedProgram> loaded;
    int line;
  };

  std::list<LoadedProgramPtr> programs_;
  TextMap<KnownEntry> known_;
  uint64_t knownAt_ = 0;
  int lastId_ = 0;
  int kept_ = 0;  // "PC" when programs were last let go
};

}  // namespace vlt
