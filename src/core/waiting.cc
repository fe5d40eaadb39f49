/*
 * Lets statements wait for a condition, a descriptor or a busy resource and still react to
 * signals. TakeSignals only notes a signal in the interpreter; RetryWhileBusy looks at these notes
 * between two attempts and then raises the interruption, tries again or gives up.
 */
#include "core/waiting.h"

#include "core/executed_text.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "platform/delayed_interrupts.h"

namespace vlt {

WaitPoint& HostPort::waitPoint() {
  if (!ownWaitPoint_) ownWaitPoint_ = std::make_shared<WaitPoint>();
  return *ownWaitPoint_;
}

bool HostPort::WaitFor(const std::function<bool()>& done, int hundredths, Awaited what) {
  bool isDone = false;
  // The condition comes first, so its success counts even if a signal is pending. False means that
  // time ran out or a signal came. A negative time waits forever; 5 hundredths are passed on as
  // 50.
  waitPoint().Until([&] { return (isDone = done()) || SignalPending(); },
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
  DeliverInterrupts();
}

void LogRequestToEnd(Interpreter& in) {
  if (!std::exchange(in.isEndLogged, true)) in.host->Log("External task terminate received");
}

bool TakeSignals(Interpreter& in) {
  DeliverOldInterrupts();
  // A request to end goes before an interrupt, which stays pending for a later call.
  if (EndRequested() && !in.isEnding) {
    LogRequestToEnd(in);
    EndInterpreter(in);
    in.exitCode = 1;  // the program didn't finish its work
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
  // A stop counts even if interrupts are turned off.
  return (in.interrupts && !in.interruptSettings.off) || (in.pending & kPendingStop);
}

void ForbidRetry(Interpreter& in, Error error) {
  if (error != Error::Busy) return;
  in.errors.attempt.gaveUp = true;
  in.Request(kPendingAgain);
}

void ReachStatement(Interpreter& in, Error error) {
  in.errors.origin.reached = in.step;
  ForbidRetry(in, error);
}

void RaiseBusy(Interpreter& in) {
  ForbidRetry(in, Error::Busy);
  RaiseError(in, Error::Busy);
}

// Returns true if an interruption can be served now, between statements. A string of EXECUTE runs
// to its end first, unless the whole run ends.
static bool CanBeServed(const Interpreter& in) {
  const bool isInText = in.step && in.step->line && in.step->line->executed;
  return IsInterrupted(in) && (!isInText || (in.pending & kPendingStop));
}

void RetryWhileBusy(Interpreter& in, Callable work, WhenInterrupted then) {
  // With a trap active, the work runs once and its errors pass straight through.
  if (in.errors.traps > 0) return work();
  while (const std::optional<Error> failed = CatchError(in, work)) {
    const bool isBusy = failed == Error::Busy;
    const bool looksAgain = isBusy && in.channels->RetryBusy();
    // Checked before the other outcomes, so an interruption ends the loop even if another attempt
    // would be allowed.
    if ((isBusy || failed == Error::Interrupted) && CanBeServed(in))
      then == WhenInterrupted::kGiveUp ? RaiseBusy(in) : RaiseError(in, Error::Interrupted);
    if (!isBusy) RaiseError(in, *failed);
    if (!looksAgain) RaiseBusy(in);
  }
}

bool WaitForDescriptor(Interpreter& in, Watched descriptor, int hundredths) {
  struct Watch {
    WaitPoint& wait;
    int number = 0;
    bool isReady = false;
    // Stops watching: nothing reads the descriptor while program code runs, and that code must be
    // able to sleep.
    void TakeNote() {
      isReady = true;
      wait.Forget(number);
    }
    // The callback refers to this local object, so the registration must end with it, also after a
    // timeout or an error.
    ~Watch() { wait.Forget(number); }
  } watch{in.host->waitPoint()};
  auto takeNote = [&watch] { watch.TakeNote(); };
  watch.number = descriptor.forReading ? watch.wait.OnReadable(descriptor.descriptor, takeNote)
                                       : watch.wait.OnWritable(descriptor.descriptor, takeNote);
  return in.host->WaitFor([&watch] { return watch.isReady; }, hundredths);
}

}  // namespace vlt
