// Creates the step of each statement, and resolves the operands of the frequent ones.
#include "core/step.h"

#include "core/code.h"
#include "core/control.h"
#include "core/executed_text.h"
#include "core/expression_nodes.h"
#include "core/interpreter.h"
#include "core/ports.h"
#include "core/source.h"

namespace vlt {
namespace {

// Returns true if a function accesses a channel. It can then run a trigger of the file, which is
// program code.
bool LooksAtChannel(Token function) {
  // A hit counts twice: MayRunCode() then expects program code to run, and ReachesOut() expects
  // access to the outside.
  return TakesChannelClause(function) || function == Token::FnFib || function == Token::FnFid ||
         function == Token::FnFin;
}

// Raises the error of a line that didn't compile. Details were reported when the line was typed, so
// this is a syntax error, except for a number beyond all limits.
void BadLine(Interpreter& in, Cursor& c) {
  const std::string& code = c.InLine().code;
  constexpr size_t kAround = 4;  // the line's number, the 0 and the 255
  // Compiles the stored text again just to learn the kind of error. Of a line with 12 bytes, this
  // passes the 8 from offset 3 to 10. If the text compiles now, `error` is empty and the result is
  // still a syntax error.
  const auto error =
      CompileSource(in, std::string_view(code).substr(3, code.size() - kAround)).error;
  RaiseError(in, error == Error::Arithmetic ? Error::Arithmetic : Error::Syntax);
}

// Returns true for statements that have a handler but only use the program itself.
bool StaysInside(Token statement) {
  // Only the statement itself is judged, not the functions in its operands. A statement missing
  // from this list counts as reaching out, so a new one is treated with caution until it is added.
  switch (statement) {
    case Token::Call:
    case Token::Perform:
    case Token::Enter:
    case Token::Exit:
    case Token::End:
    case Token::For:
    case Token::Repeat:
    case Token::Until:
    case Token::Switch:
    case Token::EndSwitch:
    case Token::Case:
    case Token::Default:
    case Token::Break:
    case Token::Continue:
    case Token::ExitTo:
    case Token::Pop:
    case Token::On:
    case Token::Seterr:
    case Token::Retry:
    case Token::Dim:
    case Token::Redim:
    case Token::Local:
    case Token::Translate:
    case Token::Precision:
    case Token::Def:
    case Token::Increment:
    case Token::Decrement:
    case Token::NumberName:
    case Token::StringName:
      return true;
    default:
      return false;
  }
}

}  // namespace

// Judges by the tokens alone: one such function anywhere before the end of the line is enough,
// even if it is never evaluated. The result is kept in PreparedLine::runsCode.
bool MayRunCode(const uint8_t* from, const uint8_t* end) {
  try {
    // Goes from token to token, so that bytes inside a token aren't taken for functions.
    for (const uint8_t* at = from; at < end && !EndsLine(at); at = SkipToken(at, end)) {
      const Token token = TokenAt(at, end);
      switch (token) {
        case Token::FnFn:
        case Token::Handle:
        case Token::Iol:
        case Token::FnCallEval:
        case Token::FnEvalStr:
        case Token::FnEvalNum:
        case Token::FnGlobal:
        case Token::FnNew:
        case Token::FnReference:
          return true;
        default:
          if (LooksAtChannel(token)) return true;
      }
    }
  } catch (const ValueError&) {  // damaged code: only the part before it counts
  }
  return false;
}

bool ReachesOut(Token function) {
  // Works the other way round from StaysInside(): here the functions that reach out are listed. A
  // new one that does so must be added, or it counts as internal.
  switch (function) {
    case Token::FnEnv:
    case Token::FnDir:
    case Token::FnDrive:
    case Token::FnPath:
    case Token::FnMem:
    case Token::FnSystem:
    case Token::FnFileMagic:
    case Token::FnLibrary:
    case Token::FnLibraryCall:
      return true;
    default:
      return LooksAtChannel(function);
  }
}

// An offset in the code is also the index in both vectors, so a line of 20 bytes gets 21 places
// for expressions and 20 for steps. Places stay null until something is parsed there. Steps at
// offset 1, inside the line number, are those that PutStop() has moved away from the beginning of
// the statement.
PreparedLine::PreparedLine(const Line& line)
    : expressions(line.code.size() + 1),  // damaged code can make a statement end after its line
      steps(line.code.size()),
      runsCode(MayRunCode(line.FirstToken(), line.End())) {}

PreparedLine& Prepare(Line& line) {
  // Expressions and steps are made once and then reused. Steps point into the line's code, so it
  // must not change or move while they exist.
  if (!line.prepared) line.prepared = std::make_unique<PreparedLine>(line);
  return *line.prepared;
}

namespace {

// Separate from ExpressionAt, which runs for every operand and therefore should use few registers.
[[gnu::noinline]] const PreparedLine::Parsed& ParseAt(Interpreter& in, Line& line,
                                                      const uint8_t* code, ParseMode mode) {
  // The parses of one place form a list with one entry for each mode. The loop ends at the entry
  // with the wanted mode, or at the empty pointer where a new one is attached.
  std::unique_ptr<PreparedLine::Parsed>* place = &Prepare(line).expressions[code - line.Begin()];
  while (*place && (*place)->mode != mode) place = &(*place)->other;
  if (!*place) {
    // If this throws, the place remains empty and the next attempt parses again.
    ParsedExpression parsed = ParseExpression(in, line, code, mode);
    uint32_t end = static_cast<uint32_t>(parsed.end - line.Begin());
    *place = std::make_unique<PreparedLine::Parsed>(
        PreparedLine::Parsed{std::move(parsed.root), end, mode, {}});
  }
  return **place;
}

}  // namespace

const PreparedLine::Parsed& ExpressionAt(Interpreter& in, Line& line, const uint8_t* code,
                                         ParseMode mode) {
  if (line.prepared) [[likely]] {
    // Looks only at the first entry of the list. A place that was also parsed in another mode
    // finds its later entries through ParseAt().
    const PreparedLine::Parsed* parsed = line.prepared->expressions[code - line.Begin()].get();
    if (parsed && parsed->mode == mode) [[likely]]
      return *parsed;
  }
  return ParseAt(in, line, code, mode);
}

namespace {

// Fills a new step with the operands of its statement.
struct Maker {
  Interpreter& in;
  Line& line;
  Step& step;

