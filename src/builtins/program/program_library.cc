#include "builtins/program/program_library.h"

#include <algorithm>
#include <vector>

#include "base/bytes.h"
#include "base/error.h"
#include "base/text.h"
#include "platform/file.h"
#include "platform/native_mark.h"
#include "platform/os_error.h"
#include "platform/path.h"
#include "platform/whole_file.h"

namespace vlt {
namespace {

constexpr std::string_view kPlace = "[lib:";
const std::string kLibraryTag = NativeMark("lib");

class Library {
 public:
  // Opens the library of the program that a path names. The library is empty if its file doesn't
  // exist yet.
  explicit Library(std::string_view path) {
    file_ = FullPath(FileOfProgram(path));
    name_ = path.substr(path.find(']') + 1);
    if (name_.empty()) Fail(Error::FileName);
    info_ = FindFile(file_);
    if (info_) Read(ReadWholeFile(file_));
  }

  const std::optional<FileInfo>& Info() const { return info_; }
  std::string* Find() { return Find(name_); }

  void Put(std::string_view content) {
    if (std::string* old = Find())
      *old = content;
    else
      programs_.push_back({name_, std::string(content)});
  }
  void Erase() {
    std::erase_if(programs_, [&](const Program& p) { return EqualIgnoringCase(p.name, name_); });
  }
  void Rename(const std::string& newName) {
    if (!EqualIgnoringCase(newName, name_) && Find(newName)) throw OsError(kOsExists);
    for (Program& program : programs_)
      if (EqualIgnoringCase(program.name, name_)) program.name = newName;
  }

  void Write(WaitPoint* wait = nullptr) const {
    std::string bytes(kLibraryTag);
    for (const Program& program : programs_) {
      AppendBig<uint16_t>(bytes, program.name.size());
      bytes += program.name;
      AppendBig<uint32_t>(bytes, program.content.size());
      bytes += program.content;
    }
    WriteWholeFile(file_, bytes, wait);
  }

 private:
  struct Program {
    std::string name, content;
  };

  void Read(std::string_view bytes) {
    auto take = [&](size_t length) {
      if (length > bytes.size()) Fail(Error::FileType);
      std::string_view taken = bytes.substr(0, length);
      bytes.remove_prefix(length);
      return taken;
    };
    if (take(kLibraryTag.size()) != kLibraryTag) Fail(Error::FileType);
    while (!bytes.empty()) {
      std::string_view name = take(ReadBig<uint16_t>(take(2).data()));
      std::string_view content = take(ReadBig<uint32_t>(take(4).data()));
      programs_.push_back({std::string(name), std::string(content)});
    }
  }

  std::string* Find(std::string_view name) {
    for (Program& program : programs_)
      if (EqualIgnoringCase(program.name, name)) return &program.content;
    return nullptr;
  }

  std::string file_, name_;
  std::optional<FileInfo> info_;
  std::vector<Program> programs_;
};

}  // namespace

bool IsInLibrary(std::string_view path) {
  return BeginsIgnoringCase(path, kPlace);
}

std::string_view FileOfProgram(std::string_view path) {
  if (!IsInLibrary(path)) return path;
  const size_t close = path.find(']');
  if (close == path.npos) Fail(Error::FileName);
  return path.substr(kPlace.size(), close - kPlace.size());
}

std::optional<FileInfo> FindProgramFile(std::string_view path) {
  if (!IsInLibrary(path)) return FindFile(path);
  Library library(path);
  return library.Find() ? library.Info() : std::nullopt;
}

std::string ReadProgramBytes(std::string_view path) {
  if (!IsInLibrary(path)) return ReadWholeFile(path);
  Library library(path);
  std::string* content = library.Find();
  if (!content) throw OsError(kOsNotFound);
  return std::move(*content);
}

std::string ReadFileTag(std::string_view path) {
  constexpr size_t kTag = 8;
  if (IsInLibrary(path)) return ReadProgramBytes(path).substr(0, kTag);
  return File::Open(path, Access::kRead).Read(0, kTag);
}

void WriteProgramBytes(std::string_view path, std::string_view content, WaitPoint* wait) {
  if (!IsInLibrary(path)) return WriteWholeFile(path, content, wait);
  Library library(path);
  library.Put(content);
  library.Write(wait);
}

bool EraseProgram(std::string_view path) {
  Library library(path);
  if (!library.Find()) return false;
  library.Erase();
  library.Write();
  return true;
}

bool RenameProgram(std::string_view path, std::string_view newName) {
  Library library(path);
  if (!library.Find()) return false;
  const size_t close = path.find(']') + 1;
  if (IsInLibrary(newName)) {
    if (newName.substr(0, close) != path.substr(0, close)) Fail(Error::FileName);
    newName.remove_prefix(close);
  }
  if (newName.empty()) Fail(Error::FileName);
  library.Rename(std::string(newName));
  library.Write();
  return true;
}

}  // namespace vlt
