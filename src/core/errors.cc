// Raises errors: decides where the program continues before anything is unwound.
#include <algorithm>

#include "core/code.h"
#include "core/control.h"
#include "core/executed_text.h"
#include "core/interpreter.h"
#include "core/message_box.h"
#include "core/open_blocks.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/source.h"
#include "core/waiting.h"
#include "platform/folder.h"
#include "platform/os_error.h"

namespace vlt {
namespace {

// Returns the line whose code is being evaluated. That isn't always the running one: WEND evaluates
// the condition of its WHILE.
Line& EvaluatedLine(const Interpreter& in) {
  const std::vector<ControlFrame>& frames = in.level->frames;
  bool isWhile = in.step->run == RunWend && !frames.empty() && frames.back().back;
  return isWhile ? *frames.back().back->line : *in.step->line;
}

LineReference BranchBehind(Interpreter& in, const uint8_t* code) {
  Line& line = EvaluatedLine(in);
  const uint8_t* const clause = FindErrClause(code, line.End());
  if (!clause) return {};
  LineReference branch;
  const LastError last = in.errors;
  // A branch to a line that doesn't exist is ignored.
  if (CatchError(in, [&] { branch = Cursor(in, line, clause + 1).Reference(); }))
    static_cast<LastError&>(in.errors) = last;
  return branch;
}

// Returns the target of an ERR=: that of the function, of a function around it, or of the statement.
LineReference FindBranch(Interpreter& in) {
  ErrorState& errors = in.errors;
  if (!in.step || !in.step->line) return {};
  const Line& line = EvaluatedLine(in);
  auto isInLine = [&](const uint8_t* code) { return code >= line.Begin() && code < line.End(); };
  // Functions in another line belong to the body of a user function.
  auto function = std::find_if(errors.functions.rbegin(), errors.functions.rend(), isInLine);
  if (function != errors.functions.rend())
    if (LineReference branch = BranchBehind(in, *function)) return branch;
  if (!in.step->handler) return {};
  if (errors.branch || !errors.clauses) return errors.branch;
  return BranchBehind(in, errors.clauses);
}

[[noreturn]] void ResumeAt(Interpreter& in, const Step* step) {
  in.jump = step;
  throw Resume{};
}

// The program has handled the error, so later errors must not use its texts and causes.
void Settle(Interpreter& in) {
  in.errors.systemErrorOf = in.errors.adviceOf = -1;
  in.errors.texts.Settle();
  in.errors.origin = in.errors.exit = {};
}

void LogError(Interpreter& in, int number) {
  std::string name = in.level->program->name;
  if (name.empty()) name = "<none>";
  in.host->Trace("Error:" + std::to_string(number) + " Program=" + name + "@" +
                 std::to_string(in.CurrentLine()) +
                 " System errno=" + std::to_string(in.errors.systemError));
}

void RememberForRetry(Interpreter& in) {
  in.level->errors.retry = in.step;
  in.level->errors.retryLine = in.CurrentLine();
  in.level->errors.retryState = TakeRetryState(in);
}

[[noreturn]] void RunOnceMore(Interpreter& in) {
  in.errors.increments.clear();
  BeginAgain(in, in.step, TakeRetryState(in));
  ResumeAt(in, in.step);
}

// ERR=*RETRY
bool IsRetry(LineReference branch) {
  return branch.word == Token::Retry || branch.word == Token::Escape;
}

// Call this before an error leaves the running program or function.
void NoteOrigin(Interpreter& in) {
  in.channels->PassOnRetryState();
  if (in.errors.CameUpTo(in.step)) return;
  in.errors.origin = in.errors.exit.reached == in.step && in.step
                         ? in.errors.exit
                         : LastError::Origin{in.level->program, in.CurrentLine(), in.errors.number};
}

// Runs the statement again after an interruption, or while something is busy. Returns if it isn't retried.
void RunAgain(Interpreter& in, Error error) {
  // The program may end with its terminal. Once the process is to end, that is the cause of every failure.
  if (error == Error::TerminalLost || EndRequested()) TakeSignals(in);
  const bool isStopped = error == Error::Interrupted || error == Error::TerminalLost;
  if (in.pending & kPendingStop || (isStopped && in.interrupts)) {
    in.Request(0);
    if (in.errors.attempt.ranCode) in.channels->KeepValues();
    RunOnceMore(in);
  }
  const bool mayWait = error == Error::Busy && !in.errors.attempt.gaveUp;
  if (mayWait && in.channels->RetryBusy()) RunOnceMore(in);
  in.errors.attempt.EndWaiting();
}

// Drops what is known of other errors.
void SetNumber(Interpreter& in, Error error) {
  const int number = static_cast<int>(error);
  in.errors.number = number;
  in.errors.texts.Begin(number);
  if (error == Error::NoFile && !in.errors.CameUpTo(in.step))
    in.errors.file = in.fileNames.lookedFor == in.step ? in.fileNames.lastPath : std::string();
}

// Nothing in the program handles the error, so users, or a program that has called this one, will
// see it. Only now is it worth collecting a hint.
void CompleteAdvice(Interpreter& in, Error error) {
  const LastError& last = in.errors;
  if (last.CameUpTo(in.step) || (last.adviceOf == last.number && last.adviceAt == in.step)) return;
  if (std::string advice = in.channels->AdviceOn(error); !advice.empty())
    Advise(in, error, std::move(advice));
}

// Returns true if the branch leads back to the beginning of the statement, or of its line. The
// label may be in a line of its own above.
bool LeadsBack(Interpreter& in, LineReference branch) {
  if (!branch || IsRetry(branch)) return static_cast<bool>(branch);
  const bool isPlace = branch.word == Token::None || branch.word == Token::WordSame;
  if (!isPlace || !in.IsRunningProgram()) return false;
  const auto hasStatement = [](const Line& line) {
    return line.Number() == kEndLine || !EndsLine(SkipLabel(line.FirstToken(), line.End()));
  };
  const Line* line = FindTarget(in, branch)->line;
  while (line != in.step->line && !hasStatement(*line)) line = &line->program->After(*line);
  return line == in.step->line;
}

// SETERR. Returns if there is no handler, and for an error in the handler itself.
void GoToHandler(Interpreter& in, bool isFinal) {
  ErrorHandling& errors = in.level->errors;
  if (!errors.handler || errors.inHandler || (isFinal && LeadsBack(in, errors.handler))) return;
  Settle(in);
  if (errors.handler.word == Token::WordProceed) ResumeAt(in, StepAfterBlock(in, *in.step));
  if (errors.handler.word == Token::Retry) RunOnceMore(in);
  errors.inHandler = true;
  RememberForRetry(in);
  ResumeAt(in, FindTarget(in, errors.handler));
}

// Returns if the error continues in the caller of the running code. A final error would be raised
// again at once, forever, so it ignores branches that lead back to the statement.
void RaiseHere(Interpreter& in, Error error, bool isFinal = false) {
  if (in.errors.traps > 0) throw TrappedError{error};

  if (in.tracing.errors) LogError(in, static_cast<int>(error));
  RunAgain(in, error);
  in.errors.increments.clear();
  SetNumber(in, error);
  const int number = static_cast<int>(error);

  LineReference branch = in.channels->BranchFor(error);
  if (!branch) branch = FindBranch(in);
  if (isFinal && LeadsBack(in, branch)) branch = {};
  in.errors.functions.clear();
  in.errors.branch = {};
  in.errors.clauses = nullptr;

  if (in.IsRunningProgram()) {
    in.errors.line = in.CurrentLine();
    // An ERR= of the CALL keeps ERR("Program") and ERR("Stno") from where the error arose.
    if (!branch || !in.errors.CameUpTo(in.step)) SnapshotError(in);
    if (branch) {
      Settle(in);
      if (IsRetry(branch)) RunOnceMore(in);
      const Step* target = FindTarget(in, branch);
      if (target->line != in.step->line) RememberForRetry(in);
      ResumeAt(in, target);
    }
    GoToHandler(in, isFinal);
  } else if (branch) {
    const Step* target = FindTarget(in, branch);
    if (in.step->line->executed) ResumeAt(in, target);
    in.level->standing.MoveTo(target);
    ResumeAt(in, nullptr);
  } else if (in.step && in.step->line && in.step->line->executed) {
    CompleteAdvice(in, error);
    in.channels->PassOnRetryState();
    LeaveText(in);
    const Line& text = *in.step->line;
    ReturnTo(in, text.executed->statement);
    in.errors.adviceAt = in.step;
    AdviseOfText(in, error, ShownLine(in, text));
    return ForbidRetry(in, error);
  }

  CompleteAdvice(in, error);
  if (in.IsRunningProgram()) {
    if (in.objects->CallErrorProgram(error)) ResumeAt(in, std::exchange(in.jump, nullptr));
    const bool isFirst = static_cast<int>(error) == number;
    NoteOrigin(in);
    if (isFirst && in.objects->LeaveWithError(error)) {
      in.errors.attempt.at = {};  // left over from the statement in the called program
      ReachStatement(in, error);
      return;
    }
    in.errors.number = static_cast<int>(error);
  }
  if (in.errors.caught) {
    *in.errors.caught = error;
    ResumeAt(in, nullptr);
  }
  in.host->ReportError(static_cast<int>(error));
  Settle(in);
  if (in.IsRunningProgram()) in.level->standing.Stop(in, in.step, TakeRetryState(in));
  ResumeAt(in, nullptr);
}

}  // namespace

void RaiseError(Interpreter& in, Error error) {
  // There may be more callers than the C++ stack has room for.
  for (;;) RaiseHere(in, error);
}

void RaiseEndOfInput(Interpreter& in) {
  // In callers, a branch must not lead back either: the program that reads would be called again.
  for (;;) RaiseHere(in, Error::EndOfFile, true);
}

void BranchWithError(Interpreter& in, Error error, LineReference branch) {
  if (in.errors.traps > 0 || !in.errors.functions.empty() || !in.IsRunningProgram())
    RaiseError(in, error);
  if (in.tracing.errors) LogError(in, static_cast<int>(error));
  in.errors.attempt.EndWaiting();
  SetNumber(in, error);
  in.errors.line = in.CurrentLine();
  SnapshotError(in);
  Settle(in);
  in.errors.branch = {};
  in.errors.clauses = nullptr;
  const Step* target = FindTarget(in, branch);
  if (IsRetry(branch))
    BeginAgain(in, in.step, TakeRetryState(in));
  else if (target->line != in.step->line)
    RememberForRetry(in);
  else
    in.errors.attempt.at = {};
  in.jump = target;
}

void RaiseErrorWithSystemText(Interpreter& in, Error error, std::string text) {
  in.errors.texts.NoteLibrary(error, std::move(text));
  RaiseError(in, error);
}

std::string WithCallNumbers(const Interpreter& in, std::string_view text, int code) {
  return std::string(text) + " (err/ret=" + std::to_string(in.errors.systemError) + "/" +
         std::to_string(code) + ")";
}

void RaiseError(Interpreter& in, Error error, std::string_view text, int code) {
  RaiseErrorWithSystemText(in, error, WithCallNumbers(in, text, code));
}

void RaiseErrorSaying(Interpreter& in, Error error, std::string text) {
  in.errors.texts.NoteOwn(error, std::move(text));
  RaiseError(in, error);
}

void Advise(Interpreter& in, Error error, std::string advice) {
  in.errors.advice = std::move(advice);
  in.errors.adviceOf = static_cast<int>(error);
  in.errors.adviceAt = in.step;
}

void RaiseErrorWithHint(Interpreter& in, Error error, std::string advice) {
  Advise(in, error, std::move(advice));
  RaiseError(in, error);
}

void RaiseOnlyInProgram(Interpreter& in) {
  const bool isExecuted = in.step && in.step->line && in.step->line->executed;
  RaiseErrorWithHint(in, Error::OnlyInProgram,
                     isExecuted ? "The string of EXECUTE can't contain loops, GOSUB and the like"
                                : "Give the line a number, then type RUN");
}

void RaiseMissingLabel(Interpreter& in, std::string_view label) {
  in.errors.texts.ForgetOwn();  // from another label
  RaiseErrorSaying(in, Error::NoLine,
                   ErrorText(in, static_cast<int>(Error::NoLine)) + ": " + std::string(label));
}

void ReturnTo(Interpreter& in, const Step* calling) {
  in.step = calling;
  in.errors.branch = {};
  in.errors.clauses = calling ? calling->code : nullptr;
}

Error NoteSystemError(Interpreter& in, int number) {
  Error error = ErrorForOsNumber(number);
  in.errors.systemError = number;
  in.errors.systemErrorOf = static_cast<int>(error);
  return error;
}

// A missing permission has the same error number as a file in use. The hint tells users which it is.
Error NoteSystemError(Interpreter& in, const OsError& system) {
  Error error = NoteSystemError(in, system.number);
  if (!system.advice.empty()) {
    in.errors.systemErrorOf = static_cast<int>(system.error);
    Advise(in, system.error, system.advice);
    return system.error;
  }
  if (system.missesRight) {
    const std::string text = OsErrorText(system.number);
    in.errors.texts.NoteLibrary(error, text);
    if (in.step && in.fileNames.lookedFor == in.step)
      Advise(in, error, PathFromHere(in.fileNames.lastPath) + ": " + text);
  }
  return error;
}

void RaiseSystemError(Interpreter& in, int number) {
  Error error = NoteSystemError(in, number);
  if (number == kOsTooManyFiles && in.errors.traps == 0) {
    // The first time in an OPEN may be a coincidence.
    bool again = !IsAt(in.step->code, Token::Open) || in.errors.ranOutOfFiles;
    in.errors.ranOutOfFiles = true;
    if (again) {
      MessageBox box("An error has occured");
      box.Add("Application is attempting to open more files than allowed\r\n\nTerminate it?");
      if (box.Ask(in)) {
        in.parameters[param::kEndsInsteadOfPrompt] = 1;
        in.jump = nullptr;
        throw Resume{};
      }
    }
  }
  RaiseError(in, error);
}

void RaiseNoFile(Interpreter& in) {
  RaiseSystemError(in, kOsNotFound);
}

void RaiseFileExists(Interpreter& in) {
  in.errors.systemError = kOsExists;
  in.errors.systemErrorOf = static_cast<int>(Error::NoFile);
  RaiseError(in, Error::NoFile);
}

void SnapshotError(Interpreter& in) {
  // Other code may keep the previous one, to restore it. Otherwise it is reused, and its strings keep their memory:
  // many programs read records that don't exist.
  if (in.errors.info.use_count() != 1) in.errors.info = std::make_shared<ErrorInfo>();
  ErrorInfo& info = *in.errors.info;
  info.number = in.errors.number;
  info.system = in.errors.systemError + static_cast<int>(Error::SystemBase);
  info.line = in.CurrentLine();
  info.libraryText.clear();
  if (in.errors.texts.HasLibrary(info.number)) info.libraryText = in.errors.texts.Library();
  info.program = in.level->program->name;
  info.path = in.fileNames.lastPath;
  in.channels->Describe(info);
  in.objects->Describe(info);
}

}  // namespace vlt