  const uint8_t* Expression(const uint8_t* at, const vlt::Expression*& root,
                            ParseMode mode = ParseMode::Full) {
    const PreparedLine::Parsed& parsed = ExpressionAt(in, line, at, mode);
    // The step gets a bare pointer. The expression still belongs to the prepared line, which also
    // owns the step.
    root = parsed.root.get();
    return line.Begin() + parsed.end;
  }

  void EndsAt(const uint8_t* at) {
    // Steps over one separator, so that `end` is already at the next statement. StepAt() would
    // skip any others.
    if (IsAt(at, Token::Separator)) ++at;
    step.end = at;
  }

  // variable = value. Returns false for assignments that need the general handler.
  bool Assignment() {
    // The name begins behind the one-byte token that tells numbers from strings.
    const uint8_t* name = step.code + 1;
    const vlt::Expression* place;
    // In A=5, the target A is parsed first and ends at the equal sign, and the value begins one
    // byte later. Without an equal sign there, only a simple number variable can still get a step
    // of its own, through Change().
    const uint8_t* at = Expression(step.code, place, ParseMode::Target);
    if (!IsAt(at, Token::Equal)) return dynamic_cast<const NumberVariable*>(place) && Change(at);
    if (dynamic_cast<const ElementInHand*>(place)) return false;
    bool isText = IsAt(step.code, Token::StringName);
    at = Expression(at + 1, step.value, isText ? ParseMode::TextOnly : ParseMode::Full);
    step.place = place;
    step.name =
        line.program->names.Index(isText ? Kind::Text : Kind::Number, NameAt(name, line.End()));
    if (isText)
      step.run = AssignText(*place, *step.value, step.name);
    else
      step.run =
          dynamic_cast<const NumberVariable*>(place) ? RunAssignNumber : RunAssignPlaceNumber;
    // In A=1,B=2 the step for A ends behind the comma, so that B=2 becomes the next step, as if it
    // were a statement of its own.
    EndsAt(IsAt(at, Token::Comma) ? at + 1 : at);
    return true;
  }

