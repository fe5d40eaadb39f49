#include "platform/console.h"

#include <poll.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdlib>
#include <cstring>

#include "platform/os_error.h"
#include "platform/signals.h"
#include "platform/standard_streams.h"

namespace vlt {
namespace {

struct Sequence {
  char bytes[200];
  size_t length = 0;

  explicit Sequence(std::string_view text) : length(std::min(text.size(), sizeof bytes)) {
    std::memcpy(bytes, text.data(), length);
  }
};

const Sequence kBelowPicture("\x1b[999;1H\n");

// State that a signal handler needs to restore the terminal. It is complete before the handlers can see it.
struct Terminal {
  termios before;
  termios ours;
  Sequence greeting;
  Sequence farewell;
  std::atomic<bool> taken{false};
  std::atomic<bool> wanted{false};  // false while a command of the user has the terminal
  std::atomic<bool> hasPicture{false};
};

std::atomic<Terminal*> theTerminal{nullptr};
std::atomic<RepaintReason> repaintWish{RepaintReason::kNone};

void Send(const Sequence& sequence) {
  for (size_t done = 0; done < sequence.length;) {
    ssize_t n = write(STDOUT_FILENO, sequence.bytes + done, sequence.length - done);
    if (n < 0 && errno != EINTR) return;
    if (n > 0) done += n;
  }
}

// Returns true if the signals of the terminal's keys reach this process. They don't if a session
// was created only for this process, as by su -c.
bool IsOfOurSession() {
  return tcgetpgrp(STDIN_FILENO) >= 0 || errno != ENOTTY;
}

// In the background, the terminal belongs to another program, and changing it would stop this process.
bool InForeground() {
  return tcgetpgrp(STDIN_FILENO) == getpgrp() || !IsOfOurSession();
}

void GiveBackNow() {
  Terminal* terminal = theTerminal;
  if (!terminal || !terminal->taken.exchange(false) || !InForeground()) return;
  if (terminal->hasPicture) Send(kBelowPicture);
  Send(terminal->farewell);
  tcsetattr(STDIN_FILENO, TCSANOW, &terminal->before);
}

void TakeNow(bool wasStopped) {
  Terminal* terminal = theTerminal;
  if (!terminal || !terminal->wanted || !InForeground()) return;
  terminal->taken = true;
  tcsetattr(STDIN_FILENO, TCSANOW, &terminal->ours);
  Send(terminal->greeting);
  repaintWish = wasStopped ? RepaintReason::kResumed : RepaintReason::kSuspended;
}

void WishForNewSize() {
  RepaintReason none = RepaintReason::kNone;
  repaintWish.compare_exchange_strong(none, RepaintReason::kResized);
}

termios SingleKeys(termios mode) {
  // Every key arrives as it was typed, except for those of job control. Output stays as it is,
  // since other programs end their lines with a line feed only.
  mode.c_iflag &= ~(ICRNL | INLCR | IGNCR | IXON | IXOFF | ISTRIP | INPCK | BRKINT | PARMRK);
  mode.c_lflag &= ~(ICANON | ECHO | ECHONL | IEXTEN);
  if (IsOfOurSession())
    mode.c_lflag |= ISIG | NOFLSH;  // Ctrl+C keeps what was typed ahead
  else
    mode.c_lflag &= ~ISIG;             // it would end the program that has begun the session
  mode.c_cc[VQUIT] = _POSIX_VDISABLE;  // also Ctrl+4 on most keyboards, and it would end us unasked
  mode.c_cc[VMIN] = 1;
  mode.c_cc[VTIME] = 0;
  return mode;
}

// For a terminal where Ctrl+C isn't a signal: removes it from the input and requests an interrupt.
std::string WithoutInterrupts(std::string bytes) {
  constexpr char kInterruptKey = 3;
  if (std::erase(bytes, kInterruptKey) > 0) RequestInterrupt();
  return bytes;
}

bool IsTyped() {
  return isatty(STDIN_FILENO) && isatty(STDOUT_FILENO);
}

bool KnowsOnlyLines() {
  const char* name = std::getenv("TERM");
  return name && std::string_view(name) == "dumb";
}

}  // namespace

bool Console::IsThere() {
  return IsTyped() && !KnowsOnlyLines();
}

bool Console::IsDumb() {
  return IsTyped() && KnowsOnlyLines();
}

Console::Console(std::string_view greeting, std::string_view farewell) {
  termios before;
  if (tcgetattr(STDIN_FILENO, &before) != 0) FailOs();
  theTerminal = new Terminal{before, SingleKeys(before), Sequence(greeting), Sequence(farewell)};
  CatchSignals();
  SetTerminalHooks({GiveBackNow, TakeNow, WishForNewSize});
  // exit() doesn't run the destructors of local variables.
  [[maybe_unused]] static const int registered = std::atexit(GiveBackNow);
  Resume();
}

Console::~Console() {
  Suspend();
  SetTerminalHooks({});
  delete theTerminal.exchange(nullptr);
}

void Console::ShowsPicture(bool shows) {
  theTerminal.load()->hasPicture = shows;
}

void Console::Suspend() {
  theTerminal.load()->wanted = false;
  GiveBackNow();
}

void Console::Resume() {
  theTerminal.load()->wanted = true;
  TakeNow(true);
}

ConsoleSize Console::Size() const {
  winsize size = {};
  ioctl(STDOUT_FILENO, TIOCGWINSZ, &size);
  return {size.ws_col, size.ws_row};
}

bool Console::SendsSignals() const {
  return (theTerminal.load()->ours.c_lflag & ISIG) != 0;
}

bool Console::IsOthers() const {
  return !InForeground();
}

// The system stops a background process that changes the terminal, until a shell gives it the
// foreground. A program that keeps running isn't notified by any shell.
void Console::AwaitForeground() {
  if (!InForeground() && tcdrain(STDIN_FILENO) != 0 && errno != EINTR) gone_ = true;
  if (!theTerminal.load()->taken) TakeNow(true);
}

RepaintReason Console::TakeRepaintReason() {
  return repaintWish.exchange(RepaintReason::kNone);
}

std::string Console::Read(int milliseconds) {
  pollfd input = {STDIN_FILENO, POLLIN, 0};
  if (poll(&input, 1, milliseconds) <= 0) return {};
  char bytes[4096];
  ssize_t n = read(STDIN_FILENO, bytes, sizeof bytes);
  if (n > 0) return WithoutInterrupts({bytes, static_cast<size_t>(n)});
  if (n == 0 || (errno != EINTR && errno != EAGAIN)) gone_ = true;
  return {};
}

void Console::Write(std::string_view bytes) {
  if (!gone_) gone_ = WriteToStandardOutput(bytes) != 0;
}

}  // namespace vlt
