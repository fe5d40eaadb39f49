#include "core/waiting.h"

#include "core/parameter_names.h"
#include "core/ports.h"

namespace vlt {

WaitPoint& HostPort::waitPoint() {
  if (!ownWaitPoint_) ownWaitPoint_ = std::make_shared<WaitPoint>();
  return *ownWaitPoint_;
}

bool HostPort::WaitFor(const std::function<bool()>& done, int hundredths, Awaited what) {
  bool isDone = false;
  waitPoint().Until([&] { return (isDone = done()) || SignalWaits(); },
                    hundredths < 0 ? WaitPoint::kForever : hundredths * 10, what);
  return isDone;
}

void EndInterpreter(Interpreter& in) {
  in.parameters[param::kEndsInsteadOfPrompt] = 1;
  in.Request(kPendingStop);
}

void EndWaitingRun(Interpreter& in) {
  in.Request(kPendingStop);
  RequestInterrupt();
}

bool TakeSignals(Interpreter& in) {
  if (EndRequested() && !in.isEnding) {
    EndInterpreter(in);
  } else if (InterruptPending()) {
    ClearInterrupt();
    in.interrupts = 1;
    in.Request(0);
  } else {
    return false;
  }
  return true;
}

bool IsInterrupted(const Interpreter& in) {
  return (in.interrupts && !in.interruptSettings.off) || (in.pending & kPendingStop);
}

void DontTryAgain(Interpreter& in, Error error) {
  if (error == Error::Busy) in.errors.gaveUp = in.step;
}

void ReachStatement(Interpreter& in, Error error) {
  in.errors.origin.reached = in.step;
  DontTryAgain(in, error);
}

void GiveUpWaiting(Interpreter& in) {
  in.errors.gaveUp = in.step;
  RaiseError(in, Error::Busy);
}

void Insist(Interpreter& in, const std::function<void()>& work, bool canBeginAnew) {
  if (in.errors.traps > 0) return work();
  bool isLast = false;
  for (int tries = 0; const std::optional<Error> failed = Protected(in, work); ++tries) {
    if (*failed == Error::Interrupted && !canBeginAnew && IsInterrupted(in)) GiveUpWaiting(in);
    if (*failed != Error::Busy) RaiseError(in, *failed);
    TakeSignals(in);
    if (canBeginAnew && IsInterrupted(in)) RaiseError(in, Error::Interrupted);
    // Most things are busy for moments only: one more try does before the statement fails.
    const bool goesOn = IsInterrupted(in)
                            ? !std::exchange(isLast, true)
                            : in.errors.gaveUp != in.step && in.channels->RetryBusy(tries);
    if (!goesOn) GiveUpWaiting(in);
  }
}

bool WaitForDescriptor(Interpreter& in, Watched descriptor, int hundredths) {
  struct Watch {
    WaitPoint& wait;
    int number = 0;
    bool isReady = false;
    // Nobody reads it while program code runs, which must be able to sleep nevertheless.
    void TakeNote() {
      isReady = true;
      wait.Forget(number);
    }
    ~Watch() { wait.Forget(number); }
  } watch{in.host->waitPoint()};
  auto takeNote = [&watch] { watch.TakeNote(); };
  watch.number = descriptor.forReading ? watch.wait.OnReadable(descriptor.descriptor, takeNote)
                                       : watch.wait.OnWritable(descriptor.descriptor, takeNote);
  return in.host->WaitFor([&watch] { return watch.isReady; }, hundredths);
}

}  // namespace vlt
