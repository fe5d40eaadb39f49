#include "platform/native_mark.h"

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

}  // namespace vlt
