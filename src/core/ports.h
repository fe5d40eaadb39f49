// What the language needs of the rooms below it. They implement these at start-up; the versions
// here answer for a room that isn't there.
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

  // The channel that the running statement works on, with its options, is a value. A nested run
  // pushes a fresh one and pops it afterwards.
  virtual void PushContext() {}
  virtual void PopContext() {}
  virtual void SelectTerminal() {}
  // The channels named and opened last, and the places of READ_DATA, are noted for what runs in between. The
  // newest note goes, also when they are not put back.
  virtual void NoteLast() {}
  virtual void PutBackLast() {}
  virtual void ForgetLast() {}

  // Where a failed channel operation goes (DOM=, END=) before anything else looks for a branch.
  virtual LineReference BranchFor(Error) { return {}; }
  // True when a busy record or file is to be looked at again: it has then waited for a moment.
  virtual bool RetryBusy() { return false; }
  virtual void Describe(ErrorInfo&) {}  // adds what the channels know of the error in it
  // What people should know of an error that nothing in the program has taken; empty: nothing.
  virtual std::string AdviceOn(Error) { return {}; }

  // What the running statement has done to its channels, now that it fails (see RetryState).
  virtual ChannelWork TakeSideEffects() { return {}; }
  virtual void PutBack(const ChannelWork&) {}  // the same error is raised once more
  // The error goes on in the statement around this one, and so does what was half done.
  virtual void PassOnRetryState() {}
  // The statement runs again, at another step when its line is another one now.
  virtual void TakeUp(const ChannelWork&, const Step* /*was*/, const Step* /*now*/) {}
  virtual void AssignSideEffects(const Step* /*was*/, const Step* /*now*/) {}
  // It is interrupted while it waits for others, and goes on with the values that it has worked out.
  virtual void KeepValues() {}
  // It is over, or a part of it is, and does not run again: what was kept for that goes.
  virtual void EndStatement() {}
  // What has run inside the statement has given it a value, and is a part of it.
  virtual void TakeOverReads() {}
  // The innermost run that has written something, of those that give the statement a value. Gives the one before.
  virtual int SetWritten(int /*run*/) { return 0; }

  // Gives a file its other name, when an open prefix file holds one, and what is to be added to its
  // options.
  virtual void TranslateFileName(std::string& /*name*/, std::string& /*options*/) {}
  // What may be kept and shown of a path: names of databases can hold a password.
  virtual std::string ShownName(const std::string& path) { return path; }

  // A string with a record template has no text of its own: its fields make it, and take it apart.
  virtual std::string JoinRecord(Variable&) { Fail(Error::NotAvailable); }
  virtual void SplitRecord(Variable&, std::string_view /*record*/) { Fail(Error::NotAvailable); }
  virtual void MoveLayout(Record&) {}  // makes it anew elsewhere in memory
  virtual std::string RecordList(const Variable&) { return {}; }  // its fields, as a compiled line
  // DIM A$:..., LOCAL DIM A$:...
  virtual void DefineTemplate(Cursor&, Variable&, bool /*isLocal*/) { Fail(Error::NotAvailable); }
  // Gives a string the layout of another one, with fields of its own.
  virtual void TakeLayout(Variable&, const std::shared_ptr<RecordTemplate>&) {}
  // In a layout the names of its fields begin with a point: that of the record in hand.
  virtual Variable* FieldInHand(Kind, std::string_view /*name*/) { return nullptr; }

  // A loop has been left: the file that it opened is closed, and the file's program may have a say in that.
  virtual void EndSelection(SelectionLoop&) {}
  // Reads a channel clause; the number of the channel, which is open and takes text.
  virtual int OutputChannel(Cursor&) { Fail(Error::NotAvailable); }
  // False when the channel is no longer open.
  virtual bool WriteLine(int /*channel*/, std::string_view /*text*/, bool /*withEnd*/ = true) {
    return false;
  }
  // The files that LOOKUP has opened: the text that one of them holds under a key, and their paths.
  virtual std::optional<std::string> LookUpText(std::string_view /*key*/) { return std::nullopt; }
  virtual std::string LookupFiles() { return {}; }
  virtual std::string PrefixFile() { return {}; }  // the path of the file that PREFIX FILE opened

  virtual std::string ListingColours() { return {}; }  // see ListSettings; those of the terminal
  virtual void Flush() {}
  virtual void SaveFiles() {}  // the same for files alone: nobody is told anything
  // For the statement loop: the same when that was not done for a tenth of a second.
  virtual void FlushNowAndThen() {}
  virtual void ParameterChanged(char, char) {}
  virtual void RollBack() {}
  virtual bool IsInTransaction() { return false; }
  // What the program, or a visitor in it, is in the midst of (platform/callback_scheduler.h): he has a record from EXTRACT, or has
  // begun the transaction.
  virtual bool HoldsRecord(int /*who*/) { return false; }
  virtual bool HasTransaction(int /*who*/) { return false; }
  // Somebody has waited too long for that. It is as it was, but the next ones need not wait.
  virtual void KeepNobodyOut() {}
  // The running program's lines have other numbers now.
  virtual void LinesRenumbered(const std::function<int(int)>& /*numberOf*/) {}
  virtual void CloseUserChannels() {}
  virtual void CloseAll() {}

  // The lines from where a channel stands to its end: of one that a clause names, or of a file that
  // is no plain text. Error::FileType for a kind that has none.
  virtual std::string ReadLines(Cursor&) { Fail(Error::NotAvailable); }
  virtual std::string ReadLines(std::string_view /*file*/) { Fail(Error::FileType); }
  // Makes lines the only records of a file that has such.
  virtual void WriteLines(std::string_view /*file*/, std::string_view /*lines*/) {
    Fail(Error::FileType);
  }
  virtual void CloseOwned(int32_t /*object*/) {}  // the channels that an object has opened
  virtual bool IsOpen(int /*number*/) { return false; }
  // Whether input on a channel is to be told (ObjectPort::InputArrived). False: it tells of none.
  virtual bool AttendInput(int /*number*/, bool /*on*/) { return false; }
};

