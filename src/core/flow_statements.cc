// Statements that jump, end a run, or set how errors and interrupts are handled.
#include "core/code.h"
#include "core/command_mode.h"
#include "core/control.h"
#include "core/executed_text.h"
#include "core/inner_prompt.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/source.h"
#include "core/statements.h"
#include "core/stops.h"
#include "core/waiting.h"

namespace vlt {
namespace {

// ON n GOTO and ON n GOSUB: 0 and below choose the first target, a number that is too large the last.
void OnStatement(Interpreter& in, Cursor& c) {
  // With three targets, n = 1 takes the second, since `chosen` moves only while i <= n, and n = 7
  // takes the third, since it moves at every target.
  int32_t n = std::max(c.Integer(), 0);
  bool isCall = c.Take() == Token::Gosub;
  if (isCall) RequireProgram(in);
  const uint8_t* chosen = c.Code();
  for (int i = 0;; ++i) {
    // The whole list is walked even when the target is already known, because `c` has to end up
    // behind it: that is where RETURN continues.
    if (i <= n) chosen = c.Code();
    c.Move(SkipReference(c.Code(), c.InLine().End()));
    if (!c.Accept(Token::Comma)) break;
  }
  // A second cursor reads the chosen target, so that `c` keeps its place behind the list for
  // StepAfter. The reference is read before the frame is pushed, so an error in it leaves no frame
  // behind.
  Cursor target(in, c.InLine(), chosen);
  LineReference reference = target.Reference();
  if (isCall) PushFrame(in, FrameKind::Gosub, StepAfter(in, c.InLine(), c.Code()));
  Goto(in, reference);
}

// Leaves the innermost subroutine or loop, with the SWITCH blocks inside it.
void DropFrame(Interpreter& in) {
  if (in.level->frames.empty()) RaiseError(in, Error::Structure);
  // Checked before the search for a loop, so that a function's frame on top stops the statement
  // instead of being skipped for a loop further out.
  if (in.level->frames.back().kind == FrameKind::Function) RaiseError(in, Error::InFunction);
  ControlFrame* frame = InnermostLoop(in);
  if (!frame) RaiseError(in, Error::NoStructure);
  RequireLoop(in, frame, frame->kind);
  PopFrame(in);
}

// Drops one level only: to get out of two nested loops, a POP must come first, then this
// statement.
void ExitToStatement(Interpreter& in, Cursor& c) {
  DropFrame(in);
  Goto(in, c.Reference());
}

void RetryStatement(Interpreter& in, Cursor&) {
  RequireProgram(in);
  ErrorHandling& errors = in.level->errors;
  if (!errors.retry)
    RaiseErrorWithHint(
        in, Error::Structure,
        "There was no error to RETRY; a subroutine, also that of SETESC, ends with RETURN");
  // The handler counts as left before the failed step runs again. The exchange hands the saved
  // state over and leaves null, so a second RETRY can't use the same state again.
  errors.inHandler = false;
  BeginAgain(in, errors.retry, std::exchange(errors.retryState, nullptr));
  in.jump = errors.retry;
}

// END ends a WITH, a called program, or the run.
void EndStatement(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::With)) {
    // `outerWith` holds the objects of the enclosing blocks. With WITH 5 inside WITH 3, the inner
    // one has pushed 3, and END WITH makes 3 current again.
    if (in.level->outerWith.empty()) RaiseError(in, Error::Structure);
    in.level->with.number = in.level->outerWith.back();
    in.level->outerWith.pop_back();
    return;
  }
  if (!in.IsRunningProgram()) {
    RefuseCommand(in);
    // At an inner prompt this throws, and EndProgram isn't reached until the statement runs again
    // outside.
    LeaveRunsFirst(in);
  } else if (in.objects->LeaveProgram(nullptr)) {
    return;
  } else if (in.debugging->ends) {
    in.debugging->ends();
  }
  EndProgram(in);
}

// A twenty-first open WITH is an error. Everything that can fail comes before the push, so a
// failed WITH leaves the current object as it was.
void WithStatement(Interpreter& in, Cursor& c) {
  constexpr size_t kDeepest = 20;
  int32_t object = c.Integer();
  c.ErrClause();
  if (in.level->outerWith.size() == kDeepest) RaiseError(in, Error::Structure);
  in.level->outerWith.push_back(in.level->with.number);
  in.level->with.number = object;
}

