// The library by which other programs run BASIC. It leaves them alone: no signal is caught, nothing is
// written to standard output, and the process does not end here.
#include "platform/library.h"

#include <memory>
#include <thread>

#include "builtins/commands/command_entry.h"
#include "host/session.h"
#include "host/start.h"
#include "host/terminal/terminal.h"
#include "platform/wait.h"

namespace vlt {
namespace {

// The library folder lies beside this file, wherever the program is that has loaded it.
std::vector<std::string> StartWords() {
  return {"-L:" + FindLibraryFolder("", OwnFile())};
}

class Embedded {
 public:
  Embedded() {
    if (!session_.Begin()) throw CommandFailure{"<The library folder is missing or damaged>"};
  }
  ~Embedded() { session_.End(); }

  int Command(VltBlock& block) {
    if (std::this_thread::get_id() != thread_)
      throw CommandFailure{"<Commands come from one thread>"};
    return CarryOut(session_.interpreter(), block);
  }

 private:
  const std::thread::id thread_ = std::this_thread::get_id();
  WaitPoint wait_;
  std::unique_ptr<Terminal> terminal_ = Terminal::OpenHidden(wait_);
  Session session_{ReadCommandLine(StartWords()), wait_, *terminal_};
};

// A process has one, as it has one library. Its files are closed when the process ends.
std::unique_ptr<Embedded>& TheOne() {
  static std::unique_ptr<Embedded> one;
  return one;
}

}  // namespace
}  // namespace vlt

#define VLT_EXPORT extern "C" __attribute__((visibility("default")))

VLT_EXPORT int VltInitialize(int32_t) {
  return vlt::Guarded(nullptr, [] {
    if (!vlt::TheOne()) vlt::TheOne() = std::make_unique<vlt::Embedded>();
    return 1;
  });
}

VLT_EXPORT int VltUnInitialize(void) {
  return vlt::Guarded(nullptr, [] {
    vlt::TheOne().reset();
    return 1;
  });
}

VLT_EXPORT int VltCommand(VltBlock* block) {
  if (!block) return 0;
  return vlt::Guarded(block, [block] {
    if (!vlt::TheOne()) vlt::TheOne() = std::make_unique<vlt::Embedded>();
    return vlt::TheOne()->Command(*block);
  });
}
