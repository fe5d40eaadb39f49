// Interfaces through which the core calls other modules: channels, objects and programs (builtins),
// and the host. These modules install their implementations at start-up. The default
// implementations here apply if a module isn't there.
#pragma once

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "core/attempt.h"
#include "core/cursor.h"
#include "core/value.h"
#include "platform/wait.h"

namespace vlt {

class Interpreter;
struct ErrorInfo;
struct Line;
struct SelectionLoop;
struct Step;

class ChannelPort {
 public:
  virtual ~ChannelPort() = default;

  // Called before and after a nested run. The running statement's channel and its options are saved
  // and restored, and the nested run begins with the terminal.
  virtual void PushContext() {}
  virtual void PopContext() {}
  virtual void SelectTerminal() {}
  // Save, restore and drop what system variables such as LFO report about the last channels, when
  // other code runs within a statement. Each NoteLast() needs a ForgetLast(), even after
  // PutBackLast().
  virtual void NoteLast() {}
  virtual void PutBackLast() {}
  virtual void ForgetLast() {}

  // Returns the branch that the running statement's channel clause has for this error, such as DOM=
  // or END=. It precedes all other error handling.
  virtual LineReference BranchFor(Error) { return {}; }
  // Called when a record or file is busy. Returns true if the statement should try again: after a
  // short pause, or at once if an interruption must be served. Returns false if the time for
  // retries is over.
  virtual bool RetryBusy() { return false; }
  virtual void Describe(ErrorInfo&) {}  // adds what the channels know about the error
  // Returns a hint for users about an error that the program hasn't handled, or an empty string.
  virtual std::string AdviceOn(Error) { return {}; }

  // Removes and returns what the running statement has done to its channels. Call it when the
  // statement fails or is interrupted (see RetryState).
  virtual ChannelWork TakeSideEffects() { return {}; }
  virtual void PutBack(const ChannelWork&) {}  // the statement raises the same error again
  // Call this before an error is passed to the surrounding statement. That one takes over the side
  // effects for its own retry.
  virtual void PassOnRetryState() {}
  // The statement is retried. Its step is now another one if its line has been replaced.
  virtual void TakeUp(const ChannelWork&, const Step* /*was*/, const Step* /*now*/) {}
  virtual void AssignSideEffects(const Step* /*was*/, const Step* /*now*/) {}
  // The statement is interrupted while it waits for others. It will continue with the values that
  // it has evaluated.
  virtual void KeepValues() {}
  // The statement, or a part of it, has ended and won't be retried. Drops what was kept for a
  // retry.
  virtual void EndStatement() {}
  // Code within the statement has returned a value to it, so its reads belong to the statement.
  virtual void TakeOverReads() {}
  // Sets the innermost run that has written something, of those that return a value to the
  // statement. Returns the previous one.
  virtual int SetWritten(int /*run*/) { return 0; }

  // If the file opened by PREFIX FILE has an entry for the name, replaces the name and adds to its
  // options.
  virtual void TranslateFileName(std::string& /*name*/, std::string& /*options*/) {}
  // Returns a path for logs and messages. Names of databases can contain a password, which is left
  // out.
  virtual std::string ShownName(const std::string& path) { return path; }

  // The value of a string with a record template is stored in its fields. JoinRecord builds the
  // string from them, SplitRecord distributes a string to them.
  virtual std::string JoinRecord(Variable&) { Fail(Error::NotAvailable); }
  virtual void SplitRecord(Variable&, std::string_view /*record*/) { Fail(Error::NotAvailable); }
  virtual void MoveLayout(Record&) {}  // recreates it at another address (see moved_values.h)
  // Returns its fields as a compiled line.
  virtual std::string RecordList(const Variable&) { return {}; }
  // DIM A$:..., LOCAL DIM A$:...
  virtual void DefineTemplate(Cursor&, Variable&, bool /*isLocal*/) { Fail(Error::NotAvailable); }
  // Gives a string the layout of another one, with its own fields.
  virtual void TakeLayout(Variable&, const std::shared_ptr<RecordTemplate>&) {}
  // Within a layout, names that begin with a point mean fields of the current record. Returns that
  // field, or null.
  virtual Variable* FieldInHand(Kind, std::string_view /*name*/) { return nullptr; }

