#include "platform/signals.h"

#include <poll.h>
#include <signal.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <thread>

#include "platform/clock.h"
#include "platform/delayed_interrupts.h"
#include "platform/end_signal.h"

namespace vlt {

std::atomic<int> signals_detail::interrupts{0};

namespace {

using signals_detail::interrupts;

constexpr int kPatience = 6;

std::atomic<int> listener{-1};  // event that signals raise; -1: none
std::atomic<bool> isInterruptKey{false};
std::atomic<int> interruptsSoFar{0};
std::atomic<int> endSignal{0};          // the signal that asked the process to end
std::atomic<bool> endRequested{false};  // by a user, in a dialog
std::atomic<int> othersInterrupted{0};  // number of programs that Ctrl+C is meant for
std::atomic<int> interruptsHeldBack{0}, heldInterrupts{0};
std::atomic<int64_t> heldSince{0};
std::atomic<int> stopsHeldBack{0};
std::atomic<bool> stopWaits{false};
std::atomic<bool> hasGoneOn{false};  // after a stop
TerminalHooks terminal;

// Returns true if the interrupt takes effect at once.
bool CountInterrupt() {
  if (interruptsHeldBack == 0) {
    ++interrupts;
    return true;
  }
  if (heldInterrupts++ == 0) heldSince = Ticks();
  return false;
}

template <typename... Arguments>
void CallHook(void (*hook)(Arguments...), Arguments... arguments) {
  if (hook) hook(arguments...);
}

// Ends the process by the default action of the signal, so that the parent process sees the reason.
void Die(int signal) {
  CallHook(terminal.suspend);
  ::signal(signal, SIG_DFL);
  raise(signal);
}

// Stops the process by the default action of SIGTSTP. The system leaves this out where no shell
// could continue the process, which would then keep its locks for good. In this case, no SIGCONT
// follows, so the terminal is taken over again here.
void Stop() {
  CallHook(terminal.suspend);
  hasGoneOn = false;
  struct sigaction usual = {}, ours = {};
  usual.sa_handler = SIG_DFL;
  sigaction(SIGTSTP, &usual, &ours);
  raise(SIGTSTP);
  sigset_t stop, before;
  sigemptyset(&stop);
  sigaddset(&stop, SIGTSTP);
  pthread_sigmask(SIG_UNBLOCK, &stop, &before);  // here it stops
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
  sigaction(SIGTSTP, &ours, nullptr);
  if (!hasGoneOn) CallHook(terminal.resume, false);
}

void Handle(int signal, siginfo_t* info, void*) {
  int error = errno;
  switch (signal) {
    case SIGINT:
      if (othersInterrupted > 0) break;
      ++interruptsSoFar;
      // The terminal has sent this signal, not another process.
      isInterruptKey = info->si_code == SI_KERNEL && (interrupts == 0 || isInterruptKey);
      if (CountInterrupt() && interrupts > kPatience) Die(signal);
      break;
    case SIGTERM:
    case SIGHUP:
    case SIGQUIT:
      if (endSignal.exchange(signal)) Die(signal);
      break;
    case SIGTSTP:
      if (stopsHeldBack > 0) {
        stopWaits = true;
        break;
      }
      Stop();
      break;
    case SIGCONT:
      hasGoneOn = true;
      CallHook(terminal.resume, true);
      break;
    case SIGWINCH:
      CallHook(terminal.resized);
      break;
    default:
      Die(signal);
  }
  // A window system continues to sleep after a signal, so the signal alone would not end its wait.
  const uint64_t one = 1;
  if (listener >= 0) [[maybe_unused]]
    ssize_t written = write(listener, &one, sizeof one);
  errno = error;
}

}  // namespace

void CatchSignals() {
  // The handlers need a stack of their own, since they also report that recursion has used up the stack.
  static char spareStack[32768];
  stack_t stack = {};
  stack.ss_sp = spareStack;
  stack.ss_size = sizeof spareStack;
  sigaltstack(&stack, nullptr);

  struct sigaction action = {};
  action.sa_sigaction = Handle;
  action.sa_flags = SA_ONSTACK | SA_RESTART | SA_SIGINFO;
  for (int signal : {SIGINT, SIGTERM, SIGHUP, SIGTSTP, SIGCONT, SIGWINCH, SIGQUIT, SIGILL, SIGABRT,
                     SIGBUS, SIGFPE, SIGSEGV}) {
    // Signals that the parent process ignores stay ignored (nohup, a job in the background).
    struct sigaction before = {};
    sigaction(signal, &action, &before);
    if (before.sa_handler == SIG_IGN) ::signal(signal, SIG_IGN);
  }
  // If a reader has gone away, or a file may not grow, the write fails, and the process doesn't end.
  ::signal(SIGPIPE, SIG_IGN);
  ::signal(SIGXFSZ, SIG_IGN);
}

void RequestInterrupt() {
  isInterruptKey = false;
  CountInterrupt();
}

bool IsInterruptKey() {
  return isInterruptKey;
}

int InterruptsSoFar() {
  return interruptsSoFar;
}

void ClearInterrupt() {
  interrupts = 0;
}

bool EndRequested() {
  return endRequested || endSignal != 0;
}

bool WasKilled() {
  return endSignal != 0 && endSignal != SIGINT;
}

void EndByInterrupt() {
  int none = 0;
  endSignal.compare_exchange_strong(none, SIGINT);
}

void EndWithPeer(int socket) {
  std::thread([socket] {
    pollfd watched = {socket, POLLRDHUP, 0};
    while (poll(&watched, 1, -1) < 0 && errno == EINTR) {
    }
    std::this_thread::sleep_for(std::chrono::seconds(1));
    kill(getpid(), SIGTERM);  // lets the interpreter end in good order
    std::this_thread::sleep_for(std::chrono::seconds(5));
    Die(SIGHUP);
  }).detach();
}

void EndAsRequested() {
  if (endSignal != 0) Die(endSignal);
}

void RequestEnd() {
  endRequested = true;
}

void SetSignalEvent(int event) {
  int nobody = -1;
  listener.compare_exchange_strong(nobody, event);
}

void ClearSignalEvent(int event) {
  listener.compare_exchange_strong(event, -1);
}

InterruptsIgnored::InterruptsIgnored() {
  ++othersInterrupted;
}

InterruptsIgnored::~InterruptsIgnored() {
  --othersInterrupted;
}

InterruptsDelayed::InterruptsDelayed() {
  ++interruptsHeldBack;
}

InterruptsDelayed::~InterruptsDelayed() {
  if (--interruptsHeldBack == 0) DeliverInterrupts();
}

// Counts as one, however often the key was pressed: its user has seen no reaction yet.
void DeliverInterrupts() {
  if (heldInterrupts.exchange(0) > 0) ++interrupts;
}

int DeliverOldInterrupts() {
  constexpr int64_t kLongest = 5000;
  if (heldInterrupts == 0) return -1;
  const int64_t left = heldSince + kLongest - Ticks();
  if (left > 0) return static_cast<int>(left);
  DeliverInterrupts();
  return -1;
}

StopsDelayed::StopsDelayed() {
  ++stopsHeldBack;
}

StopsDelayed::~StopsDelayed() {
  if (--stopsHeldBack == 0 && stopWaits && stopWaits.exchange(false)) raise(SIGTSTP);
}

bool StopPending() {
  return stopWaits;
}

void SetTerminalHooks(TerminalHooks hooks) {
  // No handler may see only some of these functions.
  sigset_t all, before;
  sigfillset(&all);
  pthread_sigmask(SIG_SETMASK, &all, &before);
  terminal = hooks;
  pthread_sigmask(SIG_SETMASK, &before, nullptr);
}

}  // namespace vlt
