/*
 * Opens a folder without following links and builds paths that start at its descriptor instead of
 * its name.
 */
#include "platform/folder_handle.h"

#include <fcntl.h>

#include <cerrno>

#include "platform/followed_links.h"
#include "platform/native_path.h"
#include "platform/os_error.h"

namespace vlt {

FolderHandle::FolderHandle(std::string_view path) {
  std::string native = NativePath(path);
  if (native.size() > 1 && native.back() == '/') native.pop_back();
  folder_ = Descriptor(OpenWithoutLinks(native.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
  if (folder_) return;
  // ELOOP means that a link is in the path, which callers must see as Error::Access.
  if (errno == ELOOP) Fail(Error::Access);
  FailOs();
}

std::string FolderHandle::PathOf(std::string_view name) const {
  return LinkTo(folder_.Number()).append("/").append(name);
}

}  // namespace vlt