  // A SELECT loop has been left. Closes the file if the loop has opened it, which can run program
  // code of the file.
  virtual void EndSelection(SelectionLoop&) {}
  // Reads a channel clause. Returns the number of the channel, which is open and accepts text.
  virtual int OutputChannel(Cursor&) { Fail(Error::NotAvailable); }
  // Returns false if the channel is no longer open.
  virtual bool WriteLine(int /*channel*/, std::string_view /*text*/, bool /*withEnd*/ = true) {
    return false;
  }
  // LookUpText returns the text that one of the files opened by LOOKUP has under a key. LookupFiles
  // returns their paths.
  virtual std::optional<std::string> LookUpText(std::string_view /*key*/) { return std::nullopt; }
  virtual std::string LookupFiles() { return {}; }
  virtual std::string PrefixFile() { return {}; }  // the path of the file that PREFIX FILE opened

  virtual std::string ListingColours() { return {}; }  // those of the terminal, see ListSettings
  virtual void Flush() {}
  virtual void SaveFiles() {}  // flushes only files, and sends nothing to users or peers
  // Flushes all channels for the statement loop, while the program continues, but only if the last
  // time was at least a tenth of a second ago.
  virtual void FlushIfDue() {}
  virtual void ParameterChanged(char, char) {}
  virtual void RollBack() {}
  virtual bool IsInTransaction() { return false; }
  // Return true if a callback, or the program itself (0), has locked a record by EXTRACT or begun
  // the transaction, and therefore holds back other callbacks (platform/callback_scheduler.h).
  virtual bool HasRecordLock(int /*who*/) { return false; }
  virtual bool HasTransaction(int /*who*/) { return false; }
  // A callback has been held back for too long. The current locks and the transaction remain, but
  // no longer hold back callbacks.
  virtual void StopBlockingCallbacks() {}
  // The lines of the running program were renumbered.
  virtual void LinesRenumbered(const std::function<int(int)>& /*numberOf*/) {}
  virtual void CloseUserChannels() {}
  virtual void CloseAll() {}

  // Return the lines from the current position to the end of the channel that a clause names, or all
  // lines of a file that isn't plain text. Raise Error::FileType if this kind of file has no lines.
  virtual std::string ReadLines(Cursor&) { Fail(Error::NotAvailable); }
  virtual std::string ReadLines(std::string_view /*file*/) { Fail(Error::FileType); }
  // Makes these lines the only records of a file that consists of records.
  virtual void WriteLines(std::string_view /*file*/, std::string_view /*lines*/) {
    Fail(Error::FileType);
  }
  virtual void CloseOwned(int32_t /*object*/) {}  // closes the channels that an object has opened
  virtual bool IsOpen(int /*number*/) { return false; }
  // Sets whether input on a channel is reported (ObjectPort::InputArrived). Returns false if the
  // channel can't report it.
  virtual bool AttendInput(int /*number*/, bool /*on*/) { return false; }
};

class ObjectPort {
 public:
  virtual ~ObjectPort() = default;

