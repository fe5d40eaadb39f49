#include "platform/watched_folders.h"

#include <dirent.h>
#include <sys/inotify.h>
#include <sys/vfs.h>
#include <unistd.h>

#include <algorithm>
#include <memory>
#include <utility>

#include "platform/disk_room.h"

namespace vlt {

WatchedFolders::WatchedFolders(NumberOf numberOf, IsOfKind isOfKind)
    : numberOf_(std::move(numberOf)),
      isOfKind_(isOfKind),
      process_(getpid()),
      events_(inotify_init1(IN_NONBLOCK | IN_CLOEXEC)) {}

WatchedFolders::~WatchedFolders() {
  if (events_ >= 0) close(events_);
}

// An entry that is created while this function reads the folder may be counted twice. One that is
// removed meanwhile may stay: such a name is searched for on disk, as without this class.
void WatchedFolders::Add(FileId id, const char* path) {
  struct statfs status;
  if (events_ < 0 || process_ != getpid() || statfs(path, &status) != 0 || !IsOwnDisk(status))
    return;
  TakeNews(true);
  if (std::ranges::find(folders_, id, &Folder::id) != folders_.end()) return;
  const int watch = inotify_add_watch(
      events_, path, IN_CREATE | IN_MOVED_TO | IN_DELETE | IN_MOVED_FROM | IN_ONLYDIR);
  if (watch < 0) return;
  Folder folder{id, watch};
  std::unique_ptr<DIR, int (*)(DIR*)> open(opendir(path), closedir);
  while (const dirent* entry = open ? readdir(open.get()) : nullptr)
    Count(folder, entry->d_name, 1);
  if (!open) return;
  folders_.push_back(std::move(folder));
  TakeNews(false);
}

bool WatchedFolders::IsSurelyMissing(FileId id, size_t number) {
  if (folders_.empty() || process_ != getpid()) return false;
  TakeNews(true);
  const auto folder = std::ranges::find(folders_, id, &Folder::id);
  return folder != folders_.end() && !folder->numbers.contains(number);
}

void WatchedFolders::Count(Folder& folder, const char* entry, int change) const {
  const auto countFor = [&](size_t number) {
    const auto known = folder.numbers.try_emplace(number, 0).first;
    if ((known->second += change) <= 0) folder.numbers.erase(known);
  };
  countFor(numberOf_(entry));
  if (isOfKind_(entry)) countFor(kOfKind);
}

// An event without a name means that the folder is no longer watched, or that events were lost.
void WatchedFolders::TakeNews(bool forgets) {
  alignas(inotify_event) char bytes[16384];
  for (ssize_t size; (size = read(events_, bytes, sizeof bytes)) > 0;)
    for (ssize_t at = 0; at < size;) {
      const auto& event = *reinterpret_cast<const inotify_event*>(bytes + at);
      at += static_cast<ssize_t>(sizeof event + event.len);
      const auto folder = std::ranges::find(folders_, event.wd, &Folder::watch);
      if (event.mask & IN_Q_OVERFLOW) {
        folders_.clear();
      } else if (folder == folders_.end()) {
        continue;
      } else if (event.len == 0) {
        folders_.erase(folder);
      } else if (event.mask & (IN_CREATE | IN_MOVED_TO)) {
        Count(*folder, event.name, 1);
      } else if (forgets) {
        Count(*folder, event.name, -1);
      }
    }
}

}  // namespace vlt
