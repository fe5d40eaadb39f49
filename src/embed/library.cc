// The library by which other programs run BASIC. It doesn't interfere with them: no signal is
// caught, nothing is written to standard output, and the process does not end here.
#include "platform/library.h"

#include <memory>
#include <mutex>
#include <thread>

#include "builtins/commands/command_entry.h"
#include "host/session.h"
#include "host/start.h"
#include "platform/signals.h"
#include "platform/wait.h"
#include "terminal/terminal.h"

namespace vlt {
namespace {

// The library folder is next to this file, wherever the program is that has loaded it.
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
    struct Depth {
      explicit Depth(int& d) : depth(d) { ++depth; }
      ~Depth() { --depth; }
      int& depth;
    } inside(depth_);
    return (depth_ > 1 ? CarryOutInside : CarryOut)(session_.interpreter(), block);
  }
  bool IsOfThisThread() const { return std::this_thread::get_id() == thread_; }
  bool IsBusy() const { return depth_ > 0; }
  void Wake() { wait_.Wake(); }

 private:
  const std::thread::id thread_ = std::this_thread::get_id();
  int depth_ = 0;  // nesting: a command may call code that sends another one
  WaitPoint wait_;
  std::unique_ptr<Terminal> terminal_ = Terminal::OpenHidden(wait_);
  Session session_{ReadCommandLine(StartWords()), wait_, *terminal_};
};

// A process has a single interpreter, as it has a single copy of this library. Its files are closed
// when the process ends. Only the thread that started the interpreter can end it, so once that
// thread has passed this lock, it can use the interpreter as long as it works.
std::recursive_mutex changing;
std::unique_ptr<Embedded> theOne;

Embedded& Started() {
  const std::lock_guard lock(changing);
  if (!theOne) theOne = std::make_unique<Embedded>();
  if (!theOne->IsOfThisThread()) throw CommandFailure{"<Commands come from one thread>"};
  return *theOne;
}

int End() {
  const std::lock_guard lock(changing);
  if (theOne && (!theOne->IsOfThisThread() || theOne->IsBusy())) return 0;
  theOne.reset();
  return 1;
}

void EndWhatRuns() {
  RequestEnd();
  const std::lock_guard lock(changing);
  if (theOne) theOne->Wake();
}

}  // namespace
}  // namespace vlt

#define VLT_EXPORT extern "C" __attribute__((visibility("default")))

VLT_EXPORT int VltInitialize(int32_t) {
  return vlt::Guarded(nullptr, [] { return vlt::Started(), 1; });
}

VLT_EXPORT int VltUnInitialize(void) {
  return vlt::Guarded(nullptr, vlt::End);
}

VLT_EXPORT void VltEnd(void) {
  vlt::Guarded(nullptr, [] { return vlt::EndWhatRuns(), 1; });
}

VLT_EXPORT int VltCommand(VltBlock* block) {
  if (!block) return 0;
  return vlt::Guarded(block, [block] { return vlt::Started().Command(*block); });
}