class ObjectPort {
 public:
  virtual ~ObjectPort() = default;

  // Ahead of the ordinary variables: loaded sets, and the properties of the object whose method
  // runs. The index is the name's in the running program, or kNoName.
  virtual Variable* FindVariable(Kind, std::string_view /*name*/, uint32_t /*index*/) {
    return nullptr;
  }
  // A string has got a layout: names with a point may mean something else now.
  virtual void NamesChanged(const Variable& /*owner*/, bool /*hasNewFields*/) {}
  // A variable's value has gone to another one: what it is an argument for goes on there.
  virtual void ValueMoved(const Variable& /*from*/, Variable& /*to*/) {}
  // handle'member as a statement, the cursor behind the 250.
  virtual void MemberStatement(Cursor&) { Fail(Error::NotAvailable); }
  // A return or the end of a program at which a called program or method is left. False: there is
  // none.
  virtual bool LeaveProgram(const Value* /*result*/) { return false; }
  virtual void LeaveAllPrograms() {}
  virtual void DestroyWaiting() {}  // objects that nobody has any more (kPendingObjects)
  virtual void End() {}  // of the interpreter: objects get to run what they do at their end
  // The running program's text is about to change: whoever else holds it keeps the old one.
  virtual void OwnProgram() {}
  virtual void ClearProgram() {}  // an empty one without a name runs from now on
  // A command whose first word is unknown may name a program of the library. False: there is none.
  virtual bool RunUtility(const std::string& /*line*/) { return false; }
  virtual void ClearingVariables() {}  // of the running program
  // Every variable that is not a program's or %global: of objects, loaded sets and suspended levels.
  virtual void ForEachVariable(const std::function<void(Variable&)>&) {}
  virtual int32_t Current() const { return 0; }  // the handle of the object whose method runs
  // A channel was opened, or is about to close; owner: the object that it belongs to, or 0.
  virtual void ChannelOpened(int /*number*/, int32_t /*owner*/) {}
  virtual void ChannelClosing(int /*number*/, int32_t /*owner*/) {}
  // Input has come on a channel that tells of it, and a line of it has been read.
  virtual void InputArrived(int /*number*/) {}
  virtual void InputRead(int /*number*/) {}
  virtual void ClearProperties() {}  // of the object whose method runs
  virtual void SetPrecision(int /*places*/) { Fail(Error::Object); }  // likewise
  // Statements whose core part ends in the builtins; the cursor stands behind the words named.
  virtual void LoadForRun(Cursor&) { Fail(Error::NotAvailable); }  // RUN, before the name
  // EXECUTE text ON, PERFORM program ON
  virtual void MapEntry(Cursor&, std::string_view, bool /*isProgram*/) {
    Fail(Error::NotAvailable);
  }
  // Calls a program between two statements; `next` runs when it comes back. Gives its first step.
  virtual const Step* CallProgram(const std::string& /*name*/, const Step* next) { return next; }
  // An error that the running program does not take: the error program may (true: in.jump says
  // where to go on; when it can't be called, that is the error, and ends the run), or the caller
  // gets it (the called program has then been left, and the error is raised there).
  virtual bool CallErrorProgram(Error&) { return false; }
  virtual bool LeaveWithError(Error) { return false; }
  virtual void Describe(ErrorInfo&) {}  // adds the object and method in which it arose
};

