// Accesses files on behalf of another user, who may only use paths that were checked. All links in
// such a path were followed, so it contains none. If anybody puts a link there before the path is
// used, the access throws Error::Access: it reaches the file that was checked, or none.
#pragma once

#include <string>
#include <string_view>
#include <utility>

#include "platform/descriptor.h"

namespace vlt {

// Handle of an open folder. It stays this folder, whatever its name refers to later.
class FolderHandle {
 public:
  FolderHandle() = default;
  explicit FolderHandle(std::string_view path);
  explicit FolderHandle(Descriptor folder) : folder_(std::move(folder)) {}

  // Returns the path of an existing or new file in the folder. The path is valid as long as this
  // object exists. If the name is a link, this path can be used to erase or replace it, but not to open it.
  std::string PathOf(std::string_view name) const;

 private:
  Descriptor folder_;
};

// A native path of this kind, with the folder that it needs.
struct ResolvedPath {
  FolderHandle folder;
  std::string path;
};

}  // namespace vlt
