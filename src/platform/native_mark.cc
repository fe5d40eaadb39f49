#include "platform/native_mark.h"

#include <sys/stat.h>

#include "platform/os_error.h"
#include "platform/process.h"

namespace vlt {

const std::string& NativeMagic() {
  static const std::string magic = [] {
    constexpr size_t kLetters = 3;
    std::string own = EnvironmentValue("VLT__ID").value_or("");
    return '[' + (own.size() < kLetters ? "Vlt" : own.substr(0, kLetters));
  }();
  return magic;
}

std::string NativeMark(std::string_view kind) {
  return NativeMagic() + std::string(kind) + ']';
}

bool MayAct(int descriptor) {
  struct stat status;
  if (fstat(descriptor, &status) != 0) FailOs();
  return (status.st_mode & (S_IXUSR | S_IXGRP | S_IXOTH)) != 0;
}

}  // namespace vlt
