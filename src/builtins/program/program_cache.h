// Cache of programs in memory, found by the path of their file.
//
// A program that is running or resident is never reloaded, and of the others neither are the "PC"
// most recent ones. Programs in text files are reloaded when they have changed. These are the rules
// that programs can observe. More programs are kept as well, but only as long as their file is
// provably unchanged: repeated calls are fast, and programs notice no difference.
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

// Identity and version of a file at the time when it was read.
class FileState {
 public:
  FileState() = default;
  explicit FileState(const FileInfo& info);
  // Returns true only if the file is provably unchanged. Two changes within one tick of the
  // system's clock would have the same time stamp, so a file that was too young when it was read
  // never matches.
  bool IsStill(const FileInfo& now) const { return version_ == now.version && file_ == now.id; }

 private:
  FileId file_;
  uint64_t version_ = 0;  // 0: too young when it was read to detect another change
};

struct LoadedProgram {
  std::string path;
  std::shared_ptr<Program> program;
  int id = 0;
  bool isListed = false;  // in the cache
  bool isText = false;    // reloaded whenever it has changed, also while it runs
  bool isResident = false;
  bool isStale = false;         // can't be found by its path any more
  bool isOnlyRetained = false;  // valid only while its file is unchanged

  FileState file;
  size_t fileHash = 0;  // hash of the content; copying the file changes only its time
  // For reuse, with their variables created but empty.
  std::vector<std::unique_ptr<Level>> spareLevels;
};
// A program counts as used while anything but the cache holds such a pointer.
using LoadedProgramPtr = std::shared_ptr<LoadedProgram>;

// "NAME" or "NAME;LABEL".
struct ProgramEntry {
  LoadedProgramPtr loaded;
  int line = 0;  // of the label; 0: the start
};

class ProgramCache {
 public:
  // Throws Error::NoFile, Error::NoLine.
  ProgramEntry FindEntry(Interpreter& in, std::string_view name);
  // Returns a program by the rules above. Throws Error::NoFile if it isn't found in any folder.
  LoadedProgramPtr Find(Interpreter& in, std::string_view name);
  // Returns a program's text for code that doesn't run it; the cache doesn't keep it. Returns null
  // if it isn't found in any folder.
  std::shared_ptr<Program> FindText(Interpreter& in, std::string_view name);

  // Releases a reference to a program. Of the programs without users, only the "PC" most recent
  // ones stay.
  void Release(const Interpreter& in, LoadedProgramPtr&& program);
  // Before RUN or SAVE at the prompt: forgets all paths except those of resident programs, and
  // frees unused programs.
  void Refresh();
  void Clear();

  // ADD and DROP. Throw Error::FileType if the file isn't a program file, or isn't resident.
  void MakeResident(Interpreter& in, std::string_view name);
  void DropResident(Interpreter& in, std::string_view name);

  // The most recent one first.
  const std::list<LoadedProgramPtr>& Programs() const { return programs_; }
  int Loads() const { return lastId_; }  // number of programs loaded from files so far

 private:
  void Trim(const Interpreter& in);
  LoadedProgramPtr* FindPath(std::string_view path);
  LoadedProgramPtr Load(Interpreter& in, const std::string& path, const FileInfo& info);
  LoadedProgramPtr LoadSpecial(Interpreter& in, const std::string& name);

  // Result of an earlier lookup by name, valid as long as Interpreter::outside doesn't change. The
  // program may have been freed all the same: if its file was too young to detect a change, it is
  // reloaded when another of its names is used.
  struct KnownEntry {
    std::weak_ptr<LoadedProgram> loaded;
    int line;
  };

  std::list<LoadedProgramPtr> programs_;
  TextMap<KnownEntry> known_;
  uint64_t knownAt_ = 0;
  int lastId_ = 0;
  int kept_ = 0;  // value of "PC" when programs were last freed
};

}  // namespace vlt
