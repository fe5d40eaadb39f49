// Tells which names are surely missing in a large folder, without a look at each of its files. The
// system reports what is created and removed there (inotify), and the program stores a hash for
// each name.
//
// A user has few such watchers (128): a program takes one while it fills folders, and releases it
// when it waits for a user. Only the machine's own disks report changes by others. After a fork,
// the new process starts without any.
#pragma once

#include <sys/types.h>

#include <functional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "platform/folder.h"

namespace vlt {

class WatchedFolders {
 public:
  // Hash of a name. Names that may mean the same file have the same one.
  using NumberOf = std::function<size_t(const char* entry)>;
  // Names of a certain kind are also counted under this number, which they share.
  static constexpr size_t kOfKind = 0;
  using IsOfKind = bool (*)(const char* entry);

  WatchedFolders(NumberOf numberOf, IsOfKind isOfKind);
  ~WatchedFolders();
  WatchedFolders(const WatchedFolders&) = delete;

  void Add(FileId folder, const char* path);  // does nothing if it can't be watched
  bool IsSurelyMissing(FileId folder, size_t number);

 private:
  struct Folder {
    FileId id;
    int watch;
    std::unordered_map<size_t, int> numbers = {};  // how many entries have each hash
  };
  void TakeNews(bool forgets);  // `forgets`: also counts what was removed
  void Count(Folder& folder, const char* entry, int change) const;

  const NumberOf numberOf_;
  const IsOfKind isOfKind_;
  const pid_t process_;
  const int events_;
  std::vector<Folder> folders_;
};

}  // namespace vlt
