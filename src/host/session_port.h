// The host of the interpreter: connects the language to the session that it runs in.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "core/ports.h"
#include "host/remote/remote_terminal.h"
#include "host/session.h"
#include "host/terminal_functions.h"

namespace vlt {

class Session::Port : public HostPort, public OptionKeeper {
 public:
  explicit Port(Session& session);
  ~Port() override;

  // --- Waiting, timers and input ---
  void BetweenStatements() override;
  WaitPoint& waitPoint() override { return session_.wait_; }
  bool WaitFor(const std::function<bool()>& done, int hundredths, Awaited what) override;
  int StartTimer(int milliseconds, std::function<void()> handler) override;
  int StartTimer(int milliseconds, CallbackSource source, std::function<void()> handler) override;
  void StopTimer(int number) override;
  bool HasKey() override;
  void PreInput(int code) override;
  void AttendInput(bool on) override;
  void CallbacksUnblocked() override;

  // --- Dialogs and messages ---
  bool ShowBox(const BoxContents& box) override;
  bool AskPrinter(PrintQuestion& question) override;
  void Warn(std::string_view text) override;
  void ReportError(int error) override { session_.ReportError(error); }
  void ReportFailedCall(int error) override { session_.ReportFailedCall(error); }
  void ReportFault(std::string_view text) override;
  void ShowLine(std::string_view text, bool inErrorColour) override {
    session_.ShowLine(text, inErrorColour);
  }
  void ShowPages(std::string_view lines) override { session_.listing_.ShowPages(lines); }
  void SearchProgram(Cursor& c) override { session_.listing_.Search(c); }

  // --- End and restart of the run ---
  bool Stopped(bool byInterrupt) override { return session_.Stopped(byInterrupt); }
  void Start(const Restart& restart) override { session_.Start(restart); }
  int RunCommand(const Command& command) override { return session_.commands_.Run(command); }
  bool RunOnClient(std::string_view statement) override {
    return vlt::RunOnClient(session_.in_, statement);
  }

  // --- Logs and settings ---
  void Log(std::string_view text) override;
  std::string LogFile() override { return session_.log_.Path(); }
  void Trace(std::string_view text) override { session_.debugger_.Trace(text); }
  void TraceOnClient(std::string_view text) override {
    if (!session_.debugger_.TracesElsewhere()) vlt::TraceOnClient(session_.in_, text);
  }
  void MadeOption(std::string_view name, std::string_view value) override {
    session_.namedSettings_.Made(name, value);
  }

 private:
  bool IsTimeToLook();
  bool IsServiceDue();
  bool Allows(const CallbackSource& source, int who, bool isIdle);
  void HearOfInput();
  // A program that receives input by an event is always waiting for input.
  Awaited Asked(Awaited what) {
    if (!attendsInput_ || HasKey()) return what;
    return what == Awaited::kAnything ? Awaited::kAnythingAndUsers : Awaited::kUsers;
  }
  bool AskInBox(const BoxContents& box, bool onTop);
  bool AskInLine(const BoxContents& box);

  Session& session_;
  int64_t servedAt_ = 0;
  bool keepsOut_ = false;  // a callback is held back because of this program's locks or transaction
  bool isExpected_ = false;  // a callback should run before the next statement
  int inputNews_ = 0;        // number of the callback that reports typed input; 0: none
  int64_t glancedAt_ = 0;    // last look at the clock between statements
  int soonGlances_ = 0;      // number of looks that come sooner, after a slow statement
  int glances_ = 0;          // looks at the clock since everything was last checked
  std::vector<int> timers_;
  bool attendsInput_ = false;
};

}  // namespace vlt
