// FOR, REPEAT, SWITCH and their ends; the other loop statements have steps of their own
// (control.cc).
#include "core/code.h"
#include "core/control.h"
#include "core/expression_nodes.h"
#include "core/statements.h"

namespace vlt {
namespace {

void StartLoop(Interpreter& in, Cursor& c, ControlFrame loop, Variable* local) {
  PushFrame(in, FrameKind::For, StepBehind(in, c.InLine(), c.Code()));
  if (local) SaveLocal(in, *local, false);
  ControlFrame& frame = in.level->frames.back();
  loop.back = frame.back;
  loop.locals = frame.locals;
  loop.kind = FrameKind::For;
  loop.direction = loop.step.mantissa < 0 ? -1 : 1;
  frame = std::move(loop);
}

// FOR :10 or FOR :N; a variable alone does the counting itself.
void CountedLoop(Interpreter& in, Cursor& c) {
  ControlFrame loop;
  const uint8_t* start = c.Code();
  Variable* counter = nullptr;
  if (c.At(Token::NumberName)) {
    counter = &c.Name();
    if (!c.AtEnd()) counter = nullptr, c.Move(start);
  }
  int32_t count = 0;
  if (counter) {
    int64_t whole = ToInt64(counter->number);
    if (whole != static_cast<int32_t>(whole)) RaiseError(in, Error::Range);
    count = static_cast<int32_t>(whole);
  } else {
    count = c.Integer();
  }
  if (count < 0) RaiseError(in, Error::Range);
  if (count == 0) {
    if (!in.IsRunningProgram()) RaiseError(in, Error::OnlyInProgram);
    CodePlace end = FindBlockEnd(in, {&c.InLine(), c.Code()}, Token::Next, Token::For);
    if (*end.code == 1) {
      Cursor behind(in, *end.line, end.code);
      if (&behind.Name() != counter) RaiseError(in, Error::NoStructure);
      end.code = behind.Code();
    }
    in.jump = StepAt(in, *end.line, end.code);
    return;
  }
  loop.step = 1;
  loop.limit = count;
  loop.counter = 1;
  loop.name = kNoName - 1;
  if (counter) {
    loop.slot = &counter->number;
    loop.countsInVariable = true;
    counter->number = 1;
  }
  StartLoop(in, c, std::move(loop), nullptr);
}

}  // namespace

void ForStatement(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Colon)) return CountedLoop(in, c);
  bool isLocal = c.Accept(Token::Local);
  const uint8_t* name = c.Code();
  Variable& variable = c.Name();
  if (variable.flags & kReadOnly) RaiseError(in, Error::Access);
  c.Take();
  Number start = c.Number();
  c.Take();
  ControlFrame loop;
  loop.limit = c.Number();
  loop.step = 1;
  if (!c.AtEnd()) {
    c.Take();
    loop.step = c.Number();
    if (loop.step.IsZero()) RaiseError(in, Error::StepZero);
  }
  loop.slot = &variable.number;
  loop.name = c.InLine().program->names.Index(Kind::Number, NameAt(name + 1, c.InLine().End()));
  StartLoop(in, c, std::move(loop), isLocal ? &variable : nullptr);
  variable.number = start;
  variable.flags |= kAssigned;
}

void RepeatStatement(Interpreter& in, Cursor& c) {
  PushFrame(in, FrameKind::Repeat, StepBehind(in, c.InLine(), c.Code()));
}

void UntilStatement(Interpreter& in, Cursor& c) {
  if (!in.IsRunningProgram()) RaiseError(in, Error::OnlyInProgram);
  RequireLoop(in, InnermostLoop(in), FrameKind::Repeat);
  if (c.Number().IsZero())
    in.jump = in.level->frames.back().back;
  else
    PopFrame(in);
}

// SWITCH
// --------------------------------------------------------------------------------------------------

namespace {

const uint8_t* FirstWord(const Line& line) {
  const uint8_t* at = line.FirstToken();
  return *at == 10 ? SkipToken(at, line.End()) + 1 : at;
}

// Calls visit for the CASE and DEFAULT lines of this block until it answers true. Gives the place
// where it did, or the one behind END_SWITCH.
template <class Visit>
CodePlace ScanSwitch(Interpreter& in, Line& from, Visit visit) {
  int depth = 0;
  for (Line* line = &from;;) {
    line = &line->program->After(*line);
    if (line->Number() == kEndLine) RaiseError(in, Error::Structure);
    const uint8_t* at = FirstWord(*line);
    Token token = TokenAt(at, line->End());
    if (token == Token::Switch) ++depth;
    if (token == Token::EndSwitch && depth-- == 0) return {line, at + 1};
    if (depth == 0 && (token == Token::Case || token == Token::Default)) {
      Cursor c(in, *line, at + 2);
      if (visit(token, c)) return {line, c.Code()};
    }
  }
}

bool IsRelation(Token token) {
  return token >= Token::Equal && token <= Token::Less;
}

bool CaseFits(Interpreter& in, const Value& selector, Cursor& c) {
  bool fits = false;
  do {
    Token relation = IsRelation(c.Peek()) ? c.Take() : Token::Equal;
    if (fits) {
      c.Skip();
      continue;
    }
    Value value = c.Any();
    if (value.IsText() != selector.IsText()) RaiseError(in, Error::ValueKind);
    int order = selector.IsText() ? selector.text.compare(value.text)
                                  : Compare(in.arithmetic, selector.number, value.number);
    fits = Holds(relation, order);
  } while (c.Accept(Token::Comma));
  return fits;
}

}  // namespace

CodePlace FindSwitchEnd(Interpreter& in, Line& from) {
  return ScanSwitch(in, from, [](Token, Cursor&) { return false; });
}

void SwitchStatement(Interpreter& in, Cursor& c) {
  Value selector = c.Any();
  if (selector.IsText()) selector.text = in.scratch.Copy(selector.text);
  bool found = false;
  CodePlace at = ScanSwitch(in, c.InLine(), [&](Token word, Cursor& clause) {
    return found = word == Token::Default || CaseFits(in, selector, clause);
  });
  const Step* next = StepAt(in, *at.line, at.code);
  if (found) PushFrame(in, FrameKind::Switch, next);
  in.jump = next;
}

void EndSwitchStatement(Interpreter& in, Cursor&) {
  auto& frames = in.level->frames;
  if (frames.empty() || frames.back().kind != FrameKind::Switch) RaiseError(in, Error::Structure);
  PopFrame(in);
}

// Reached when the part before it runs on: the values were looked at when the block began.
void CaseStatement(Interpreter&, Cursor& c) {
  do {
    if (IsRelation(c.Peek())) c.Take();
    c.Skip();
  } while (c.Accept(Token::Comma));
}

}  // namespace vlt
