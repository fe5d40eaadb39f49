#include "keyed/channel/keyed.h"

#include <algorithm>
#include <climits>

#include "builtins/state.h"
#include "channels/channels.h"
#include "channels/state.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/waiting.h"
#include "keyed/channel/keyed_channel.h"
#include "keyed/channel/state.h"
#include "keyed/channel/statements.h"
#include "platform/clock.h"
#include "platform/signals.h"

namespace vlt {

namespace {

// Waits while others keep a file for themselves. They do so for microseconds; longer only while they rebuild keys or
// have a transaction open. A plain statement waits as long as it takes. A statement that says how long it tries, and
// any statement inside a transaction, gives up: otherwise two transactions that wait for each other's files would be in
// a deadlock.
class FileWait {
 public:
  explicit FileWait(Interpreter& in) : in_(in) {}

  // Called every few milliseconds while the file is locked.
  void operator()() {
    in_.channels->Flush();
    const int64_t now = Ticks();
    if (now - asked_ > kPause) since_ = now;  // the last wait was for something else
    const int64_t waited = now - since_;
    // The signal is handled before the statement is retried, or after it has failed.
    if (SignalPending() || (waited > kSecond && IsInterrupted(in_))) Fail(Error::Busy);
    const BusyWait& busy = CurrentRequest(in_).busy;
    const bool isLimited = busy.isGiven || in_.keyedState->transaction.IsOpen();
    if (isLimited) in_.Request(kPendingAgain);  // the time ends with the statement
    if (isLimited && !in_.errors.attempt.MayWait(kSecond * busy.seconds + kPause)) {
      ForbidRetry(in_, Error::Busy);
      Fail(Error::Busy);
    }
    // After a while, it is enough to look less often.
    in_.host->Wait(
        waited < kSecond ? 0 : (kSecond * in_.parameters[param::kMoreWaiting] + kPause) / 10);
    asked_ = Ticks();
  }

 private:
  static constexpr int kSecond = 1000, kPause = 200;  // in milliseconds

  Interpreter& in_;
  int64_t since_ = 0, asked_ = 0;
};

// BF is the memory for the blocks of all files, in buffers. If it is 0, FB counts, which is the number for each file.
// Ten buffers, the usual value, stand for the usual size of this cache.
void TakeParameters(Interpreter& in) {
  constexpr int kLeastBuffers = 3;
  constexpr size_t kBufferShare = BlockCache::kDefaultLimit / 10;
  constexpr uint64_t kMegabyte = uint64_t{1} << 20;
  const Parameters& p = in.parameters;
  KeyedFiles& files = in.keyedState->files;
  const int buffers =
      std::max(p[param::kSharedBuffers] ? p[param::kSharedBuffers] : p[param::kBuffersForEach],
               kLeastBuffers);
  files.SetMemory(static_cast<size_t>(buffers) * kBufferShare);
  files.mostRemembered = static_cast<size_t>(p[param::kRememberedPasswords]);
  files.host.usualSeparator = p[param::kFieldSeparator];
  files.host.segmentSize = static_cast<uint64_t>(p[param::kSegmentSize]) * kMegabyte;
  files.settings.lockToReplace = p[param::kLockToReplace];
  files.settings.anyNumberOfRecords = p[param::kFilesGrow];
  files.settings.partialFirstKey = p[param::kShortFirstKey];
  files.settings.previousIsLast = p[param::kKeysFollowOrder];
}

std::unique_ptr<Channel> Open(Interpreter& in, Opening& opening) {
  return std::make_unique<KeyedChannel>(in, opening);
}

constexpr ChannelKind Keyed(ChannelKind kind) {
  kind.open = Open;
  kind.hasKeys = kind.isKeyed = kind.countsRecords = kind.takesPosition = true;
  return kind;
}

}  // namespace

constinit const ChannelKind kKeyedKind =
    Keyed({.mark = "key]", .code = {2, 2, 'K'}, .hasJournal = true});
constinit const ChannelKind kKeyed2Kind =
    Keyed({.mark = "ky2]", .code = {2, 2, '2'}, .hasJournal = true});
constinit const ChannelKind kKeyedMemoryKind =
    Keyed({.names = {"*memory*;"}, .code = {0, 0, 'Y'}, .isPrivate = true});

void RegisterKeyed(Interpreter& in) {
  in.keyedState = std::make_shared<KeyedState>();
  KeyedFiles& files = in.keyedState->files;
  files.host.whileWaiting = FileWait(in);
  files.host.report = [&in](const std::string& text) { in.host->Log(text); };
  OnParameter(in, [&in](std::string_view name) {
    if (name == "PQ") in.keyedState->files.ForgetPasswords();
    TakeParameters(in);
  });
  TakeParameters(in);
  in.builtins->counters[67] = &in.keyedState->rebuiltEntries;
  in.builtins->counters[68] = &files.passwordChecks;
  StateOf(in).waitForTurn = [](Channel& channel, int milliseconds) {
    return channel.kind.IsKeyedFile() &&
           static_cast<KeyedChannel&>(channel).WaitForTurn(milliseconds);
  };
  for (const ChannelKind* kind : {&kKeyedKind, &kKeyed2Kind, &kKeyedMemoryKind})
    AddChannelKind(in, *kind);
  RegisterKeyedCreation(in);
  RegisterKeyStatements(in);
  RegisterDescribedFiles(in);
  RegisterKeyedTransactions(in);
  RegisterKeyedPasswords(in);
}

}  // namespace vlt
