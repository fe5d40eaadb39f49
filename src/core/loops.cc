// FOR, REPEAT, SWITCH and their ends. The other loop statements have steps of their own
// (control.cc).
#include "core/code.h"
#include "core/control.h"
#include "core/expression_nodes.h"
#include "core/first_statement.h"
#include "core/statements.h"
#include "core/uncompiled_lines.h"

namespace vlt {
namespace {

void StartLoop(Interpreter& in, Cursor& c, CountingLoop loop, Variable* local) {
  loop.direction = loop.step.mantissa < 0 ? -1 : 1;
  PushFrame(in, FrameKind::For, StepAfter(in, c.InLine(), c.Code()));
  in.level->loops.push_back(loop);
  if (local) SaveLocal(in, *local, false);
}

// FOR :10 or FOR :N. A single variable is itself the counter.
void CountedLoop(Interpreter& in, Cursor& c) {
  CountingLoop loop;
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
    RequireProgram(in);
    CodePlace end = FindBlockEnd(in, {&c.InLine(), c.Code()}, Token::Next, Token::For);
    if (IsAt(end.code, Token::NumberName)) {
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
  StartLoop(in, c, loop, nullptr);
}

}  // namespace

void ForStatement(Interpreter& in, Cursor& c) {
  if (c.Accept(Token::Colon)) return CountedLoop(in, c);
  bool isLocal = c.Accept(Token::Local);
  const uint32_t name = c.NameIndex();
  Variable& variable = CellVariable(in, name);
  if (variable.flags & kReadOnly) RaiseError(in, Error::Access);
  c.Take();
  Number start = c.Number();
  c.Take();
  CountingLoop loop;
  loop.limit = c.Number();
  loop.step = 1;
  if (!c.AtEnd()) {
    c.Take();
    loop.step = c.Number();
    if (loop.step.IsZero()) RaiseError(in, Error::StepZero);
  }
  loop.slot = &variable.number;
  loop.name = name;
  StartLoop(in, c, loop, isLocal ? &variable : nullptr);
  variable.number = start;
  variable.flags |= kAssigned;
}

void RepeatStatement(Interpreter& in, Cursor& c) {
  PushFrame(in, FrameKind::Repeat, StepAfter(in, c.InLine(), c.Code()));
}

void UntilStatement(Interpreter& in, Cursor& c) {
  RequireProgram(in);
  RequireLoop(in, InnermostLoop(in), FrameKind::Repeat);
  CloseInnerLoops(in, *in.step, FrameKind::Repeat);
  if (c.Number().IsZero())
    in.jump = in.level->frames.back().back;
  else
    PopFrame(in);
}

// SWITCH.

// The clauses of a SWITCH. Only the first words of the following lines are examined.
struct SwitchBlock {
  struct Clause {
    // CASE or DEFAULT. None if a line didn't compile that may have been meant as one.
    Token word;
    CodePlace values;  // after its word
  };
  uint32_t edition = 0;  // of the program
  std::vector<Clause> clauses;
  CodePlace end{};  // after END_SWITCH; has no line if there is none

  SwitchBlock(const Interpreter& in, Line& from) : edition(from.program->Edition()) {
    int depth = 0;
    bool isReached = false;  // by its label or from the line above
    for (Line* line = &from.program->After(from); line->Number() != kEndLine;
         line = &line->program->After(*line)) {
      const uint8_t* word = FirstStatement(*line);
      const bool isUnreadable = IsUnreadable(*line);
      isReached |= word != line->FirstToken();
      Token token = isUnreadable ? TokenMeant(in, *line, isReached) : TokenAt(word, line->End());
      if (token == Token::Switch) ++depth;
      if (token == Token::EndSwitch && depth-- == 0) {
        // A line that didn't compile raises its error there.
        end = {line, isUnreadable ? word : word + 1};
        return;
      }
      if (depth == 0 && (token == Token::Case || token == Token::Default))
        clauses.push_back({isUnreadable ? Token::None : token, {line, word + 2}});
      if (!EndsLine(word) || isUnreadable) isReached = !EndsWithJump(*line);
    }
  }

 private:
  // Returns the statement for which a line that didn't compile was probably meant. If no code leads
  // to it, it can only be a clause.
  static Token TokenMeant(const Interpreter& in, const Line& line, bool isReached) {
    for (const Token token : {Token::Switch, Token::EndSwitch, Token::Case, Token::Default})
      if (BeginsLike(in, line, token)) return token;
    const std::string_view text = UnreadableText(line);
    const bool hasLabel = UnreadableStatement(line).size() < text.size();
    // PassUnreadable() reports it when the block is skipped.
    const bool endsBlock = text.starts_with('}');
    return isReached || hasLabel || endsBlock ? Token::None : Token::Case;
  }
};

namespace {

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
  if (!from.Number()) RaiseError(in, Error::Structure);
  CodePlace end = SwitchBlock(in, from).end;
  if (!end.line) RaiseError(in, Error::Structure);
  return end;
}

void SwitchStatement(Interpreter& in, Cursor& c) {
  RequireProgram(in);
  Value selector = c.Any();
  if (selector.IsText()) selector.text = in.scratch.Copy(selector.text);

  std::shared_ptr<SwitchBlock>& known = in.step->block;
  if (!known || known->edition != c.InLine().program->Edition())
    known = std::make_shared<SwitchBlock>(in, c.InLine());
  const std::shared_ptr<SwitchBlock> block = known;  // a function in a CASE may change the program
  for (const SwitchBlock::Clause& clause : block->clauses) {
    if (clause.word == Token::None) RaiseUnreadable(in, *clause.values.line);
    Cursor values(in, *clause.values.line, clause.values.code);
    if (clause.word == Token::Case && !CaseFits(in, selector, values)) continue;
    const Step* body = StepAt(in, *clause.values.line, values.Code());
    PushFrame(in, FrameKind::Switch, body);
    in.jump = body;
    return;
  }
  if (!block->end.line) RaiseError(in, Error::Structure);
  in.jump = StepAt(in, *block->end.line, block->end.code);
}

void EndSwitchStatement(Interpreter& in, Cursor&) {
  auto& frames = in.level->frames;
  if (frames.empty() || frames.back().kind != FrameKind::Switch) RaiseError(in, Error::Structure);
  PopFrame(in);
}

// Reached when the clause above continues into this one. The values were compared when the block
// began, and are skipped.
void CaseStatement(Interpreter&, Cursor& c) {
  do {
    if (IsRelation(c.Peek())) c.Take();
    c.Skip();
  } while (c.Accept(Token::Comma));
}

}  // namespace vlt
