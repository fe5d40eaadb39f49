#include "devices/paper/paper.h"

#include "platform/library.h"
#include "platform/process.h"

namespace vlt {

Paper* LoadPaper(std::string& reason) {
  static Libraries libraries;  // what it has loaded cannot be unloaded
  const std::string program = ProgramPath();
  const int64_t library =
      libraries.Load(program.substr(0, program.rfind('/') + 1) + "libvltpaper.so");
  if (auto open = reinterpret_cast<OpenPaper>(libraries.Find(library, kOpenPaperName)))
    return open();
  reason = libraries.LastFailure();
  return nullptr;
}

}  // namespace vlt