// With a name, loads a program and starts it; without one, goes on where the level has stopped, or
// at the first line if GoOn returns no step.
void RunStatement(Interpreter& in, Cursor& c) {
  const bool isNamed = !c.AtEnd();
  if (isNamed) {
    if (in.level->functionDepth && !PromptOf(in)) RaiseError(in, Error::InFunction);
    in.objects->LoadForRun(c);
    if (in.parameters[param::kRunResets]) ResetProgram(in);
  }
  // Must be read before `hasStarted` is set, or a first RUN without a name would be reported to
  // the debugger as a continuation.
  const bool begins = isNamed || !in.hasStarted;
  in.hasStarted = true;
  if (in.debugging->resumes) in.debugging->resumes();
  if (in.debugging->valuesStand) in.debugging->valuesStand(begins);
  if (!isNamed && c.InLine().executed && in.IsInsideProgram()) {
    in.jump = c.InLine().executed->behind;  // the program is running already
    return;
  }
  Level& level = *in.level;
  // Look this up before PutStops: a stop at the line where the program has stopped must not stop it again.
  const Step* start = level.standing.Next(in);
  PutStops(in, *level.program);
  if (start) level.standing.MoveTo(start);
  // Resume is true only if the level is still the one that the prompt began in. Otherwise a
  // program called from the prompt has stopped, and the lines below continue that one.
  if (InnerPrompt* prompt = PromptOf(in); prompt && prompt->Resume()) return EndRun(in);
  start = level.standing.GoOn(in);
  in.jump = start ? start : FirstStep(in, level.program->LineAt(0));
}

// Text that begins with a bracket is offered to the client first, and runs as statements here if
// the host declines it. Empty text does nothing. StepAt gives StartText the place behind this
// statement.
void ExecuteStatement(Interpreter& in, Cursor& c) {
  std::string text(c.Text());
  if (c.Accept(Token::On)) return in.objects->MapEntry(c, text, false);
  c.ErrClause();
  if (text.starts_with('[') && in.host->RunOnClient(text)) return;
  if (!text.empty()) in.jump = StartText(in, text, StepAt(in, c.InLine(), c.Code()));
}

void SetErrorStatement(Interpreter& in, Cursor& c) {
  ErrorHandling& errors = in.level->errors;
  if (c.At(Token::LineNumber) || c.At(Token::Label)) {
    errors.handler = c.LineOnly();
  } else if (c.Accept(Token::Star)) {
    Token word = c.Take();
    if (word == Token::Escape)
      errors.handler = {};
    else if (word == Token::Retry || word == Token::WordProceed)
      errors.handler = {0, word};
    else
      RaiseError(in, Error::Code);
  } else {
    return ErrorProgramStatement(in, c);
  }
  // Choosing a handler also ends the current one. The form with a program name has returned above
  // and leaves this flag alone.
  errors.inHandler = false;
}

// The line to jump to belongs to the level, the other settings to the whole interpreter. DISABLE
// only masks the line, so ENABLE brings the same one back.
void SetEscapeStatement(Interpreter& in, Cursor& c) {
  Interrupts& interrupts = in.interruptSettings;
  if (c.Accept(Token::Disable)) {
    interrupts.ignoresLine = true;
  } else if (c.Accept(Token::Enable)) {
    interrupts.ignoresLine = false;
  } else if (c.At(Token::LineNumber) || c.At(Token::Label)) {
    in.level->interrupt = c.LineOnly();
  } else if (c.Accept(Token::Star)) {
    if (!c.Accept(Token::Escape)) RaiseError(in, Error::Code);
    in.level->interrupt = {};
  } else if (c.Accept(Token::Off)) {
    interrupts.off = true;
  } else if (c.Accept(Token::On)) {
    interrupts.off = false;
  } else {
    interrupts.program = c.Text();
  }
}

// Stops the program here, or raises an error by its number.
void EscapeStatement(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::On))
    in.interruptSettings.noStops = false;
  else if (c.Accept(Token::Off))
    in.interruptSettings.noStops = true;
  // Tested before `noStops`, so ESCAPE OFF holds back stops but not errors raised by number. The
  // system error is cleared so that one from an earlier failure isn't reported with this number.
  if (!c.AtEnd()) {
    in.errors.systemError = 0;
    RaiseError(in, c.Integer(0, 255));
  }
  if (in.interruptSettings.noStops) return;
  RefuseCommand(in);
  if (!in.IsInsideProgram()) {  // typed: the program has stopped already
    if (const Step* next = in.level->standing.Next(in))
      in.host->ShowLine(ShownLine(in, *next->line), false);
    return;
  }
  in.jump = StopAt(in, BehindTexts(StepAt(in, c.InLine(), c.Code())));
  if (!in.jump) EndRun(in);
}

