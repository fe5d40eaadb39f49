// What is surely not in a large folder, without a look at each of its files. The system tells what comes and goes there
// (inotify), and the program keeps a number for each name.
//
// A user has few such watchers (128): a program takes one while it fills folders, and gives it back when it waits for a
// person. Only this machine's own disks tell what others do there. A copy of the process starts anew.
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
  // Equal for names that may be meant alike.
  using NumberOf = std::function<size_t(const char* entry)>;
  // Names of a certain kind also count for the number that all of them share.
  static constexpr size_t kOfKind = 0;
  using IsOfKind = bool (*)(const char* entry);

  WatchedFolders(NumberOf numberOf, IsOfKind isOfKind);
  ~WatchedFolders();
  WatchedFolders(const WatchedFolders&) = delete;

  void Add(FileId folder, const char* path);  // nothing where it cannot be watched
  bool IsSurelyMissing(FileId folder, size_t number);

 private:
  struct Folder {
    FileId id;
    int watch;
    std::unordered_map<size_t, int> numbers = {};  // how many entries have each
  };
  void TakeNews(bool forgets);  // also what has gone
  void Count(Folder& folder, const char* entry, int change) const;

  const NumberOf numberOf_;
  const IsOfKind isOfKind_;
  const pid_t process_;
  const int events_;
  std::vector<Folder> folders_;
};

}  // namespace vlt
