// The statement loop, nested runs, and the targets of jumps.
#include <cassert>
#include <new>

#include "core/code.h"
#include "core/control.h"
#include "core/executed_text.h"
#include "core/expression_nodes.h"
#include "core/inner_run.h"
#include "core/moved_values.h"
#include "core/open_blocks.h"
#include "core/ports.h"
#include "core/waiting.h"
#include "platform/os_error.h"
#include "platform/stack.h"

namespace vlt {
namespace {

constexpr int kStatementsBetweenLooks = 200;
constexpr int kStatementsOfAnError = 50;  // errors take longer, and can repeat endlessly
constexpr int kSurelyFits = 20;           // number of nested runs for which every stack has room

const Step kEnd{[](Interpreter&, const Step&) -> const Step* { return nullptr; }};

void FlushIncrements(Interpreter& in) {
  ApplyIncrements(in, 0);
  in.pending &= ~kPendingIncrements;
}

void DestroyWaiting(Interpreter& in) {
  in.pending &= ~kPendingObjects;
  in.objects->DestroyWaiting();
}

// Ends the last statement, unless it comes next again. Returns true if it only retries something
// busy: for everyone else, it is still running.
bool EndStatement(Interpreter& in, const Step* next) {
  Attempt& attempt = in.errors.attempt;
  if (next && std::exchange(attempt.next, nullptr) == next)
    return attempt.IsWaiting() && !IsInterrupted(in);
  EndParts(in);  // values from before an interruption can contain ++, which is applied now
  attempt = {};
  in.channels->EndStatement();
  in.pending &= ~kPendingAgain;
  return false;
}

// Serves what is pending between two statements. Returns the step with which to continue, or null
// to end the run.
const Step* LookAround(Interpreter& in, const Step* next) {
  const bool isBrief = !(in.pending & ~kPendingBrief);
  const int budget = std::exchange(in.budgetAfter, 0) - 1;
  if ((in.pending & kPendingAgain) && EndStatement(in, next)) {
    in.budget = 0;
    return next;
  }
  if (in.pending & kPendingIncrements) FlushIncrements(in);
  if (isBrief && budget >= 0 && !in.pending) {
    in.budget = budget;
    return next;
  }
  // Callbacks that run now can move channels. The last statement has ended, so its saved positions
  // are dropped.
  if (!(in.pending & kPendingAgain)) in.channels->EndStatement();
  if (!isBrief) ++in.outside;
  if (in.pending & kPendingObjects) DestroyWaiting(in);
  const uint64_t outside = in.outside;
  in.budget = kStatementsBetweenLooks;
  in.host->BetweenStatements();  // requests the next check sooner if statements are slow
  const int untilNextLook = in.budget;
  const bool isAsked =
      TakeSignals(in) || in.pending || in.interrupts.load(std::memory_order_relaxed);
  if (isBrief && !isAsked && in.outside == outside) return next;  // hardly any time has passed
  in.memory.CheckIfDue(in);
  if ((in.pending & kPendingTexts) && in.nestedRuns == 0) {
    in.step = next;  // the last step may belong to one of them
    in.leftTexts.clear();
    in.pending &= ~kPendingTexts;
  }
  if (in.pending & kPendingStop) {
    in.pending &= ~kPendingStop;
    in.interrupts = 0;
    // A statement that waits for this run gets no value and can't continue.
    in.errors.isLeft = true;
    return nullptr;
  }
  if (in.interrupts.load(std::memory_order_relaxed)) next = ServeInterrupt(in, next);
  if (in.pending && next) next = ServePending(in, next);
  in.budget = in.pending || in.interrupts ? 0 : untilNextLook;
  return next;
}

// For an assertion: code that leaves a level too early or too late would continue with the
// variables of another program. A typed line may continue after a statement that has replaced its
// program.
[[maybe_unused]] bool IsOfRunningProgram(const Interpreter& in, const Step& step) {
  return !step.line || step.line->Number() == 0 || step.line->program == in.level->program.get();
}

}  // namespace

void ApplyIncrements(Interpreter& in, size_t before) {
  while (in.errors.increments.size() > before) {
    DeferredIncrement last = in.errors.increments.back();
    in.errors.increments.pop_back();
    // A function may have removed the element since.
    const Variable& variable = *last.place.variable;
    if (last.place.element >= 0 &&
        (!variable.array || last.place.element >= variable.array->Count()))
      continue;
    Store(in, last.place, Add(in.arithmetic, ValueAt(in, last.place).number, last.by));
  }
}

void RunStatements(Interpreter& in, const Step* next) {
  const Scratch::Mark mark = in.scratch.Top();
  const size_t functions = in.errors.functions.size();
  const int traps = std::exchange(in.errors.traps, 0);
  const Step* const outer = in.step;

  while (next) {
    try {
      try {
        do {
          assert(!next->line ||
                 (next->code >= next->line->Begin() && next->code < next->line->End()));
          // Whatever has failed, the next statement starts from its beginning, unless it is
          // retried.
          assert(!in.errors.attempt.at.HasBegun() || (in.pending & kPendingAgain));
          if (--in.budget < 0) [[unlikely]] {
            next = LookAround(in, next);
            if (!next) break;
          }
          assert(IsOfRunningProgram(in, *next));
          in.scratch.GoBack(mark);
          in.step = next;
          next = next->run(in, *next);
        } while (next);
      } catch (const OsError& e) {
        // This exception and the next two come from code that has no access to the interpreter. The
        // error is raised in the statement that called that code.
        RaiseError(in, NoteSystemError(in, e));
      } catch (const ValueError& e) {
        RaiseError(in, e.error);
      } catch (const std::bad_alloc&) {
        RaiseError(in, Error::Memory);
      }
    } catch (const Resume&) {
      next = std::exchange(in.jump, nullptr);
      if (!in.errors.attempt.next) in.errors.attempt = {};
      in.budget -= kStatementsOfAnError;
    }
    in.errors.functions.resize(functions);
  }
  // The retry state of a failed statement belongs to the statement around this run.
  const bool hasFailed = in.errors.caught && *in.errors.caught;
  if ((in.pending & kPendingAgain) && !hasFailed) EndStatement(in, nullptr);
  if (in.pending & kPendingIncrements) FlushIncrements(in);
  while ((in.pending & kPendingObjects) && in.nestedRuns == 0) {
    try {
      DestroyWaiting(in);
    } catch (const Resume&) {
      // A destroyed object has ended the program, which is over already.
    }
  }
  in.scratch.GoBack(mark);
  in.errors.clauses = nullptr;  // the statement may be a typed line, which is destroyed now
  in.errors.traps = traps;
  in.step = outer;
}

bool HasRoomToNest(const Interpreter& in) {
  return in.nesting < kSurelyFits || HasStackToNest();
}

void CheckNesting(Interpreter& in) {
  if (!HasRoomToNest(in)) RaiseError(in, Error::Nesting);
}

InnerRun::InnerRun(Interpreter& in, bool hasRoom)
    : nested_(in, hasRoom),
      evaluator_(in),
      in_(in),
      errors_(std::move(static_cast<RunErrors&>(in.errors))) {  // leaves the lists empty
  static_cast<RunErrorState&>(in.errors) = {};
  in.channels->PushContext();
  ++in.nestedRuns;
}

InnerRun::~InnerRun() {
  in_.channels->PopContext();
  if (--in_.nestedRuns == 0 && !in_.leftTexts.empty()) in_.Request(kPendingTexts);
  static_cast<RunErrors&>(in_.errors) = std::move(errors_);
  if (!in_.errors.increments.empty()) in_.Request(kPendingIncrements);
  if (in_.errors.attempt.IsKept()) in_.Request(kPendingAgain);
  if (kMovesValues) RelocateValues(in_);
}

AttemptGuard::AttemptGuard(Interpreter& in)
    : in_(in),
      attempt_(std::exchange(in.errors.attempt, {})),
      written_(in.channels->SetWritten(0)) {}

AttemptGuard::~AttemptGuard() {
  in_.channels->SetWritten(written_);
  in_.errors.attempt = attempt_;
  if (attempt_.IsKept()) in_.Request(kPendingAgain);
}

LastStatements::LastStatements(Interpreter& in)
    : in_(in),
      error_(in.errors),
      control_(in.control),
      inputColumn_(in.inputColumn),
      inputLine_(in.inputLine),
      matchLength_(in.matchLength),
      terminator_(in.terminator),
      lastPath_(in.fileNames.lastPath) {
  if (!in.pattern.IsEmpty()) std::swap(in.pattern, pattern_);
  in.channels->NoteLast();
}

LastStatements::~LastStatements() {
  in_.channels->ForgetLast();
}

void LastStatements::PutBack() {
  static_cast<LastError&>(in_.errors) = std::move(error_);
  in_.control = control_;
  in_.inputColumn = inputColumn_;
  in_.inputLine = inputLine_;
  in_.matchLength = matchLength_;
  in_.terminator = std::move(terminator_);
  in_.fileNames.lastPath = std::move(lastPath_);
  if (!in_.pattern.IsEmpty() || !pattern_.IsEmpty()) in_.pattern = std::move(pattern_);
  in_.channels->PutBackLast();
}

RunEnd RunNested(Interpreter& in, const Step* from) {
  RunEnd end{};
  // An error that is raised here would skip code that has entered the program to run and must leave
  // it.
  if (!HasRoomToNest(in)) {
    end.failed = Error::Nesting;
  } else {
    InnerRun inner(in, true);
    in.errors.caught = &end.failed;
    RunStatements(in, from);
    end.isLeft = in.errors.isLeft;
  }
  if (end.failed) ReachStatement(in, *end.failed);
  return end;
}

void LeaveRun(Interpreter& in) {
  in.errors.isLeft = true;
  in.jump = nullptr;
  throw Resume{};
}

std::optional<Error> CatchError(Interpreter& in, Callable operation) {
  EvaluatorGuard evaluator(in);
  const Scratch::Mark mark = in.scratch.Top();
  const int traps = in.errors.traps++;
  const size_t increments = in.errors.increments.size();
  std::optional<Error> failed;
  try {
    operation();
    in.errors.traps = traps;
    return std::nullopt;
  } catch (const TrappedError& e) {
    failed = e.error;
  } catch (const OsError& e) {
    failed = NoteSystemError(in, e);
  } catch (const ValueError& e) {
    failed = e.error;
  } catch (const std::bad_alloc&) {
    failed = Error::Memory;
  }
  in.errors.traps = traps;
  in.scratch.GoBack(mark);
  in.errors.increments.resize(std::min(increments, in.errors.increments.size()));
  return failed;
}

void EndRun(Interpreter& in) {
  in.jump = &kEnd;
}

const Step* FindTarget(Interpreter& in, LineReference target) {
  if (target.word == Token::None) {
    Program& program = *in.level->program;
    return FirstStep(in, program.LineAt(target.number));
  }
  if (!in.IsRunningProgram()) RaiseError(in, Error::Usage);
  const Step& step = *in.step;
  Line& line = *step.line;
  Program& program = *line.program;
  switch (target.word) {
    case Token::WordProceed:
      return StepAfterBlock(in, step);
    case Token::WordSame:
      return FirstStep(in, line);
    case Token::End:
      return FirstStep(in, program.LineAt(kEndLine));
    case Token::Next:
      return FirstStep(in, program.After(line));
    case Token::Retry:
    case Token::Escape:
      return &step;
    case Token::Break:
      LeaveBlock(in);
      break;
    case Token::Continue:
      NextIteration(in);
      break;
    case Token::Return: {
      static const uint8_t end[] = {255};
      Cursor c(in, line, end);
      ReturnStatement(in, c);
      break;
    }
    default:
      RaiseError(in, Error::Code);
  }
  return std::exchange(in.jump, nullptr);
}

void Goto(Interpreter& in, LineReference target) {
  const Step* step = FindTarget(in, target);
  if (in.IsRunningProgram())
    in.jump = step;
  else if (in.step->line->executed)
    in.step->line->executed->behind = step;
  else
    in.level->standing.MoveTo(step);  // typed at the prompt: RUN continues there
}

namespace {

// Returns the target of BREAK or CONTINUE for the running statement. It is looked up once for each
// kind of block.
template <class Find>
const Step* LoopTarget(Interpreter& in, Token word, FrameKind kind, Find find) {
  LoopJump& known = in.step->loopJump;
  uint32_t edition = in.step->line->program->Edition();
  if (known.edition != edition || known.block != kind || known.word != word) {
    CodePlace at = find();
    known = {{StepAt(in, *at.line, at.code), edition}, kind, word};
  }
  return known.step;
}

struct Closing {
  Token close, open;
};

Closing ClosingOf(Interpreter& in, FrameKind kind) {
  switch (kind) {
    case FrameKind::For:
      return {Token::Next, Token::For};
    case FrameKind::While:
      return {Token::Wend, Token::While};
    case FrameKind::Repeat:
      return {Token::Until, Token::Repeat};
    case FrameKind::Selection:
      return {Token::Next, Token::Select};
    default:
      RaiseError(in, Error::Structure);
  }
}

// Returns the statement that closes the loop around `inside`.
CodePlace FindLoopEnd(Interpreter& in, CodePlace inside, FrameKind kind) {
  const Closing closing = ClosingOf(in, kind);
  const CodePlace behind = FindBlockEnd(in, inside, closing.close, closing.open);
  const bool isLong = kind == FrameKind::Repeat || kind == FrameKind::Selection;
  return {behind.line, behind.code - (isLong ? 2 : 1)};  // NEXT RECORD and UNTIL have two bytes
}

bool IsEndOf(Interpreter& in, const Step& end, const ControlFrame& loop) {
  // A frame of WHILE returns to the WHILE itself, others to the statement after their beginning.
  const Step& back = *loop.back;
  const uint8_t* const inside = loop.kind == FrameKind::While ? back.end : back.code;
  CodePlace found{};
  CatchError(in, [&] { found = FindLoopEnd(in, {back.line, inside}, loop.kind); });
  return found.line == end.line && found.code == end.code;
}

// Old programs can end a loop in two places: IF J=2 THEN NEXT. Then the text doesn't show which end
// belongs to which loop, and this returns false.
bool AreEndsMatched(Interpreter& in, Program& program, FrameKind kind) {
  Program::LoopEnds& known = program.loopEnds[static_cast<size_t>(kind)];
  if (known.edition != program.Edition()) {
    const Closing closing = ClosingOf(in, kind);
    known = {program.Edition(), false};
    CatchError(in, [&] {
      known.areMatched = HasAsManyEnds(in, program, closing.close, closing.open);
    });  // fails if the code is damaged
  }
  return known.areMatched;
}

// Returns the number of frames up to and including the innermost open loop that `end` closes, or 0
// if there is none.
size_t FindClosed(Interpreter& in, const Step& end, FrameKind kind) {
  const auto& frames = in.level->frames;
  std::vector<const Step*> others;  // the same loop may have been left open many times
  for (size_t at = frames.size(); at > 0; --at) {
    const ControlFrame& frame = frames[at - 1];
    if (frame.kind != kind || std::ranges::find(others, frame.back) != others.end()) continue;
    if (IsEndOf(in, end, frame)) return at;
    if (others.empty() && !AreEndsMatched(in, *end.line->program, kind)) return 0;
    others.push_back(frame.back);
  }
  return 0;
}

}  // namespace

void FindLoopOf(Interpreter& in, const Step& end, FrameKind kind) {
  if (!end.line->Number()) return;  // typed, or a string of EXECUTE
  auto& frames = in.level->frames;
  if (const size_t closed = FindClosed(in, end, kind)) {
    for (size_t at = frames.size(); at > closed; --at)
      if (frames[at - 1].kind != kind && frames[at - 1].kind != FrameKind::Switch)
        RaiseOpenInside(in, Error::Structure, frames[at - 1]);
    while (frames.size() > closed) PopFrame(in);
  }
  end.jump = {frames.back().back, end.line->program->Edition()};
}

void LeaveBlock(Interpreter& in) {
  if (in.step->run == RunWhile) {  // an error in its first condition: the loop hasn't begun
    in.jump = BehindWhile(in, *in.step);
    return;
  }
  auto& frames = in.level->frames;
  if (frames.empty()) RaiseError(in, Error::Structure);
  FrameKind kind = frames.back().kind;
  const Step* target = LoopTarget(in, Token::Break, kind, [&]() -> CodePlace {
    if (kind == FrameKind::Switch) return FindSwitchEnd(in, *in.step->line);
    Closing closing = ClosingOf(in, kind);
    CodePlace at = FindBlockEnd(in, {in.step->line, in.step->code}, closing.close, closing.open);
    if (kind == FrameKind::For && IsAt(at.code, Token::NumberName))
      at.code = SkipToken(at.code, at.line->End());
    if (kind == FrameKind::Repeat) at.code = SkipExpression(at.code, at.line->End());
    return at;
  });
  PopFrame(in);
  in.jump = target;
}

void NextIteration(Interpreter& in) {
  ControlFrame* loop = InnermostLoop(in);
  if (!loop) RaiseError(in, Error::NoStructure);
  FrameKind kind = loop->kind;
  RequireLoop(in, loop, kind);
  in.jump = LoopTarget(in, Token::Continue, kind, [&]() -> CodePlace {
    Advise(in, Error::Structure, "The end of the loop must come after CONTINUE");
    return FindLoopEnd(in, {in.step->line, in.step->code}, kind);
  });
}

void ReturnStatement(Interpreter& in, Cursor& c) {
  RequireProgram(in);
  ControlFrame* frame = InnermostLoop(in);
  bool hasValue = !c.AtEnd();
  if (!frame) {
    Value value;
    if (hasValue) value = c.Any();
    if (!in.objects->LeaveProgram(hasValue ? &value : nullptr))
      RaiseErrorWithHint(in, Error::NoStructure,
                         "There was no GOSUB to return from: put END before the subroutines");
    return;
  }
  if (frame->kind == FrameKind::Function) {
    if (!hasValue) RaiseError(in, Error::Structure);
    Value value = c.Any();
    in.functionResult = value;
    if (value.IsText()) in.functionText = value.text;
    RequireLoop(in, InnermostLoop(in), FrameKind::Function);
    PopFrame(in);
    return EndRun(in);
  }
  RequireLoop(in, frame, FrameKind::Gosub);
  if (hasValue) RaiseError(in, Error::Structure);
  in.jump = frame->back;
  PopFrame(in);
}

}  // namespace vlt
