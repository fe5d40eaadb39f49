// Prepares statements: gives each one its step, with the operands of the frequent ones resolved.
#include "core/step.h"

#include "core/code.h"
#include "core/control.h"
#include "core/expression_nodes.h"
#include "core/interpreter.h"

namespace vlt {
namespace {

// Functions and members that may run program code, which may change a variable whose text is in
// use.
bool RunsCode(const Line& line) {
  try {
    for (const uint8_t* at = line.FirstToken();;) {
      switch (TokenAt(at, line.End())) {
        case Token::FnFn:
        case Token::Handle:
        case Token::FnCallEval:
        case Token::FnEvalStr:
        case Token::FnEvalNum:
        case Token::FnGlobal:
        case Token::FnNew:
        case Token::FnReference:
        case Token::FnInd:
        case Token::FnKey:
        case Token::FnReadRecord:
        case Token::FnKef:
        case Token::FnKel:
        case Token::FnKen:
        case Token::FnKec:
        case Token::FnKep:
        case Token::FnRno:
        case Token::FnFib:
        case Token::FnFid:
        case Token::FnFin:
          return true;
        default:
          break;
      }
      at = SkipToken(at, line.End());
    }
  } catch (const ValueError&) {
    return false;  // the end of the line, or of what can be read of it
  }
}

// Statements with a handler that only work on the program itself.
bool StaysInside(Token statement) {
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

bool ReachesOut(Token function) {
  switch (function) {
    case Token::FnInd:
    case Token::FnKey:
    case Token::FnReadRecord:
    case Token::FnFib:
    case Token::FnFid:
    case Token::FnFin:
    case Token::FnKef:
    case Token::FnKel:
    case Token::FnKen:
    case Token::FnKec:
    case Token::FnKep:
    case Token::FnRno:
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
      return false;
  }
}

PreparedLine::PreparedLine(const Line& line)
    : expressions(line.code.size()), steps(line.code.size()), runsCode(RunsCode(line)) {}

PreparedLine& Prepare(Line& line) {
  if (!line.prepared) line.prepared = std::make_unique<PreparedLine>(line);
  return *line.prepared;
}

const PreparedLine::Parsed& ExpressionAt(Interpreter& in, Line& line, const uint8_t* code,
                                         ParseMode mode) {
  PreparedLine& prepared = Prepare(line);
  std::unique_ptr<PreparedLine::Parsed>* place = &prepared.expressions[code - line.Begin()];
  while (*place && (*place)->mode != mode) place = &(*place)->other;
  if (!*place) {
    ParsedExpression parsed = ParseExpression(in, line, code, mode);
    uint32_t end = static_cast<uint32_t>(parsed.end - line.Begin());
    *place = std::make_unique<PreparedLine::Parsed>(
        PreparedLine::Parsed{std::move(parsed.root), end, mode, {}});
  }
  return **place;
}

namespace {

// Collects what a frequent statement needs while its step is made.
struct Maker {
  Interpreter& in;
  Line& line;
  Step& step;

  const uint8_t* Expression(const uint8_t* at, const vlt::Expression*& root,
                            ParseMode mode = ParseMode::Full) {
    const PreparedLine::Parsed& parsed = ExpressionAt(in, line, at, mode);
    root = parsed.root.get();
    return line.Begin() + parsed.end;
  }

  void EndsAt(const uint8_t* at) {
    if (*at == 64) ++at;
    step.end = at;
  }

  // variable = value, the value without further operators of assignment.
  bool Assignment() {
    const uint8_t* name = step.code + 1;
    const vlt::Expression* place;
    const uint8_t* at = Expression(step.code, place, ParseMode::Target);
    if (*at != 39) return false;
    if (auto* element = dynamic_cast<const Element*>(place);
        element && (element->subscripts.empty() || element->slice))
      return false;
    bool isText = *step.code == 2;
    at = Expression(at + 1, step.value, isText ? ParseMode::TextOnly : ParseMode::Full);
    step.place = place;
    bool scalar =
        dynamic_cast<const NumberVariable*>(place) || dynamic_cast<const TextVariable*>(place);
    step.name =
        line.program->names.Index(isText ? Kind::Text : Kind::Number, NameAt(name, line.End()));
    if (scalar)
      step.run = isText ? AssignScalarText(*step.value, step.name) : RunAssignNumber;
    else
      step.run = isText ? RunAssignPlaceText : RunAssignPlaceNumber;
    EndsAt(*at == 37 ? at + 1 : at);
    return true;
  }

  void Handler(StatementHandler handler) {
    step.reachesOut = !StaysInside(TokenAt(step.code, line.End()));
    step.run = RunHandler;
    step.handler =
        handler ? handler : [](Interpreter& i, Cursor&) { RaiseError(i, Error::NotAvailable); };
  }

  void Make() {
    const uint8_t* at = step.code;
    const HandlerTables& tables = in.handlers;
    switch (*at) {
      case 1:
      case 2:
        if (!Assignment()) Handler(AssignmentStatement);
        return;
      case 5:
        return Handler(tables.statements[184]);
      case 35:
        return Handler(IncrementStatement);
      case 250:
        return Handler([](Interpreter& i, Cursor& c) { i.objects->MemberStatement(c); });
      case 56:
        step.run = RunBlockEnd;
        return;
      case 165:
        step.run = RunElse;
        return;
      case 163:
        step.run = RunNothing;
        return EndsAt(at + 1);
      case 181:
        step.run = RunIf;
        return EndsAt(Expression(at + 1, step.value));
      case 180:
        step.run = line.Number() ? RunGoto : RunGotoLater;
        return EndsAt(SkipReference(at + 1, line.End()));
      case 179:
        step.run = RunGosub;
        return EndsAt(SkipReference(at + 1, line.End()));
      case 214:
        step.run = RunReturn;
        return;
      case 194:
        if (at[1] == 63) break;
        step.run = RunNext;
        step.name = kNoName;
        if (at[1] == 1) {
          step.name = line.program->names.Index(Kind::Number, NameAt(at + 2, line.End()));
          ++at;
          at = SkipToken(at, line.End()) - 1;
        }
        return EndsAt(at + 1);
      case 231:
        step.run = RunWhile;
        return EndsAt(Expression(at + 1, step.value));
      case 230:
        step.run = RunWend;
        return EndsAt(at + 1);
      case 185:
      case 206:
      case 207:
      case 227:
      case 241:
      case 255:
        step.run = line.Number() ? RunLineEnd : RunStop;
        return;
      case 149:
        return Handler(tables.Statement(TokenAt(at, line.End()), TokenAt(at + 2, line.End())));
      default:
        if (!(kTokenClasses[*at] & kStatementToken))
          return Handler([](Interpreter& i, Cursor&) { RaiseError(i, Error::Syntax); });
    }
    Handler(tables.Statement(static_cast<Token>(*at), TokenAt(at + 1, line.End())));
  }
};

}  // namespace

const Step* StepAt(Interpreter& in, Line& line, const uint8_t* code) {
  // Separators, LET and labels are only passed.
  for (;;) {
    if (*code == 64 || *code == 187)
      ++code;
    else if (*code == 10)
      code = SkipToken(code, line.End()) + 1;
    else
      break;
  }
  PreparedLine& prepared = Prepare(line);
  size_t offset = code - line.Begin();
  if (offset >= line.code.size()) Fail(Error::Code);
  if (!prepared.steps[offset]) {
    auto step = std::make_unique<Step>();
    step->code = code;
    step->line = &line;
    Maker{in, line, *step}.Make();
    RefreshCells(in);
    line.program->StepsAreLinked();
    prepared.steps[offset] = std::move(step);
  }
  return prepared.steps[offset].get();
}

}  // namespace vlt
