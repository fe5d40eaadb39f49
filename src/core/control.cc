// Runs the frequent statements: assignments, conditions, jumps and loops.
#include "core/control.h"

#include <algorithm>

#include "core/code.h"
#include "core/expression_nodes.h"
#include "core/open_blocks.h"
#include "core/ports.h"
#include "core/string_snapshot.h"
#include "core/uncompiled_lines.h"

namespace vlt {

// Caches the target of a step for as long as the program isn't edited.
template <class Find>
static const Step* Cached(const Step& step, Find find) {
  uint32_t edition = step.line->program->Edition();
  if (step.jump.edition != edition) {
    step.jump.step = find();
    step.jump.edition = edition;
  }
  return step.jump.step;
}

const Step* FirstStep(Interpreter& in, Line& line) {
  return StepAt(in, line, line.FirstToken());
}

const Step* StepAfter(Interpreter& in, Line& line, const uint8_t* code) {
  const Step* step = StepAt(in, line, code);
  return step->run == RunLineEnd ? RunLineEnd(in, *step) : step;
}

const Step* RunHandler(Interpreter& in, const Step& step) {
  in.outside += step.reachesOut;
  in.errors.branch = {};
  in.errors.clauses = step.code;
  // The cursor starts after the statement's word. A statement that begins with an operand has no word.
  int word = kTokenClasses[*step.code] & kStatementToken ? IsTokenPrefix(*step.code) ? 2 : 1
             : IsAt(step.code, Token::Handle)            ? 1
                                                         : 0;
  Cursor c(in, *step.line, step.code + word);
  step.handler(in, c);
  if (in.jump) return std::exchange(in.jump, nullptr);
  if (c.Code() != step.end || !step.next) {
    step.next = StepAfter(in, *step.line, c.Code());
    step.end = c.Code();
  }
  return step.next;
}

const Step* RunNothing(Interpreter& in, const Step& step) {
  return Following(in, step);
}

const Step* RunLineEnd(Interpreter& in, const Step& step) {
  return Cached(step, [&] { return FirstStep(in, step.line->program->After(*step.line)); });
}

const Step* PassLineEnd(Interpreter& in, const Step* step) {
  const bool isBehind = step->run == RunLineEnd && step->code != FirstStep(in, *step->line)->code;
  return isBehind ? RunLineEnd(in, *step) : step;
}

const Step* RunStop(Interpreter&, const Step&) {
  return nullptr;
}

// Assignment.

static inline void StoreNumber(Interpreter& in, Variable& variable, Number& slot, Number value) {
  if ((variable.flags & kSlowStore) || variable.accessMask) [[unlikely]] {
    CheckWritable(in, variable);
    return AssignNumber(in, variable, slot, value);
  }
  variable.flags |= kAssigned;
  slot = RoundForStore(in.arithmetic, value);
}

const Step* RunAssignNumber(Interpreter& in, const Step& step) {
  in.arithmetic.marks = 0;
  Number value = step.value->AsNumber(in);
  Variable& variable = CellOf(in, step.name);
  StoreNumber(in, variable, variable.number, value);
  return Following(in, step);
}

const Step* RunChangeNumber(Interpreter& in, const Step& step) {
  in.arithmetic.marks = 0;
  const Number old = NumberIn(CellOf(in, step.name));
  const Number value = Combine(in, step.change, old, step.value->AsNumber(in));
  Variable& variable = CellOf(in, step.name);
  StoreNumber(in, variable, variable.number, value);
  return Following(in, step);
}

const Step* RunAssignPlaceNumber(Interpreter& in, const Step& step) {
  in.arithmetic.marks = 0;
  auto& element = static_cast<const Element&>(*step.place);
  size_t index;
  element.Find(in, index);
  Number value = step.value->AsNumber(in);
  // A function in the value may have given the variable another array.
  Variable& variable = CellOf(in, step.name);
  Array& array = ArrayOf(in, variable);
  if (index >= array.numbers.size()) [[unlikely]]
    RaiseError(in, Error::Subscript);
  StoreNumber(in, variable, array.numbers[index], value);
  return Following(in, step);
}

static const Step* RunAssignPlaceText(Interpreter& in, const Step& step) {
  auto& target = static_cast<const PlaceExpression&>(*step.place);
  Place place = target.Locate(in);
  CheckWritable(in, *place.variable);
  std::string_view value = step.value->AsText(in);
  Store(in, place, value);
  return Following(in, step);
}

static const Step* RunAssignText(Interpreter& in, const Step& step) {
  std::string_view value = step.value->AsText(in);
  Variable& variable = CellOf(in, step.name);
  if ((variable.flags & kSlowStore) || variable.accessMask) [[unlikely]] {
    CheckWritable(in, variable);
    Store(in, {&variable}, value);
  } else {
    variable.flags |= kAssigned;
    const size_t before = variable.text.size();
    variable.text.assign(value);  // `value` may be a part of it: A$=A$(P)
    if (value.size() > before) CountGrowth(in, value.size(), value.size() - before);
  }
  return Following(in, step);
}

static inline void AppendTail(Interpreter& in, Variable& variable, std::string_view tail) {
  if (variable.text.size() + tail.size() > kTextLimit) RaiseError(in, Error::Length);
  variable.flags |= kAssigned;
  variable.text.append(tail);
  CountGrowth(in, variable.text.size(), tail.size());
}

// A$=A$+…: copies only the new part, so that a string can grow in many small steps.
static const Step* RunAppend(Interpreter& in, const Step& step) {
  Variable& variable = CellOf(in, step.name);
  if ((variable.flags & (kSlowStore | kSlowLoad)) || variable.accessMask || in.recordsRunCode)
      [[unlikely]]
    return RunAssignText(in, step);
  AppendTail(in, variable, static_cast<const Joined&>(*step.value).Tail(in));
  return Following(in, step);
}

// The same if functions of the program run before the string is stored, and may change the variable.
static const Step* RunAppendResult(Interpreter& in, const Step& step) {
  auto isPlain = [](const Variable& variable) {
    return !(variable.flags & (kSlowStore | kSlowLoad | kProperty) & ~kHeld) &&
           !variable.accessMask;
  };
  Variable& variable = CellOf(in, step.name);
  const bool isWorthIt = variable.text.size() >= kWorthHolding;
  if (!isWorthIt || !isPlain(variable) || (variable.flags & kHeld) || variable.hasPoint ||
      in.recordsRunCode)
    return RunAssignText(in, step);
  StringSnapshot held(in, variable);
  const std::string_view tail = static_cast<const Joined&>(*step.value).Tail(in);
  Variable& target = CellOf(in, step.name);
  const bool isUnchanged = held.IsUnchanged();
  if (isUnchanged && &target == &variable && isPlain(target)) {
    AppendTail(in, target, tail);
    return Following(in, step);
  }
  std::string whole = isUnchanged ? variable.text : held.Saved();
  if (whole.size() + tail.size() > kTextLimit) RaiseError(in, Error::Length);
  whole.append(tail);
  CheckWritable(in, target);
  Store(in, {&target}, std::string_view(whole));
  return Following(in, step);
}

// The same for A$[I]=A$[I]+…
static const Step* RunAppendElement(Interpreter& in, const Step& step) {
  if (in.recordsRunCode) [[unlikely]]
    return RunAssignPlaceText(in, step);
  const Place place = static_cast<const Element&>(*step.place).Locate(in);
  CheckWritable(in, *place.variable);
  auto& joined = static_cast<const Joined&>(*step.value);
  const Place first = static_cast<const Element&>(*joined.parts[0]).Locate(in);
  if (first.element == place.element)
    Append(in, place, joined.Tail(in));
  else
    Store(in, place, joined.JoinTo(in, ValueAt(in, first).text));
  return Following(in, step);
}

// Returns the first part of the value if it is the variable or an element of it. The node's `copy`
// is true if program code may change the variable before the value is stored.
template <class Node>
static const Node* FirstPart(const Expression& value, uint32_t name) {
  auto* joined = dynamic_cast<const Joined*>(&value);
  auto* first = joined ? dynamic_cast<const Node*>(joined->parts[0].get()) : nullptr;
  return first && first->name == name ? first : nullptr;
}

Step::Run AssignText(const Expression& place, const Expression& value, uint32_t name) {
  if (dynamic_cast<const TextVariable*>(&place)) {
    const auto* first = FirstPart<TextVariable>(value, name);
    return !first ? RunAssignText : first->copy ? RunAppendResult : RunAppend;
  }
  const auto* first =
      dynamic_cast<const Element*>(&place) ? FirstPart<Element>(value, name) : nullptr;
  return first && !first->copy ? RunAppendElement : RunAssignPlaceText;
}

// Conditions.

static CodePlace SkipBlock(Interpreter& in, CodePlace at) {
  return FindBlockEnd(in, at, Token::CloseBrace, Token::OpenBrace);
}

static CodePlace SkipElse(Interpreter& in, CodePlace at);

// Skips one part of an IF without braces, with both parts of any inner IF. Stops at its ELSE, its
// END_IF or the end of the line.
static CodePlace SkipPart(Interpreter& in, CodePlace at) {
  for (;;) {
    const uint8_t* end = at.line->End();
    if (EndsLine(at.code)) return {at.line, end - 1};
    if (IsAt(at.code, Token::EndIf) || IsAt(at.code, Token::Else)) return at;
    if (!IsAt(at.code, Token::If)) {
      at.code = SkipToken(at.code, end);
      continue;
    }
    at.code = SkipExpression(at.code + 1, end);
    if (IsAt(at.code, Token::Then)) {
      at = SkipBlock(in, {at.line, at.code + 2});
      if (IsAt(at.code, Token::Else)) at = SkipElse(in, at);
      continue;
    }
    at = SkipPart(in, at);
    if (IsAt(at.code, Token::Else)) at = SkipPart(in, {at.line, at.code + 1});
    if (IsAt(at.code, Token::EndIf)) ++at.code;
  }
}

static CodePlace SkipElse(Interpreter& in, CodePlace at) {
  bool isBlock = IsAt(at.code + 1, Token::OpenBrace);
  return isBlock ? SkipBlock(in, {at.line, at.code + 2}) : SkipPart(in, {at.line, at.code + 1});
}

const Step* RunIf(Interpreter& in, const Step& step) {
  auto isBlock = [&step] { return IsAt(step.end, Token::Then); };
  if (!step.value->AsNumber(in).IsZero()) {
    if (!step.next) step.next = StepAfter(in, *step.line, step.end + (isBlock() ? 2 : 0));
    return step.next;
  }
  return Cached(step, [&] {
    CodePlace at{step.line, step.end};
    at = isBlock() ? SkipBlock(in, {at.line, at.code + 2}) : SkipPart(in, at);
    if (IsAt(at.code, Token::Else)) at.code += IsAt(at.code + 1, Token::OpenBrace) ? 2 : 1;
    return StepAfter(in, *at.line, at.code);
  });
}

// Reached after the part before the ELSE has run. If another ELSE follows, it belongs to an outer
// IF, of which this was the first part.
const Step* RunElse(Interpreter& in, const Step& step) {
  return Cached(step, [&] {
    CodePlace at = SkipElse(in, {step.line, step.code});
    return StepAfter(in, *at.line, at.code);
  });
}

const Step* RunBlockEnd(Interpreter& in, const Step& step) {
  return Cached(step, [&] {
    CodePlace at{step.line, step.code + 1};
    if (IsAt(at.code, Token::Else) && IsAt(at.code + 1, Token::OpenBrace)) {
      at = SkipElse(in, at);
      if (IsAt(at.code, Token::Else)) RaiseError(in, Error::MisplacedElse);
    }
    return StepAfter(in, *at.line, at.code);
  });
}

// FOR OBJECT and FOR EVENT are clauses of other statements.
static bool IsClauseOfFor(Token next) {
  return next == Token::WordObject || next == Token::WordEvent;
}

// Returns 1 if a block of the kind that `open` begins starts at `at`, -1 if one ends there, otherwise 0.
static int DepthChange(Token before, const uint8_t* at, const uint8_t* end, Token close,
                       Token open) {
  const Token token = TokenAt(at, end);
  if (token != open && token != close) return 0;
  const Token behind = TokenAt(SkipToken(at, end), end);
  if (token == open) return token == Token::For && IsClauseOfFor(behind) ? 0 : 1;
  if (before == Token::Star) return 0;  // *NEXT
  const bool isRecord = behind == Token::Record;
  return close == Token::Next && isRecord != (open == Token::Select) ? 0 : -1;
}

CodePlace FindBlockEnd(Interpreter& in, CodePlace at, Token close, Token open) {
  int depth = 0;
  Token before = Token::None;
  for (;;) {
    const uint8_t* end = at.line->End();
    if (EndsLine(at.code)) {
      if (!at.line->Number()) RaiseError(in, Error::Structure);
      at.line = &at.line->program->After(*at.line);
      if (at.line->Number() == kEndLine) RaiseError(in, Error::Structure);
      at.code = at.line->FirstToken();
      if (IsUnreadable(*at.line)) depth = PassUnreadable(in, *at.line, close, open, depth);
      before = Token::None;
      continue;
    }
    const int change = DepthChange(before, at.code, end, close, open);
    before = TokenAt(at.code, end);
    at.code = SkipToken(at.code, end);
    if (change < 0 && depth == 0)
      return {at.line, open == Token::Select ? at.code + 1 : at.code};  // NEXT RECORD
    depth += change;
  }
}

bool HasAsManyEnds(Interpreter& in, const Program& program, Token close, Token open) {
  constexpr int kFar = 1 << 30;  // so deep that no uncompiled line ends a block
  int depth = kFar;
  for (const auto& line : program.Lines()) {
    if (IsUnreadable(*line)) {
      depth = PassUnreadable(in, *line, close, open, depth);
      continue;
    }
    const uint8_t* const end = line->End();
    Token before = Token::None;
    for (const uint8_t* at = line->FirstToken(); !EndsLine(at); at = SkipToken(at, end)) {
      depth += DepthChange(before, at, end, close, open);
      before = TokenAt(at, end);
    }
  }
  return depth == kFar;
}

static CodePlace BlockEnd(Interpreter& in, const Step& step) {
  const uint8_t* const end = step.line->End();
  const CodePlace behindWord{step.line, SkipToken(step.code, end)};
  switch (TokenAt(step.code, end)) {
    case Token::If: {
      const uint8_t* const then = SkipExpression(behindWord.code, end);
      if (!IsAt(then, Token::Then)) return {};
      const CodePlace at = SkipBlock(in, {step.line, then + 2});
      return IsAt(at.code, Token::Else) ? SkipElse(in, at) : at;
    }
    case Token::Switch:
      return FindSwitchEnd(in, *step.line);
    case Token::While:
      return FindBlockEnd(in, behindWord, Token::Wend, Token::While);
    case Token::For: {
      CodePlace at = FindBlockEnd(in, behindWord, Token::Next, Token::For);
      if (IsAt(at.code, Token::NumberName)) at.code = SkipToken(at.code, at.line->End());
      return at;
    }
    case Token::Select:
      return FindBlockEnd(in, behindWord, Token::Next, Token::Select);
    default:
      return {};
  }
}

// Returns the step after the block that the statement opens. Null if it opens none, or if the block has no end.
static const Step* BehindBlock(Interpreter& in, const Step& step) {
  constexpr Token kOpening[] = {Token::If, Token::Switch, Token::While, Token::For, Token::Select};
  if (std::ranges::find(kOpening, TokenAt(step.code, step.line->End())) == std::end(kOpening))
    return nullptr;
  CodePlace end{};
  if (CatchError(in, [&] { end = BlockEnd(in, step); }) || !end.line) return nullptr;
  return StepAfter(in, *end.line, end.code);
}

// Returns true if the statement decides whether a loop of this kind continues. If it fails, *PROCEED leaves the loop.
static bool EndsLoop(const Step& step, FrameKind kind) {
  const uint8_t* const end = step.line->End();
  switch (TokenAt(step.code, end)) {
    case Token::Wend:
      return kind == FrameKind::While;
    case Token::Until:
      return kind == FrameKind::Repeat;
    case Token::Next:
      return kind == FrameKind::Selection && IsAt(step.code + 1, Token::Record);
    default:
      return false;
  }
}

const Step* StepAfterBlock(Interpreter& in, const Step& step) {
  if (const Step* const behind = BehindBlock(in, step)) return behind;
  const auto& frames = in.level->frames;
  if (!frames.empty() && EndsLoop(step, frames.back().kind)) PopFrame(in);
  // `next` isn't always the next statement: for an IF it is inside the IF, in a list of assignments the next of them.
  if (step.handler && step.next && !IsAt(step.end - 1, Token::Comma)) return step.next;
  Line& line = *step.line;
  const uint8_t* const behind = SkipStatement(step.code, line.End());
  // A line that didn't compile has no other statement.
  if (behind == step.code) return FirstStep(in, line.program->After(line));
  return StepAt(in, line, behind);
}

// Jumps and calls.

const Step* RunGoto(Interpreter& in, const Step& step) {
  if (IsAt(step.code + 1, Token::Star)) {
    Cursor c(in, *step.line, step.code + 1);
    return FindTarget(in, c.Reference());
  }
  return Cached(step, [&] {
    Cursor c(in, *step.line, step.code + 1);
    return FindTarget(in, c.Reference());
  });
}

const Step* RunGotoLater(Interpreter& in, const Step& step) {
  in.level->standing.MoveTo(RunGoto(in, step));
  return Following(in, step);
}

const Step* RunGosub(Interpreter& in, const Step& step) {
  const Step* target = RunGoto(in, step);
  if (!step.next) step.next = StepAfter(in, *step.line, step.end);
  PushFrame(in, FrameKind::Gosub, step.next);
  return target;
}

const Step* RunReturn(Interpreter& in, const Step& step) {
  Level& level = *in.level;
  if (!level.frames.empty() && level.frames.back().kind == FrameKind::Gosub &&
      EndsStatement(step.code[1])) {
    const Step* back = level.frames.back().back;
    PopFrame(in);
    return back;
  }
  Cursor c(in, *step.line, step.code + 1);
  ReturnStatement(in, c);
  return std::exchange(in.jump, nullptr);
}

void PushFrame(Interpreter& in, FrameKind kind, const Step* back) {
  RequireProgram(in);
  Level& level = *in.level;
  if (level.frames.size() >= kMostFrames)
    RaiseErrorWithHint(in, Error::Nesting,
                       "Too many loops or subroutines are open: leave loops with BREAK or EXIT_TO "
                       "and subroutines with RETURN, not with GOTO");
  level.frames.push_back({kind, static_cast<uint32_t>(level.locals.size()), back});
}

void PopFrame(Interpreter& in) {
  Level& level = *in.level;
  const ControlFrame frame = level.frames.back();
  if (level.locals.size() > frame.locals) RestoreLocals(in, frame.locals);
  if (frame.kind == FrameKind::For) level.loops.pop_back();
  level.frames.pop_back();
  if (frame.kind != FrameKind::Selection) return;
  const std::shared_ptr<SelectionLoop> selection = std::move(level.selections.back());
  level.selections.pop_back();
  in.channels->EndSelection(*selection);
}

void ClearControlStack(Interpreter& in) {
  while (!in.level->frames.empty()) PopFrame(in);
  RestoreLocals(in, 0);
  if (!in.level->outerWith.empty()) in.level->with.number = in.level->outerWith.front();
  in.level->outerWith.clear();
}

ControlFrame* InnermostLoop(Interpreter& in) {
  auto& frames = in.level->frames;
  size_t inner = frames.size();
  while (inner && frames[inner - 1].kind == FrameKind::Switch) --inner;
  if (!inner) return nullptr;
  return &frames[inner - 1];
}

static const char* WordOf(FrameKind kind) {
  switch (kind) {
    case FrameKind::For:
      return "FOR";
    case FrameKind::While:
      return "WHILE";
    case FrameKind::Repeat:
      return "REPEAT";
    case FrameKind::Selection:
      return "SELECT";
    default:
      return "GOSUB";
  }
}

void RaiseOpenInside(Interpreter& in, Error error, const ControlFrame& frame) {
  const bool isCall = frame.kind == FrameKind::Gosub || frame.kind == FrameKind::Function;
  RaiseErrorWithHint(in, error,
                     "The " + std::string(WordOf(frame.kind)) + " of line " +
                         std::to_string(LineOf(in, frame)) + " has not ended: leave it with " +
                         (isCall ? "RETURN, not with GOTO" : "BREAK or EXIT_TO, not with GOTO"));
}

void RequireLoop(Interpreter& in, const ControlFrame* frame, FrameKind kind, Error other) {
  if (!frame) RaiseError(in, Error::NoStructure);
  if (frame->kind != kind) RaiseOpenInside(in, other, *frame);
  while (&in.level->frames.back() != frame) PopFrame(in);
}

// Loops.

const Step* RunNext(Interpreter& in, const Step& step) {
  auto& frames = in.level->frames;
  if (frames.empty() || frames.back().kind != FrameKind::For) [[unlikely]]
    RequireLoop(in, InnermostLoop(in), FrameKind::For);
  if (step.name == kNoName) CloseInnerLoops(in, step, FrameKind::For);
  CountingLoop& loop = in.level->loops.back();
  if (step.name != loop.name && step.name != kNoName) [[unlikely]]
    if (!loop.slot || &CellOf(in, step.name).number != loop.slot)
      RaiseOpenInside(in, Error::NoStructure, frames.back());

  Number& value = loop.slot ? *loop.slot : loop.counter;
  value = Add(in.arithmetic, loop.step, value);
  int beyond = Compare(in.arithmetic, value, loop.limit);
  if (beyond != loop.direction) return frames.back().back;
  if (loop.countsInVariable) value = loop.limit;
  PopFrame(in);
  return Following(in, step);
}

const Step* BehindWhile(Interpreter& in, const Step& loop) {
  return Cached(loop, [&] {
    CodePlace end = FindBlockEnd(in, {loop.line, loop.end}, Token::Wend, Token::While);
    return StepAfter(in, *end.line, end.code);
  });
}

const Step* RunWhile(Interpreter& in, const Step& step) {
  if (!step.value->AsNumber(in).IsZero()) {
    PushFrame(in, FrameKind::While, &step);
    return Following(in, step);
  }
  RequireProgram(in);
  return BehindWhile(in, step);
}

const Step* RunWend(Interpreter& in, const Step& step) {
  auto& frames = in.level->frames;
  if (frames.empty() || frames.back().kind != FrameKind::While) [[unlikely]]
    RequireLoop(in, InnermostLoop(in), FrameKind::While);
  CloseInnerLoops(in, step, FrameKind::While);
  const Step& loop = *frames.back().back;
  if (!loop.value->AsNumber(in).IsZero()) return Following(in, loop);
  PopFrame(in);
  return Following(in, step);
}

}  // namespace vlt
