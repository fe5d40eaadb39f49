#include "host/session_port.h"

#include <algorithm>

#include "base/encoding.h"
#include "channels/channels.h"
#include "core/waiting.h"
#include "devices/remote/remote_channel.h"
#include "host/device_terminal.h"
#include "host/terminal_channel.h"
#include "platform/clock.h"
#include "platform/standard_streams.h"
#include "terminal/dialogs.h"
#include "terminal/input_ring.h"
#include "terminal/screen.h"

namespace vlt {

static const CallbackSource kTypedLines = {"typed lines"};

Session::Port::Port(Session& session) : session_(session) {
  CallbackScheduler& callbackScheduler = session.wait_.callbackScheduler();
  callbackScheduler.allows = [this](const CallbackSource& source, int who, bool isIdle) {
    return Allows(source, who, isIdle);
  };
  callbackScheduler.onBlockedTooLong = [this] { session_.in_.channels->StopBlockingCallbacks(); };
  session.wait_.save = [this] { session_.in_.channels->SaveFiles(); };
  InputRing& ring = session.terminal_.ring();
  ring.onInput = [this] { HearOfInput(); };
  ring.isUntold = [this] {
    WaitPoint& wait = session_.wait_;
    // If the callback for typed lines itself reads the next line, it needs no further callback,
    // however long the user types.
    if (inputNews_ && wait.callbackScheduler().IsRunning(kTypedLines))
      wait.Forget(std::exchange(inputNews_, 0));
    return inputNews_ &&
           wait.callbackScheduler().MayRun(kTypedLines, {Awaited::kUsers}, wait.Now());
  };
}

// The next interpreter after START uses the same wait point.
Session::Port::~Port() {
  WaitPoint& wait = session_.wait_;
  for (const int timer : timers_) wait.Forget(timer);
  if (inputNews_) wait.Forget(inputNews_);
  wait.callbackScheduler().allows = nullptr;
  wait.callbackScheduler().onBlockedTooLong = nullptr;
  wait.save = nullptr;
  session_.terminal_.ring().onInput = nullptr;
  session_.terminal_.ring().isUntold = nullptr;
}

// --- Callbacks ---

// Holds back callbacks of other programs and clients during a transaction, and all callbacks while
// a record is locked, unless the program is only waiting for time or users. The callbacks would
// find the record locked, or read changes that a rollback undoes.
bool Session::Port::Allows(const CallbackSource& source, int who, bool isIdle) {
  ChannelPort& channels = *session_.in_.channels;
  const bool isAllowed = !(source.isForOthers && channels.HasTransaction(who)) &&
                         (isIdle || !channels.HasRecordLock(who));
  keepsOut_ |= !isAllowed;
  return isAllowed;
}

void Session::Port::CallbacksUnblocked() {
  if (!std::exchange(keepsOut_, false)) return;
  isExpected_ = true;
  session_.in_.Request(0);
}

// --- Waiting, timers and input ---

static constexpr int kMostGlances = 10;

// Most statements are faster than a look at the clock, so this is done only now and then. After a
// slow statement, more of them are likely, so the next looks come sooner: Ctrl+C must not wait for
// a thousand slow statements.
bool Session::Port::IsTimeToLook() {
  constexpr int kSoon = 4, kGlancesAfterSlowOne = 25;  // a hundred statements
  constexpr int64_t kSlow = 10;                        // milliseconds
  const int64_t now = RecentTicks();
  if (now - glancedAt_ > kSlow) soonGlances_ = kGlancesAfterSlowOne;
  if (soonGlances_ > 0) {
    --soonGlances_;
    session_.in_.budget = kSoon;
  }
  if (now == glancedAt_ && ++glances_ < kMostGlances) return false;
  glancedAt_ = now;
  glances_ = 0;
  return true;
}

void Session::Port::BetweenStatements() {
  const bool isExpected = std::exchange(isExpected_, false);
  const bool isTime = IsTimeToLook();
  // A debugger that asks for the position needs the statement that took the time, not one after it.
  if (session_.debugLink_ && session_.debugLink_->IsConnected()) session_.in_.budget = 0;
  if (!isTime && !isExpected) return;
  ++session_.in_.outside;
  TerminalOf(session_.in_).FlushIfDue();
  session_.in_.channels->FlushIfDue();
  if (IsServiceDue() || isExpected) session_.wait_.Serve(0, Asked(Awaited::kAnything));
  const Terminal& terminal = TerminalOf(session_.in_);  // events may have redirected it
  if (!EndsWith(session_.in_, terminal)) return;
  EndInterpreter(session_.in_);
  // The reader of a pipe may take only what it needs, like "head": that is no error.
  if (terminal.kind() != Terminal::Kind::kStream) session_.in_.exitCode = 1;
}

// Windows, timers and callbacks are served while a program computes, and Ctrl+C works in a window,
// where it is only a key. This costs more than a statement, so it is done at intervals. The first
// time, it waits until the terminal has shown some output, since the window would be empty
// otherwise.
bool Session::Port::IsServiceDue() {
  constexpr int kInterval = 10, kUntilFirst = 50;  // milliseconds
  const int64_t now = Ticks();
  if (servedAt_ == 0) servedAt_ = now + kUntilFirst - kInterval;
  if (now - servedAt_ < kInterval) return false;
  servedAt_ = now;
  return true;
}

// Output of events appears during the wait.
bool Session::Port::WaitFor(const std::function<bool()>& done, int hundredths, Awaited what) {
  const auto isShownAndDone = [&] {
    TerminalOf(session_.in_).Flush();
    return done();
  };
  const bool isDone = HostPort::WaitFor(isShownAndDone, hundredths, Asked(what));
  glances_ = kMostGlances;  // other code may have changed anything: the next look checks everything
  session_.in_.Request(0);
  return isDone;
}

int Session::Port::StartTimer(int milliseconds, std::function<void()> handler) {
  timers_.push_back(session_.wait_.Every(milliseconds, std::move(handler)));
  return timers_.back();
}

int Session::Port::StartTimer(int milliseconds, CallbackSource source,
                              std::function<void()> handler) {
  timers_.push_back(session_.wait_.Every(milliseconds, std::move(source), std::move(handler)));
  return timers_.back();
}

void Session::Port::StopTimer(int number) {
  std::erase(timers_, number);
  session_.wait_.Forget(number);
}

bool Session::Port::HasKey() {
  Terminal& terminal = TerminalOf(session_.in_);
  const bool isThere = !terminal.ring().IsEmpty();
  if (!isThere) terminal.view().AwaitsKey();
  return isThere;
}

void Session::Port::PreInput(int code) {
  TerminalOf(session_.in_).PutEvent(code);
}

void Session::Port::AttendInput(bool on) {
  attendsInput_ = on;
  session_.terminal_.AttendInput(on);
  if (session_.terminal_.HasInput()) HearOfInput();
}

// If code that is interrupted waits for the next line, it reads it before this callback runs.
void Session::Port::HearOfInput() {
  if (!attendsInput_ || inputNews_) return;
  inputNews_ = session_.wait_.ScheduleCallback(kTypedLines, [this] {
    inputNews_ = 0;
    if (session_.terminal_.HasInput()) session_.in_.objects->InputArrived(0);
  });
  isExpected_ = true;
  session_.in_.Request(0);
}

// --- Dialogs and messages ---

// Without a user, the text is only printed. On a terminal that shows lines in sequence, the
// question is one of them.
bool Session::Port::ShowBox(const BoxContents& box) {
  Terminal& terminal = TerminalOf(session_.in_);
  if (!terminal.IsAttended()) {
    WriteToStandardError(ToUtf8(box.caption + " " + box.text) + "\n");
    if (box.timeLimit > 0) Wait(box.timeLimit);
    return box.buttons != BoxButtons::kYesNo;
  }
  const int onTop = session_.settings_.Number("Config", "ForceMessageBoxOnTop");
  if (onTop < 0) return box.buttons == BoxButtons::kOk || box.buttons == BoxButtons::kOkCancel;
  const bool isElsewhere = terminal.kind() == Terminal::Kind::kRemote;
  const bool isWindow = terminal.kind() == Terminal::Kind::kWindow;
  return isWindow || isElsewhere || !terminal.screen().flowing() ? AskInBox(box, onTop > 0)
                                                                 : AskInLine(box);
}

bool Session::Port::AskInBox(const BoxContents& box, bool onTop) {
  static const std::vector<std::string> kButtons[] = {
      {"OK"}, {"OK", "Cancel"}, {"&Yes", "&No"}, {"&Retry", "Cancel"}};
  ui::Question question{.title = box.caption, .text = box.text, .onTop = onTop};
  if (box.buttons == BoxButtons::kRetryCancel) question.icon = ui::Question::kWarning;
  question.buttons = kButtons[static_cast<int>(box.buttons)];
  question.atEscape = static_cast<int>(question.buttons.size());
  Terminal& terminal = TerminalOf(session_.in_);
  terminal.Flush();
  const Dialogs::Answer answer =
      terminal.dialogs().Ask(question, box.timeLimit < 0 ? -1 : box.timeLimit * 10);
  return answer.timedOut || answer.button == 1;
}

// The user agrees with Y or Enter.
bool Session::Port::AskInLine(const BoxContents& box) {
  constexpr const char* kAnswers[] = {" (Enter)", " (Enter, or N for Cancel)", " (Y or N)",
                                      " (Enter, or N for Cancel)"};
  session_.ShowLine(box.caption + " " + box.text + kAnswers[static_cast<int>(box.buttons)]);
  const std::optional<uint8_t> key = TerminalOf(session_.in_).ReadKey(box.timeLimit);
  if (!key && box.timeLimit >= 0) return true;
  if (box.buttons == BoxButtons::kYesNo) return key && (*key == 'Y' || *key == 'y');
  return key && *key != 'N' && *key != 'n';
}

bool Session::Port::AskPrinter(PrintQuestion& question) {
  Terminal& terminal = TerminalOf(session_.in_);
  const bool wantsFile = question.printers.empty();
  // A client would be asked for printers and files that don't exist on its machine.
  const bool isElsewhere = IsRedirected(session_.in_) || ClientOf(session_.in_);
  if (!terminal.IsAttended() || isElsewhere) return !wantsFile;
  terminal.Flush();
  Dialogs& dialogs = terminal.dialogs();
  question.settings =
      wantsFile
          ? dialogs.AskFile({.kind = ui::FileQuestion::kSave, .title = "Print data file"})
          : dialogs.AskPrinter(
                {.title = "Print", .printers = question.printers, .settings = question.settings});
  return !question.settings.empty();
}

void Session::Port::Warn(std::string_view text) {
  if (TerminalOf(session_.in_).IsAttended() && MayCommand(session_.in_))
    session_.ShowLine(text);
  else
    WriteToStandardError(ToUtf8(text) + "\n");
}

void Session::Port::ReportFault(std::string_view text) {
  if (TerminalOf(session_.in_).IsAttended() && MayCommand(session_.in_))
    session_.ShowLine(text, true);
  else
    session_.Complain({std::string(text)});
}

void Session::Port::Log(std::string_view text) {
  const Interpreter& in = session_.in_;
  session_.log_.Write(Clock(), in.level->program->name, in.CurrentLine(), text);
}

}  // namespace vlt