enum class BoxButtons { kOk, kOkCancel, kYesNo, kRetryCancel };

struct BoxContents {
  std::string caption, text;
  BoxButtons buttons = BoxButtons::kOk;
  int timeLimit = -1;  // hundredths of a second, after which it counts as agreed to; -1: none
};

// What people choose before something is printed.
struct PrintQuestion {
  // To choose from. None: only a file is asked for, whose name are the settings then.
  std::vector<std::string> printers;
  // PRINTER=Office;COPIES=2;DUPLEX=2, in the words of PRINTER WRITE PROPERTIES: first as things stand, then
  // as they were chosen.
  std::string settings;
};

class HostPort {
 public:
  virtual ~HostPort() = default;

  // True for OK, Yes and Retry. Where nobody can answer, it is OK, No and Retry.
  virtual bool ShowBox(const BoxContents& box) { return box.buttons != BoxButtons::kYesNo; }

  // False when printing was called off. Where nobody can be asked, all stays as it stands.
  virtual bool AskPrinter(PrintQuestion&) { return true; }

  // Keeps the screen current and serves timers and events between statements.
  virtual void BetweenStatements() {}
  // A record that was held is free, or a transaction over: who stands outside for that comes in now.
  virtual void DoorsOpen() {}
  // Where everybody waits. Whoever has a descriptor or a timer to be served meanwhile names it there.
  virtual WaitPoint& waitPoint();
  // Shows what was printed, then serves until done() or the time is over (negative: without end), or
  // until a signal waits to be served. The last answer of done().
  virtual bool WaitFor(const std::function<bool()>& done, int hundredths,
                       Awaited what = Awaited::kAnything);
  void Wait(int hundredths, Awaited what = Awaited::kAnything) {
    WaitFor([] { return false; }, hundredths, what);
  }
  virtual void PreInput(int /*code*/) {}          // a control code for the next input
  virtual void Log(std::string_view /*text*/) {}  // to the file that the settings name
  virtual std::string LogFile() { return {}; }
  // A line for whoever looks for a fault: what a program does with files, errors, TRACE PRINT.
  virtual void Trace(std::string_view /*text*/) {}
  // Where a person reads it, and no program's output is disturbed.
  virtual void Warn(std::string_view /*text*/) {}
  // Calls back again and again while the program runs or waits. Gives a number to stop it by.
  virtual int StartTimer(int /*milliseconds*/, std::function<void()>) { return 0; }
  // The same for program code, which comes in by that door.
  virtual int StartTimer(int /*milliseconds*/, CallbackSource, std::function<void()>) { return 0; }
  virtual void StopTimer(int /*number*/) {}
  // Whether somebody wants to hear of typed input also while the program runs.
  virtual void AttendInput(bool) {}
  // The prompt's answer to an error that nobody took.
  virtual void ReportError(int /*error*/) {}
  // An error has ended a program that another machine has called. The caller gets its number only.
  virtual void ReportFailedCall(int /*error*/) {}
  virtual void ReportFault(std::string_view /*text*/) {}  // and to a line that cannot run at all
  // Lines on the terminal, page by page until somebody has seen enough.
  virtual void ShowPages(std::string_view /*lines*/) {}
  // [text], 100,200[text], ...: finds or replaces a text in the program. The cursor stands on the
  // first token.
  virtual void SearchProgram(Cursor&) { Fail(Error::NotAvailable); }
  // On a line of its own on the terminal.
  virtual void ShowLine(std::string_view /*text*/, bool /*inErrorColour*/ = false) {}
  // Ctrl-C, a stop line or ESCAPE: the program stands still, and the running line is shown. In a nested run the
  // prompt comes at once. True: the program goes on; false: the run ends.
  virtual bool Stopped(bool /*byInterrupt*/) { return false; }

  struct Command {
    std::string line;
    bool waits = false;
    bool hidden = false;
    bool asAdministrator = false;
  };
  virtual int RunCommand(const Command&) { return 0; }  // the system's error number, or 0
  // For the client that shows the terminal of programs on another machine. "[rmt]..." is run there; false where
  // it is no such statement.
  virtual bool RunThere(std::string_view /*statement*/) { return false; }
  virtual void TraceThere(std::string_view /*text*/) {}
  virtual bool HasKey() { return false; }  // somebody has typed, and nobody has read it yet

  struct Restart {
    bool whole = false;  // the interpreter, not only its program
    int kilobytes = 0;   // of memory; 0: as before
    std::string program;
  };
  virtual void Start(const Restart&) {}

 private:
  std::shared_ptr<WaitPoint> ownWaitPoint_;  // without a host that has one
};

}  // namespace vlt
