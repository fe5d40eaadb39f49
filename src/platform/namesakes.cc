// A program that is looked for in ten folders is missing in nine of them, and each miss asks for its
// namesakes. So the names of a folder are kept until the folder changes.
#include "platform/namesakes.h"

#include <dirent.h>
#include <sys/stat.h>
#include <time.h>

#include <map>
#include <memory>
#include <unordered_map>

#include "base/text.h"
#include "platform/folder.h"
#include "platform/path.h"

namespace vlt {
namespace {

constexpr size_t kMostFolders = 64;

// The system stamps changes by a clock that ticks this seldom at worst: two of them can bear one time.
constexpr int64_t kStampNanoseconds = 20'000'000;

int64_t Nanoseconds(const timespec& time) {
  return time.tv_sec * 1'000'000'000 + time.tv_nsec;
}

struct Listing {
  int64_t changed = 0;
  std::unordered_map<std::string, std::string> names;  // by upper case; empty for a choice
};

Listing ReadListing(const char* folder) {
  Listing listing;
  std::unique_ptr<DIR, int (*)(DIR*)> open(opendir(folder), closedir);
  while (const dirent* entry = open ? readdir(open.get()) : nullptr) {
    auto [found, isNew] = listing.names.try_emplace(
        MapBytes(NameFromNative(entry->d_name), kUpperCase), entry->d_name);
    if (!isNew) found->second.clear();
  }
  return listing;
}

}  // namespace

std::string FindNamesakeIn(const std::string& folder, std::string_view name) {
  // What it holds is the disk's state, checked at every use: no interpreter can tell that it is there.
  thread_local std::map<FileId, Listing> known;

  const char* path = folder.empty() ? "." : folder.c_str();
  struct stat status;
  if (stat(path, &status) != 0) return {};
  FileId id = {status.st_dev, status.st_ino};
  int64_t changed = Nanoseconds(status.st_mtim);
  auto found = known.find(id);
  if (found == known.end() || found->second.changed != changed) {
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    if (known.size() >= kMostFolders) known.clear();
    found = known.insert_or_assign(id, ReadListing(path)).first;
    bool canTell = Nanoseconds(now) - changed > kStampNanoseconds;
    found->second.changed = canTell ? changed : -1;
  }
  auto entry = found->second.names.find(MapBytes(NameFromNative(name), kUpperCase));
  return entry == found->second.names.end() ? std::string() : entry->second;
}

}  // namespace vlt
