#include "builtins/program/program_cache.h"

#include <algorithm>

#include "base/text.h"
#include "builtins/program/program_files.h"
#include "builtins/program/program_image.h"
#include "builtins/program/program_library.h"
#include "builtins/program/program_text.h"
#include "builtins/program/programs.h"
#include "core/control.h"
#include "core/file_names.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "platform/clock.h"

namespace vlt {
namespace {

constexpr size_t kMostRetained = 200;

bool IsUsed(const LoadedProgramPtr& program) {
  return program.use_count() > 1 || program->isResident;
}

}  // namespace

FileState::FileState(const FileInfo& info) : file_(info.id) {
  constexpr int64_t kSettledAfter = 50'000'000;  // nanoseconds
  const int64_t age = Clock().Microseconds() * 1000 - static_cast<int64_t>(info.version);
  if (age > kSettledAfter) version_ = info.version;
}

LoadedProgramPtr* ProgramCache::FindPath(std::string_view path) {
  for (auto at = programs_.begin(); at != programs_.end(); ++at) {
    if ((*at)->isStale || (*at)->path != path) continue;
    programs_.splice(programs_.begin(), programs_, at);
    return &programs_.front();
  }
  return nullptr;
}

LoadedProgramPtr ProgramCache::Find(Interpreter& in, std::string_view name) {
  if (kept_ > in.parameters[param::kCachedPrograms]) Trim(in);
  for (FileName file(in, name); file.Next();) {
    if (file.IsSpecial() && !IsInLibrary(file.Path())) return LoadSpecial(in, file.Path());
    LoadedProgramPtr* known = FindPath(file.Path());
    if (known && !(*known)->isText && !(*known)->isOnlyRetained) return *known;
    std::optional<FileInfo> info = FindProgramFile(file.Path());
    if (!info) continue;
    if (known && (*known)->file.IsStill(*info)) {
      (*known)->isOnlyRetained = false;
      return *known;
    }
    if (known) {
      (*known)->isStale = true;
      if (!IsUsed(*known)) programs_.pop_front();
    }
    LoadedProgramPtr loaded = Load(in, file.Path(), *info);
    loaded->program->name = name;
    loaded->isListed = true;
    programs_.push_front(loaded);
    return loaded;
  }
  RaiseNoFile(in);
}

std::shared_ptr<Program> ProgramCache::FindText(Interpreter& in, std::string_view name) {
  for (FileName file(in, name); !file.IsSpecial() && file.Next();)
    if (const std::optional<FileInfo> info = FindProgramFile(file.Path())) {
      std::shared_ptr<Program> program = Load(in, file.Path(), *info)->program;
      program->name = name;
      return program;
    }
  return nullptr;
}

ProgramEntry ProgramCache::FindEntry(Interpreter& in, std::string_view name) {
  if (knownAt_ != in.outside) {
    known_.clear();
    knownAt_ = in.outside;
  }
  if (auto known = known_.find(name); known != known_.end()) {
    if (LoadedProgramPtr loaded = known->second.loaded.lock()) {
      loaded->isOnlyRetained = false;
      return {std::move(loaded), known->second.line};
    }
  }

  size_t semicolon = name.find(';');
  const std::string_view program = TrimRight(name.substr(0, semicolon));
  // Checks the whole name, which may be that of a file.
  if (program.size() < name.size()) FileName(in, name);
  ProgramEntry entry{Find(in, program), 0};
  std::string label;
  if (semicolon != name.npos)
    for (char c : name.substr(semicolon + 1)) {
      if (c == ';') break;
      if (c != ' ') label += MapByte(c, kUpperCase);
    }
  if (!label.empty()) {
    const Line* line = entry.loaded->program->FindLabel(label, 0);
    if (!line) RaiseMissingLabel(in, label);
    entry.line = line->Number();
  }
  known_.insert_or_assign(std::string(name), KnownEntry{entry.loaded, entry.line});
  return entry;
}

// Loads from a memory file and the like, which is never cached.
LoadedProgramPtr ProgramCache::LoadSpecial(Interpreter& in, const std::string& name) {
  auto loaded = std::make_shared<LoadedProgram>();
  loaded->path = name;
  loaded->program = std::make_shared<Program>();
  loaded->program->path = loaded->program->name = name;
  loaded->isText = true;
  ReadProgramText(in, in.channels->ReadLines(name), *loaded->program);
  return loaded;
}

LoadedProgramPtr ProgramCache::Load(Interpreter& in, const std::string& path,
                                    const FileInfo& info) {
  if (info.kind == FileKind::kFolder) Fail(Error::FileType);
  std::string file = path;
  const std::string content = ReadLinkedFile(in, file);
  auto loaded = std::make_shared<LoadedProgram>();
  loaded->path = path;
  loaded->program = std::make_shared<Program>();
  loaded->program->path = path;
  if (file == path) loaded->file = FileState(info);
  loaded->id = ++lastId_;
  loaded->isText = !content.starts_with(kProgramTag);
  if (!loaded->isText)
    ReadProgramFile(content, *loaded->program, in.sharedNames);
  else
    ReadSourceFile(in, file, content, *loaded->program);
  loaded->program->changed = false;
  loaded->fileHash = TextHash()(content);
  if (ProgramsOf(in).loaded) ProgramsOf(in).loaded(*loaded->program);
  return loaded;
}

void ProgramCache::Release(const Interpreter& in, LoadedProgramPtr&& program) {
  constexpr long kHereAndListed = 2;
  if (!program || !program->isListed || program.use_count() > kHereAndListed)
    return program.reset();
  bool isSimple = in.parameters[param::kCachedPrograms] == 0 && programs_.size() <= kMostRetained;
  if (isSimple && !program->isStale) {
    program->isOnlyRetained = !program->isResident;
    program.reset();
  } else {
    program.reset();
    Trim(in);
  }
}

void ProgramCache::Trim(const Interpreter& in) {
  known_.clear();
  size_t unused = 0, counted = 0;
  kept_ = in.parameters[param::kCachedPrograms];
  for (auto at = programs_.begin(); at != programs_.end();) {
    LoadedProgram& program = **at;
    bool isUsed = IsUsed(*at);
    if (!isUsed && !program.isOnlyRetained && ++counted > static_cast<size_t>(kept_))
      program.isOnlyRetained = true;
    if (!isUsed && (program.isStale || ++unused > kMostRetained))
      at = programs_.erase(at);
    else
      ++at;
  }
}

void ProgramCache::Clear() {
  known_.clear();
  programs_.clear();
}

void ProgramCache::Refresh() {
  known_.clear();
  for (auto at = programs_.begin(); at != programs_.end();) {
    if (!(*at)->isResident) (*at)->isStale = true;
    at = IsUsed(*at) ? std::next(at) : programs_.erase(at);
  }
}

void ProgramCache::MakeResident(Interpreter& in, std::string_view name) {
  LoadedProgramPtr program = Find(in, name);
  if (program->isText) Fail(Error::FileType);
  if (program->isResident && in.parameters[param::kForeignPrograms]) Fail(Error::FileType);
  program->isResident = true;
}

void ProgramCache::DropResident(Interpreter& in, std::string_view name) {
  for (FileName file(in, name); file.Next();) {
    LoadedProgramPtr* known = FindPath(file.Path());
    if (!known || !(*known)->isResident) continue;
    (*known)->isResident = false;
    return Trim(in);
  }
  Fail(Error::FileType);
}

}  // namespace vlt