  // S+=X and S++ for a simple variable.
  bool Change(const uint8_t* at) {
    // Static, because steps keep pointers to them in `value`.
    static const ConstantNumber kOne(1), kMinusOne(-1);
    const Token sign = TokenAt(at, line.End());
    if (sign == Token::Increment || sign == Token::Decrement) {
      // S-- also becomes an addition, of -1, so one run function serves all these forms.
      step.change = Token::Plus;
      step.value = sign == Token::Increment ? &kOne : &kMinusOne;
      at += 2;
    } else if (IsAt(at + 1, Token::Equal)) {
      // The operator takes one byte and the equal sign another, so the operand of S+=X begins at
      // offset 2 from the operator.
      step.change = sign;
      at = Expression(at + 2, step.value);
    } else {
      return false;
    }
    step.name = line.program->names.Index(Kind::Number, NameAt(step.code + 1, line.End()));
    step.run = RunChangeNumber;
    EndsAt(IsAt(at, Token::Comma) ? at + 1 : at);
    return true;
  }

  void Handler(StatementHandler handler) {
    step.reachesOut = !StaysInside(TokenAt(step.code, line.End()));
    step.run = RunHandler;
    // A missing handler raises its error when the statement runs, not while the step is made.
    step.handler =
        handler ? handler : [](Interpreter& i, Cursor&) { RaiseError(i, Error::NotAvailable); };
  }

  // Selects the function for a statement that leads to another line: in the program, in a string of
  // EXECUTE, or typed.
  Step::Run ByPlace(Step::Run inProgram, Step::Run inText, Step::Run typed) const {
    // Strings of EXECUTE and typed lines both have the number 0; `executed` tells them apart.
    return line.Number() ? inProgram : line.executed ? inText : typed;
  }