void QuitStatement(Interpreter& in, Cursor& c) {
  RefuseCommand(in);
  if (!c.AtEnd()) {
    Value code = c.Any();
    if (!code.IsText())
      in.exitCode = ToInt32(code.number);
    else if (code.text.size() != 2)
      RaiseError(in, Error::Length);
  }
  // Both calls can abandon the statement, which then runs again outside, so they must come before
  // EndProgram changes anything. The parameter is set last: a QUIT that was refused doesn't close
  // the session.
  LeaveRunsFirst(in);
  LeaveInterruptedFunctions(in, "QUIT");
  EndProgram(in);
  in.parameters[param::kEndsInsteadOfPrompt] = kEndsAtOnce;
}

}  // namespace

void ErrorProgramStatement(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Read)) {
    Store(in, c.Target(), std::string_view(in.errorProgram));
    return;
  }
  // The old name goes first, and the new one is stored only after the whole statement is read. If
  // that fails, no error program is set.
  in.errorProgram.clear();
  if (c.AtEnd()) return;
  std::string name(c.Text());
  c.ErrClause();
  in.errorProgram = std::move(name);
}

// Resets the state of the current level and the shared error and arithmetic settings, but not
// variables or channels. It is refused inside a function, whose frames ClearControlStack would
// otherwise remove.
void ResetProgram(Interpreter& in) {
  if (in.level->functionDepth) RaiseError(in, Error::InFunction);
  in.errors.number = in.errors.line = 0;
  in.level->standing.ForgetError();
  in.control = 0;
  in.level->errors = {};
  in.level->interrupt = {};
  ClearControlStack(in);
  in.arithmetic.precision = static_cast<uint8_t>(in.parameters[param::kPrecision]);
  in.arithmetic.floating = false;
}

void RefuseCommand(Interpreter& in) {
  if (in.debugging->isCommanded) RaiseError(in, Error::OnlyInProgram);
}

// Looks outward from the current level and stops before `interrupted`, so functions that an event
// has interrupted don't count.
void RequireNoFunction(Interpreter& in) {
  for (const Level* level = in.level.get(); level && level != in.interrupted;
       level = level->caller.get())
    if (level->functionDepth) RaiseError(in, Error::InFunction);
}

void EndAllRuns(Interpreter& in) {
  EndRun(in);
  if (in.nestedRuns) in.Request(kPendingStop);
}

// The check comes first, so a refused end changes nothing. Called programs are left before
// ResetProgram, which works on the level that is then current. Clearing `hasStarted` makes the
// next RUN a fresh start.
void EndProgram(Interpreter& in) {
  RequireNoFunction(in);
  in.channels->RollBack();
  in.objects->LeaveAllPrograms();
  ResetProgram(in);
  StopTracing(in);
  in.channels->CloseUserChannels();
  in.level->standing.Forget();
  in.hasStarted = false;
  EndAllRuns(in);
}

void RegisterFlowStatements(Interpreter& in) {
  HandlerTables& t = in.handlers;
  t.Set(Token::On, OnStatement);
  t.Set(Token::ExitTo, ExitToStatement);
  t.Set(Token::Pop, [](Interpreter& i, Cursor&) { DropFrame(i); });
  t.Set(Token::Retry, RetryStatement);
  t.Set(Token::End, EndStatement);
  t.Set(Token::Stop, EndStatement);
  t.Set(Token::With, WithStatement);
  t.Set(Token::Run, RunStatement);
  t.Set(Token::Execute, ExecuteStatement);
  t.Set(Token::Reset, [](Interpreter& i, Cursor&) { ResetProgram(i); });
  t.Set(Token::Seterr, SetErrorStatement);
  t.Set(Token::ErrorProgram, ErrorProgramStatement);
  t.Set(Token::Setesc, SetEscapeStatement);
  t.Set(Token::Escape, EscapeStatement);
  t.Set(Token::Quit, QuitStatement);
  t.Set(Token::QuitWith, QuitStatement);
  t.Set(Token::Repeat, RepeatStatement);
  t.Set(Token::Until, UntilStatement);
  t.Set(Token::For, ForStatement);
  t.Set(Token::Switch, SwitchStatement);
  t.Set(Token::EndSwitch, EndSwitchStatement);
  t.Set(Token::Case, CaseStatement);
  // Does nothing when control reaches it, so the statements behind it simply run.
  t.Set(Token::Default, [](Interpreter&, Cursor&) {});
  t.Set(Token::Break, [](Interpreter& i, Cursor&) { LeaveBlock(i); });
  t.Set(Token::Continue, [](Interpreter& i, Cursor&) { NextIteration(i); });
}

}  // namespace vlt