  // Finds a variable that takes precedence over the ordinary ones: in a loaded set, or a property
  // of the object whose method runs. `index`: that of the name in the running program, or kNoName.
  virtual Variable* FindVariable(Kind, std::string_view /*name*/, uint32_t /*index*/) {
    return nullptr;
  }
  // A string has got a layout, so names with a point may mean something else now.
  virtual void NamesChanged(const Variable& /*owner*/, bool /*hasNewFields*/) {}
  // The value of a variable has moved to another one. If the first one is an argument of a call,
  // the second one replaces it.
  virtual void ValueMoved(const Variable& /*from*/, Variable& /*to*/) {}
  // handle'member as a statement. The cursor is after the byte 250.
  virtual void MemberStatement(Cursor&) { Fail(Error::NotAvailable); }
  // Leaves a called program or method, at a return or the end of the program. Returns false if
  // there is none.
  virtual bool LeaveProgram(const Value* /*result*/) { return false; }
  virtual void LeaveAllPrograms() {}
  virtual void DestroyWaiting() {}  // destroys objects without references (kPendingObjects)
  virtual void End() {}  // the interpreter ends: destroys all objects, which can run program code
  // The running program's text is about to change. Others that share the program keep the old text.
  virtual void OwnProgram() {}
  virtual void ClearProgram() {}  // replaces the running program by an empty one without a name
  // A command whose first word is unknown may name a program of the library. Returns false if it
  // doesn't.
  virtual bool RunUtility(const std::string& /*line*/) { return false; }
  virtual void ClearingVariables() {}  // those of the running program
  // Visits all variables except those of programs and %globals: variables of objects, loaded sets
  // and suspended levels.
  virtual void ForEachVariable(const std::function<void(Variable&)>&) {}
  virtual int32_t Current() const { return 0; }  // handle of the object whose method runs
  // A channel was opened, or is about to close. `owner`: handle of the object that it belongs to,
  // or 0.
  virtual void ChannelOpened(int /*number*/, int32_t /*owner*/) {}
  virtual void ChannelClosing(int /*number*/, int32_t /*owner*/) {}
  // Input has arrived on a channel that reports it; a line of this input has been read.
  virtual void InputArrived(int /*number*/) {}
  virtual void InputRead(int /*number*/) {}
  virtual void ClearProperties() {}  // those of the object whose method runs
  virtual void SetPrecision(int /*places*/) { Fail(Error::Object); }  // the same object's
  // Statements that the builtins module completes. The cursor is after the words named here.
  virtual void LoadForRun(Cursor&) { Fail(Error::NotAvailable); }  // RUN, before the name
  // EXECUTE text ON, PERFORM program ON
  virtual void MapEntry(Cursor&, std::string_view, bool /*isProgram*/) {
    Fail(Error::NotAvailable);
  }
  // Calls a program between two statements. `next` runs when it returns. Returns the program's
  // first step.
  virtual const Step* CallProgram(const std::string& /*name*/, const Step* next) { return next; }
  // An error that the running program doesn't handle goes to the error program or to the caller.
  // CallErrorProgram returns true if it has called the error program: in.jump is then the next
  // step. If there is one that can't be called, it returns false, and `error` is the reason, which
  // ends the run.
  // LeaveWithError returns true if it has left the called program. The error is then raised in the
  // caller.
  virtual bool CallErrorProgram(Error&) { return false; }
  virtual bool LeaveWithError(Error) { return false; }
  virtual void Describe(ErrorInfo&) {}  // adds the object and method in which the error arose
};

enum class BoxButtons { kOk, kOkCancel, kYesNo, kRetryCancel };

struct BoxContents {
  std::string caption, text;
  BoxButtons buttons = BoxButtons::kOk;
  int timeLimit = -1;  // hundredths of a second until the box counts as confirmed; -1: no limit
};

// Dialog that is shown before something is printed.
struct PrintQuestion {
  // Printers to choose from. If there are none, the user only chooses a file, and `settings`
  // becomes its name.
  std::vector<std::string> printers;
  // For example PRINTER=Office;COPIES=2;DUPLEX=2, in the words of PRINTER WRITE PROPERTIES. Passes in
  // the current settings and returns the chosen ones.
  std::string settings;
};

class HostPort {
 public:
  virtual ~HostPort() = default;

  // Returns true for OK, Yes and Retry. If nobody can answer, the answer is OK, No or Retry.
  virtual bool ShowBox(const BoxContents& box) { return box.buttons != BoxButtons::kYesNo; }

