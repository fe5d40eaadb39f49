#include "platform/library.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <limits.h>
#include <link.h>
#include <stdlib.h>
#include <sys/stat.h>

#include <cstdio>
#include <cstdlib>
#include <utility>
#include <vector>

#include "base/text.h"
#include "platform/folder.h"
#include "platform/native_path.h"
#include "platform/path.h"
#include "platform/process.h"

namespace vlt {
namespace {

// A leak checker must be able to name the library of a leak, also at the end of the process.
#ifdef VLT_SANITIZE
constexpr bool kLooksForLeaks = true;
constexpr int kStays = RTLD_NODELETE;
#else
constexpr bool kLooksForLeaks = false;
constexpr int kStays = 0;
#endif

std::vector<std::string> FileNamesFor(std::string_view name) {
  std::vector<std::string> names = {NativePath(name)};
  std::string_view base = name;
  if (base.size() > 4 && EndsIgnoringCase(base, ".dll"))
    base.remove_suffix(4);
  else if (base.find('.') != base.npos)
    return names;
  std::string folder(FolderPart(base)), file(FileNamePart(base));
  const std::string small = MapBytes(file, kLowerCase);
  for (const std::string& form : {file, small}) {
    names.push_back(NativePath(folder + form + ".so"));
    names.push_back(NativePath(folder + "lib" + form + ".so"));
  }
  // The name without a version exists only for compilers, or not at all.
  constexpr int kVersions = 30;
  const std::string numbered = NativePath(folder + small + ".so.");
  for (int version = 0; version < kVersions; ++version)
    names.push_back(numbered + std::to_string(version));
  return names;
}

// Follows the links of the folder. The file that was checked is loaded, whatever others put in the
// place of a link later.
std::string InRealFolder(const std::string& path) {
  const size_t name = path.rfind('/') + 1;
  char folder[PATH_MAX];
  if (!realpath(path.substr(0, name).c_str(), folder)) return path;
  return std::string(folder).append("/").append(path, name);
}

}  // namespace

Libraries::~Libraries() {
  while (!loaded_.empty()) Free(loaded_.begin()->first);
}

int64_t Libraries::Load(std::string_view name, const Permission& mayLoad) {
  lastFailure_.clear();
  bool isOfFile = false;  // the failure is that of an existing file
  for (std::string path : FileNamesFor(name)) {
    if (mayLoad && path.find('/') != path.npos) {
      path = InRealFolder(path);
      // If the file is missing, another user could create it after the check.
      if (!FindFile(PathOfEntry(path))) continue;
      if (!mayLoad(PathOfEntry(path))) return 0;
    }
    if (void* library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL | kStays)) {
      int64_t number = reinterpret_cast<int64_t>(library);
      ++loaded_[number];
      return number;
    }
    // The message for the first file that exists is the most useful one. If there is none, the name
    // as it was requested counts.
    const std::string reason = dlerror();
    const bool exists =
        !reason.starts_with(path + ": cannot open shared object file: No such file");
    if (lastFailure_.empty() || (exists && !isOfFile)) lastFailure_ = reason;
    isOfFile |= exists;
  }
  return 0;
}

bool Libraries::Free(int64_t library) {
  auto found = loaded_.find(library);
  if (found == loaded_.end()) return false;
  if (--found->second == 0) loaded_.erase(found);
  dlclose(reinterpret_cast<void*>(library));
  return true;
}

void* Libraries::Find(int64_t library, std::string_view entry) const {
  if (!loaded_.contains(library)) return nullptr;
  return dlsym(reinterpret_cast<void*>(library), std::string(entry).c_str());
}

namespace {

template <size_t... kIndex>
int32_t CallWithAll(void* entry, const int64_t* arguments, std::index_sequence<kIndex...>) {
  using Entry = int32_t (*)(decltype(static_cast<void>(kIndex), int64_t{})...);
  return reinterpret_cast<Entry>(entry)(arguments[kIndex]...);
}

}  // namespace

int32_t CallEntry(void* entry, const std::array<int64_t, kMostCallArguments>& arguments) {
  // In C, the caller removes the arguments from the stack, so additional ones do no harm.
  return CallWithAll(entry, arguments.data(), std::make_index_sequence<kMostCallArguments>());
}

void EndBeforeLibraries(int status) {
  if (kLooksForLeaks) std::exit(status);
  std::fflush(nullptr);
  std::_Exit(status);
}

std::string OwnFile() {
  Dl_info info;
  void* found = nullptr;
  const bool isKnown =
      dladdr1(reinterpret_cast<void*>(&OwnFile), &info, &found, RTLD_DL_LINKMAP) != 0;
  const char* name = isKnown ? static_cast<const link_map*>(found)->l_name : "";
  if (!*name) return ProgramPath();  // the program itself has no name here
  char path[PATH_MAX];
  return NameFromNative(realpath(name, path) ? path : name);
}

static std::map<std::string, int>& HeldLibraries() {
  static std::map<std::string, int> held;  // their descriptors
  return held;
}

void HoldOwnLibraries(std::initializer_list<const char*> names) {
  const std::string folder = NativePath(FolderPart(OwnFile()));
  for (const char* name : names) {
    if (HeldLibraries().contains(name)) continue;  // by an earlier session
    if (int file = open((folder + name).c_str(), O_PATH | O_CLOEXEC); file >= 0)
      HeldLibraries()[name] = file;
  }
}

std::string OwnLibrary(const std::string& name) {
  const std::string path = std::string(FolderPart(OwnFile())) + name;
  const auto held = HeldLibraries().find(name);
  struct stat now, then;
  // Uses the name as long as it refers to the same file, since debuggers can follow it.
  if (held == HeldLibraries().end() || fstat(held->second, &then) != 0 ||
      (stat(NativePath(path).c_str(), &now) == 0 && now.st_dev == then.st_dev &&
       now.st_ino == then.st_ino))
    return path;
  return LinkTo(held->second);
}

}  // namespace vlt
