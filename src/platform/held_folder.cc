#include "platform/held_folder.h"

#include <fcntl.h>
#include <linux/openat2.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>

#include "platform/native_path.h"
#include "platform/os_error.h"

namespace vlt {
namespace {

// What was opened tells by which path it can be reached.
int OpenAndLook(const char* path, int flags) {
  const int descriptor = open(path, flags);
  if (descriptor < 0 || PathNow(descriptor) == path) return descriptor;
  close(descriptor);
  errno = ELOOP;
  return -1;
}

}  // namespace

int OpenWithoutLinks(const char* path, int flags) {
  open_how how = {};
  how.flags = static_cast<uint64_t>(flags);
  how.resolve = RESOLVE_NO_SYMLINKS;
  const auto descriptor = static_cast<int>(syscall(SYS_openat2, AT_FDCWD, path, &how, sizeof how));
  // Older systems do not know the call, and some containers forbid it.
  const bool isMissing = descriptor < 0 && (errno == ENOSYS || errno == EPERM);
  return isMissing ? OpenAndLook(path, flags) : descriptor;
}

HeldFolder::HeldFolder(std::string_view path) {
  std::string native = NativePath(path);
  if (native.size() > 1 && native.back() == '/') native.pop_back();
  descriptor_ = OpenWithoutLinks(native.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
  if (descriptor_ >= 0) return;
  if (errno == ELOOP) Fail(Error::Access);
  FailOs();
}

HeldFolder::~HeldFolder() {
  close(descriptor_);
}

std::string HeldFolder::PathOf(std::string_view name) const {
  return LinkTo(descriptor_).append("/").append(name);
}

}  // namespace vlt