  // Returns false if the user cancels printing. If nobody can be asked, the settings stay as they
  // are, and a print that needs the name of a file is cancelled.
  virtual bool AskPrinter(PrintQuestion&) { return true; }

  // Called between statements: keeps the screen up to date and serves timers and events.
  virtual void BetweenStatements() {}
  // A record was unlocked or a transaction has ended. Callbacks that were held back for it can run
  // now.
  virtual void CallbacksUnblocked() {}
  // The place where the interpreter always waits. Code with a descriptor or a timer that must be
  // served meanwhile registers it there.
  virtual WaitPoint& waitPoint();
  // Shows pending output, then serves events until done() returns true, the time is over (negative:
  // no limit) or a signal is pending. Returns the last result of done().
  virtual bool WaitFor(const std::function<bool()>& done, int hundredths,
                       Awaited what = Awaited::kAnything);
  void Wait(int hundredths, Awaited what = Awaited::kAnything) {
    WaitFor([] { return false; }, hundredths, what);
  }
  virtual void PreInput(int /*code*/) {}          // puts a control code before the next input
  virtual void Log(std::string_view /*text*/) {}  // writes to the log file that the settings name
  virtual std::string LogFile() { return {}; }
  // Writes a line for debugging: what a program does with files, errors, TRACE PRINT.
  virtual void Trace(std::string_view /*text*/) {}
  // Shows a message to the user without disturbing the output of a program.
  virtual void Warn(std::string_view /*text*/) {}
  // Calls the handler at this interval while the program runs or waits. Returns a number for
  // StopTimer().
  virtual int StartTimer(int /*milliseconds*/, std::function<void()>) { return 0; }
  // The same for a handler that runs program code, as a callback of this source.
  virtual int StartTimer(int /*milliseconds*/, CallbackSource, std::function<void()>) { return 0; }
  virtual void StopTimer(int /*number*/) {}
  // Sets whether typed input is also reported while the program runs (ObjectPort::InputArrived).
  virtual void AttendInput(bool) {}
  // Reports an error that nothing has handled, and which ends the run.
  virtual void ReportError(int /*error*/) {}
  // Reports an error that has ended a program called from another machine. The caller only gets the
  // error's number.
  virtual void ReportFailedCall(int /*error*/) {}
  virtual void ReportFault(std::string_view /*text*/) {}  // reports a line that can't run at all
  // Shows lines on the terminal page by page, until the user has seen enough.
  virtual void ShowPages(std::string_view /*lines*/) {}
  // [text], 100,200[text], ...: finds or replaces a string in the program. The cursor is on the
  // first token.
  virtual void SearchProgram(Cursor&) { Fail(Error::NotAvailable); }
  // Shows a text on a line of its own on the terminal.
  virtual void ShowLine(std::string_view /*text*/, bool /*inErrorColour*/ = false) {}
  // The program was stopped by Ctrl+C, a breakpoint or ESCAPE: shows the running line. In a nested
  // run, the prompt appears at once. Returns true if the program continues, or false if the run
  // ends.
  virtual bool Stopped(bool /*byInterrupt*/) { return false; }

  struct Command {
    std::string line;
    bool waits = false;
    bool hidden = false;
    bool asAdministrator = false;
  };
  virtual int RunCommand(const Command&) { return 0; }  // returns the system's error number, or 0
  // For programs whose terminal is shown by a client on another machine: RunOnClient runs the
  // statement "[rmt]..." on the client. Returns false if it is no such statement.
  virtual bool RunOnClient(std::string_view /*statement*/) { return false; }
  virtual void TraceOnClient(std::string_view /*text*/) {}
  virtual bool HasKey() { return false; }  // returns true if typed input hasn't been read yet

  struct Restart {
    bool whole = false;  // restarts the interpreter, not only its program
    int kilobytes = 0;   // of memory; 0: as before
    std::string program;
  };
  virtual void Start(const Restart&) {}

 private:
  std::shared_ptr<WaitPoint> ownWaitPoint_;  // used if the host has none
};

}  // namespace vlt
