#include "devices/paper/paper.h"

#include "platform/library.h"
#include "platform/path.h"

namespace vlt {

Paper* LoadPaper(std::string& reason) {
  static Libraries libraries;  // what it has loaded cannot be unloaded
  const int64_t library =
      libraries.Load(std::string(FolderPart(OwnFile())) + "libvltpaper.so");
  if (auto open = reinterpret_cast<OpenPaper>(libraries.Find(library, kOpenPaperName)))
    return open();
  reason = libraries.LastFailure();
  return nullptr;
}

}  // namespace vlt