  void Make() {
    const uint8_t* at = step.code;
    const HandlerTables& tables = in.handlers;
    // Looks at the first byte only. Statements with a step of their own are set up here, and the
    // others leave the switch and take their handler from the tables.
    switch (static_cast<Token>(*at)) {
      case Token::NumberName:
      case Token::StringName:
        if (!Assignment()) Handler(AssignmentStatement);
        return;
      case Token::None:
        // A line that didn't compile has a 0 where its first token would be.
        return Handler(BadLine);
      case Token::LitString:
        return Handler(tables.Statement(Token::Shell, Token::None));
      case Token::Handle:
        return Handler([](Interpreter& i, Cursor& c) { i.objects->MemberStatement(c); });
      case Token::CloseBrace:
        step.run = RunBlockEnd;
        return;
      case Token::Else:
        step.run = RunElse;
        return;
      case Token::EndIf:
        step.run = RunNothing;
        return EndsAt(at + 1);
      case Token::If:
        step.run = RunIf;
        // The step ends behind the condition, so `next` is what follows it. The same holds for
        // WHILE.
        return EndsAt(Expression(at + 1, step.value));
      case Token::Goto:
        step.run = ByPlace(RunGoto, RunInText<RunGoto>, RunGotoLater);
        return EndsAt(SkipReference(at + 1, line.End()));
      case Token::Gosub:
        step.run = RunGosub;
        return EndsAt(SkipReference(at + 1, line.End()));
      case Token::Return:
        // Without a line number, RETURN takes the general handler, in strings of EXECUTE as well
        // as in typed lines.
        if (!line.Number()) return Handler(ReturnStatement);
        step.run = RunReturn;
        return;
      case Token::Next:
        // NEXT RECORD is another statement and is found in the tables.
        if (IsAt(at + 1, Token::Record)) break;
        step.run = ByPlace(RunNext, RunInText<RunNext>, RunNext);
        step.name = kNoName;
        if (!IsAt(++at, Token::NumberName)) return EndsAt(at);
        step.name = line.program->names.Index(Kind::Number, NameAt(at + 1, line.End()));
        return EndsAt(SkipToken(at, line.End()));
      case Token::While:
        step.run = RunWhile;
        return EndsAt(Expression(at + 1, step.value));
      case Token::Wend:
        step.run = ByPlace(RunWend, RunInText<RunWend>, RunWend);
        return EndsAt(at + 1);
      case Token::Iolist:
      case Token::Rem:
      case Token::Remark:
      case Token::Table:
      case Token::Data:
      case Token::EndOfLine:
        // Whatever follows one of these words in the line isn't executed: they act like the end of
        // the line.
        step.run = ByPlace(RunLineEnd, RunTextEnd, RunStop);
        return;
      default:
        break;
    }
    Token statement = TokenAt(at, line.End());
    if (statement == Token::Increment || statement == Token::Decrement)
      return Handler(IncrementStatement);
    // Rejects tokens that can't begin a statement before the tables are asked.
    if (!(kTokenClasses[*at] & kStatementToken))
      return Handler([](Interpreter& i, Cursor&) { RaiseError(i, Error::Syntax); });
    // The tables are searched by two tokens. For NEXT RECORD these are Next and Record, so the
    // first must be skipped by its full width.
    at += IsTwoByte(statement) ? 2 : 1;
    Handler(tables.Statement(statement, TokenAt(at, line.End())));
  }
};

}  // namespace

// Must agree with Maker::Make(): a statement that gets its own run function there has no need of a
// handler, and would be reported as missing if it weren't listed here.
bool IsBuilt(const HandlerTables& tables, Token statement, Token next) {
  switch (statement) {
    // Statements for which Maker needs no handler, and words that only separate statements.
    case Token::NumberName:
    case Token::StringName:
    case Token::Handle:
    case Token::Let:
    case Token::Increment:
    case Token::Decrement:
    case Token::CloseBrace:
    case Token::If:
    case Token::Else:
    case Token::EndIf:
    case Token::Goto:
    case Token::Gosub:
    case Token::Return:
    case Token::While:
    case Token::Wend:
    case Token::Iolist:
    case Token::Rem:
    case Token::Remark:
    case Token::Table:
    case Token::Data:
      return true;
    case Token::Next:
      // Plain NEXT has its own step; only NEXT RECORD depends on a handler.
      return next != Token::Record || tables.Statement(statement, next);
    default:
      return tables.Statement(statement, next) != nullptr;
  }
}

// Parsing the statement again raises its error here, and not in the previous statement, which leads
// here.
static const Step* RunUnreadable(Interpreter& in, const Step& step) {
  in.errors.branch = {};
  in.errors.clauses = step.code;
  // A temporary step, because this call is only made for the exception it throws. If it throws
  // none, the error below is raised instead.
  Step again{.code = step.code, .line = step.line};
  Maker{in, *step.line, again}.Make();
  RaiseError(in, Error::Code);
}

// Separators, LET and labels get no step. LET A=1 leads to the same step whether `code` is at LET
// or at A.
const Step* StepAt(Interpreter& in, Line& line, const uint8_t* code) {
  // Skips separators, LET and labels.
  for (;;) {
    if (IsAt(code, Token::Separator) || IsAt(code, Token::Let))
      ++code;
    else if (IsAt(code, Token::Label))
      code = SkipLabel(code, line.End());
    else
      break;
  }
  PreparedLine& prepared = Prepare(line);
  size_t offset = code - line.Begin();
  // Damaged code can lead beyond the line, where `steps` has no place.
  if (offset >= line.code.size()) Fail(Error::Code);
  // A place filled by PutStop() also counts as made, so a jump to the line meets its check.
  if (!prepared.steps[offset]) {
    auto step = std::make_unique<Step>(Step{.code = code, .line = &line});
    try {
      Maker{in, line, *step}.Make();
    } catch (const ValueError&) {
      *step = {.run = RunUnreadable, .code = code, .line = &line};
    }
    // Comes after Make(), which looks up the indexes of names, and before anything can run the
    // step.
    RefreshCells(in);
    // Stored only when complete. If another exception than ValueError leaves this function, the
    // place is still empty.
    prepared.steps[offset] = std::move(step);
  }
  line.program->StepsAreLinked(line, prepared);
  return prepared.steps[offset].get();
}

}  // namespace vlt
