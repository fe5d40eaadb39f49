// A program that is searched for in ten folders is missing in nine of them, and each miss also
// searches for the name in another case. So the names of a folder are cached until it changes, from
// the second miss on. A program that creates many files in a large folder changes it each time: such
// a folder is watched.
#include "platform/namesakes.h"

#include <dirent.h>
#include <sys/stat.h>
#include <time.h>

#include <algorithm>
#include <cstring>
#include <map>
#include <memory>
#include <unordered_map>
#include <vector>

#include "base/text.h"
#include "platform/folder.h"
#include "platform/path.h"
#include "platform/watched_folders.h"

namespace vlt {
namespace {

constexpr size_t kMostFolders = 64;

constexpr int kManyNames = 500, kManyFiles = 3;

// The clock for time stamps of files has steps of up to this length, so two changes can have the same time.
constexpr int64_t kStampNanoseconds = 20'000'000;

int64_t Nanoseconds(const timespec& time) {
  return time.tv_sec * 1'000'000'000 + time.tv_nsec;
}

struct Listing {
  int64_t changed = -1;  // time stamp of the folder at the last search
  int looks = 0;         // searches through many names for a single one
  std::unordered_map<std::string, std::string> names;  // by upper case; empty: several match
};

// Calls `see` for each entry of a folder.
template <class See>
void ForEachEntry(const char* folder, See see) {
  std::unique_ptr<DIR, int (*)(DIR*)> open(opendir(folder), closedir);
  while (const dirent* entry = open ? readdir(open.get()) : nullptr) see(entry->d_name);
}

std::string InUpperCase(std::string_view native) {
  return MapBytes(NameFromNative(native), kUpperCase);
}

// Most entries differ before the first letter that must be converted.
bool IsNamesake(const char* entry, const std::string& upper) {
  for (size_t i = 0; !(entry[i] & 0x80); ++i) {
    if (i == upper.size()) return !entry[i];
    if (MapByte(entry[i], kUpperCase) != upper[i]) return false;
  }
  return InUpperCase(entry) == upper;
}

std::string LookThrough(const char* folder, const std::string& upper, int& looks) {
  std::string found;
  int count = 0, names = 0;
  ForEachEntry(folder, [&](const char* entry) {
    if (IsNamesake(entry, upper) && ++count == 1) found = entry;
    ++names;
  });
  if (names > kManyNames) ++looks;
  return count == 1 ? found : std::string();
}

size_t NumberOf(const std::string& upper) {
  return std::hash<std::string>()(upper);
}

// Names of devices and libraries, options, and paths of other systems contain one of these
// characters. Few names of files do.
constexpr const char* kTelling = "[*;\\";

bool IsTelling(const char* entry) {
  return std::strpbrk(entry, kTelling) != nullptr;
}

std::unique_ptr<WatchedFolders>& Watched() {
  thread_local std::unique_ptr<WatchedFolders> watched;
  return watched;
}

}  // namespace

void ForgetWatchedFolders() {
  Watched().reset();
}

std::string FindIgnoringCase(const std::string& folder, std::string_view name) {
  // This state mirrors the disk and is checked at every use, so no interpreter can notice that it exists.
  thread_local std::map<FileId, Listing> known;

  const char* path = folder.empty() ? "." : folder.c_str();
  struct stat status;
  if (stat(path, &status) != 0) return {};
  FileId id = {status.st_dev, status.st_ino};
  int64_t changed = Nanoseconds(status.st_mtim);
  const std::string upper = InUpperCase(name);
  if (known.size() >= kMostFolders && !known.contains(id)) known.clear();
  Listing& listing = known[id];
  std::unique_ptr<WatchedFolders>& watched = Watched();
  if (watched && watched->IsSurelyMissing(id, NumberOf(upper))) return {};
  if (listing.changed != changed) {
    // A program that creates many files searches for one name after each of them, so a table would
    // be used only once.
    timespec now;
    clock_gettime(CLOCK_REALTIME, &now);
    const bool canTell = Nanoseconds(now) - changed > kStampNanoseconds;
    listing = {.changed = canTell ? changed : -1, .looks = listing.looks};
    std::string found = LookThrough(path, upper, listing.looks);
    if (listing.looks > kManyFiles) {
      listing.looks = 0;
      if (!watched)
        watched = std::make_unique<WatchedFolders>(
            [](const char* entry) { return NumberOf(InUpperCase(entry)); }, IsTelling);
      watched->Add(id, path);
    }
    return found;
  }
  if (listing.names.empty())
    ForEachEntry(path, [&](const char* entry) {
      auto [same, isNew] = listing.names.try_emplace(InUpperCase(entry), entry);
      if (!isNew) same->second.clear();
    });
  auto entry = listing.names.find(upper);
  return entry == listing.names.end() ? std::string() : entry->second;
}

bool HasPieceIn(const std::string& folder, std::string_view piece) {
  if (piece.find_first_of(kTelling) == piece.npos || piece.find('/') != piece.npos) return false;

  struct Telling {
    int64_t changed = -1;
    std::vector<std::string> names;
  };
  thread_local std::map<FileId, Telling> known;
  const char* path = folder.empty() ? "." : folder.c_str();
  struct stat status;
  if (stat(path, &status) != 0) return false;
  const FileId id = {status.st_dev, status.st_ino};
  if (Watched() && Watched()->IsSurelyMissing(id, WatchedFolders::kOfKind)) return false;
  if (known.size() >= kMostFolders && !known.contains(id)) known.clear();
  Telling& telling = known[id];
  if (const int64_t changed = Nanoseconds(status.st_mtim); telling.changed != changed) {
    telling = {.changed = changed};
    ForEachEntry(path, [&](const char* entry) {
      if (IsTelling(entry)) telling.names.emplace_back(entry);
    });
  }
  return std::ranges::any_of(telling.names, [piece](const std::string& name) {
    const auto isPlain = [&](size_t at) {
      return at < name.size() && name[at] > ' ' && name[at] <= '~';
    };
    for (size_t at = 0; (at = name.find(piece, at)) != name.npos; ++at)
      if (!isPlain(at - 1) && !isPlain(at + piece.size())) return true;
    return false;
  });
}

}  // namespace vlt
