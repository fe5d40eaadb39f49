#include "builtins/user_functions.h"

#include <unordered_map>

#include "base/text.h"
#include "builtins/program/calls.h"
#include "builtins/program/programs.h"
#include "builtins/state.h"
#include "core/code.h"
#include "core/control.h"
#include "core/expression_nodes.h"
#include "core/first_statement.h"
#include "core/parameter_names.h"

namespace vlt {

// Definitions
// -------------------------------------------------------------------------------------------------

namespace {

struct Parameter {
  Kind kind;
  uint32_t name;
  bool isLocal;
  bool isArray;
};

}  // namespace

// A definition by DEF. It never changes; if a name is defined again, it refers to a new one.
struct UserFunction {
  Kind kind = Kind::Number;
  std::string name;
  std::vector<Parameter> parameters;
  Line* line = nullptr;
  const uint8_t* bodyCode = nullptr;         // of a function that is a single expression
  mutable const Expression* body = nullptr;  // `bodyCode` compiled, on the first call
  Line* firstLine = nullptr;                 // of a function with a body of lines
  Line* next = nullptr;                      // where the program continues after the definition
};

// The definitions of one program. An edit of the program invalidates all of them.
struct UserFunctions {
  std::shared_ptr<Program> program;
  uint32_t edition = 0;
  // Version of the definitions. It changes whenever a name refers to another function and is never
  // the same for two programs. Calls use it to check what they have cached.
  uint64_t version = 0;
  bool isScanned = false;
  std::unordered_map<const uint8_t*, std::unique_ptr<UserFunction>> lines;
  std::map<std::string, const UserFunction*, LessIgnoringCase> numbers, texts;
  std::vector<std::shared_ptr<Line>> copies;  // of the definitions of global functions
  std::shared_ptr<UserFunctions> before;      // earlier definitions, which may still be running

  auto& Of(Kind kind) { return kind == Kind::Text ? texts : numbers; }
};

namespace {

UserFunctions& Definitions(Interpreter& in) {
  std::shared_ptr<UserFunctions>& own = in.level->functions;
  const std::shared_ptr<Program>& program = in.level->program;
  if (own && own->program == program && own->edition == program->Edition()) return *own;
  auto fresh = std::make_shared<UserFunctions>();
  fresh->program = program;
  fresh->edition = program->Edition();
  fresh->version = ++in.builtins->functionVersions;
  if (in.builtins->functionDepth > 0) fresh->before = std::move(own);
  own = std::move(fresh);
  return *own;
}

bool IsName(const uint8_t* at) {
  return IsAt(at, Token::NumberName) || IsAt(at, Token::StringName);
}

bool BeginsFunction(const uint8_t* statement) {
  return IsAt(statement, Token::Def) && IsName(statement + 1);
}

// Returns the line after END_DEF, or the next definition.
Line& BehindBody(Interpreter& in, Line& definition) {
  Program& program = *definition.program;
  for (Line* line = &program.After(definition);; line = &program.After(*line)) {
    if (line->Number() == kEndLine) RaiseError(in, Error::Function);
    const uint8_t* statement = FirstStatement(*line);
    if (BeginsFunction(statement)) return *line;
    if (TokenAt(statement, line->End()) == Token::EndDef) return program.After(*line);
  }
}

// Reads a definition from its name on. The copy of a global function's definition has no lines
// after it.
std::unique_ptr<UserFunction> ReadDefinition(Interpreter& in, Cursor c) {
  auto function = std::make_unique<UserFunction>();
  Line& line = c.InLine();
  Program& program = *line.program;
  function->line = &line;
  function->kind = static_cast<Kind>(c.Byte());
  function->name = c.NameText();
  if (c.Accept(Token::OpenParen)) {
    do {
      Parameter parameter;
      parameter.isLocal = c.Accept(Token::Local);
      parameter.kind = static_cast<Kind>(c.Byte());
      parameter.name = program.names.Index(parameter.kind, c.NameText());
      parameter.isArray = c.Accept(Token::All);
      function->parameters.push_back(parameter);
    } while (c.Accept(Token::Comma));
    c.Expect(Token::CloseParen);
  }
  function->next = &program.After(line);
  if (c.Accept(Token::Equal)) {
    function->bodyCode = c.Code();
  } else if (line.Number()) {
    function->firstLine = function->next;
    function->next = &BehindBody(in, line);
  }
  return function;
}

const UserFunction& Record(Interpreter& in, const Cursor& c) {
  UserFunctions& own = Definitions(in);
  std::unique_ptr<UserFunction>& function = own.lines[c.Code()];
  if (!function) function = ReadDefinition(in, c);
  const UserFunction*& named = own.Of(function->kind)[function->name];
  if (named != function.get()) {
    named = function.get();
    own.version = ++in.builtins->functionVersions;
  }
  return *function;
}

// Global functions
//
// The DEF statement is copied, and every program that calls the function compiles the copy as a
// line.

bool IsGlobal(std::string_view name) {
  return !name.empty() && name.front() == '%';
}

void PublishGlobal(Interpreter& in, const Cursor& c, const UserFunction& function) {
  BuiltinsState::GlobalFunction global;
  const Line& line = *function.line;
  global.code = std::string(2, '\0') + std::string(c.Code() - 1, line.End());
  if (function.firstLine) {
    global.program = line.program->path.empty() ? line.program->name : line.program->path;
    if (global.program.empty()) RaiseError(in, Error::Function);
    global.firstLine = function.firstLine->Number();
  }
  BuiltinsState::GlobalFunction& old = in.builtins->GlobalFunctions(function.kind)[function.name];
  if (old.code == global.code && old.program == global.program) return;
  old = std::move(global);
  for (Level* level = in.level.get(); level; level = level->caller.get()) {
    if (!level->functions) continue;
    level->functions->Of(function.kind).erase(function.name);
    level->functions->version = ++in.builtins->functionVersions;
  }
}

void AdoptGlobal(Interpreter& in, Kind kind, const std::string& name) {
  auto& globals = in.builtins->GlobalFunctions(kind);
  auto at = globals.find(name);
  if (at == globals.end()) return;
  UserFunctions& own = Definitions(in);
  own.copies.push_back(std::make_shared<Line>(at->second.code, own.program.get()));
  Line& line = *own.copies.back();
  Record(in, Cursor(in, line, line.FirstToken() + 1));
}

// Returns the line where the program continues.
Line& Define(Interpreter& in, const Cursor& c) {
  const UserFunction& function = Record(in, c);
  if (IsGlobal(function.name)) PublishGlobal(in, c, function);
  return *function.next;
}

// A call may precede its definition: the first call that finds none scans the whole program.
void ScanProgram(Interpreter& in) {
  for (const auto& line : in.level->program->Lines()) {
    const uint8_t* statement = FirstStatement(*line);
    if (BeginsFunction(statement)) Define(in, Cursor(in, *line, statement + 1));
  }
  Definitions(in).isScanned = true;
}

const UserFunction* FindDefinition(Interpreter& in, Kind kind, const std::string& name) {
  auto& names = Definitions(in).Of(kind);
  auto at = names.find(name);
  return at == names.end() ? nullptr : at->second;
}

}  // namespace

void DefineFunction(Interpreter& in, Cursor& c) {
  if (!c.InLine().Number()) RaiseOnlyInProgram(in);
  in.jump = FirstStep(in, Define(in, c));
}

// Calls
// -------------------------------------------------------------------------------------------------

namespace {

constexpr int kDeepestCalls = 100;

// Undoes what a call has begun, also when an error leaves it. If the error has also ended the
// program and its level, there is nothing to undo.
class CallGuard {
 public:
  CallGuard(Interpreter& i, std::string_view name)
      : in(i), level(i.level.get()), locals(level->locals.size()) {
    if (in.builtins->functionDepth >= kDeepestCalls)
      RaiseErrorWithHint(in, Error::Function,
                         "FN" + std::string(name) + " is " + std::to_string(kDeepestCalls) +
                             " calls deep: a function that calls itself must come to an end");
    ++in.builtins->functionDepth;
  }
  ~CallGuard() {
    --in.builtins->functionDepth;
    if (in.level.get() == level) {
      if (level->locals.size() > locals) RestoreLocals(in, locals);
      return;
    }
    for (Level* left = in.level.get(); left; left = left->caller.get())
      if (left == level) RestoreLocals(in, *left, locals);
  }

 private:
  Interpreter& in;
  Level* const level;
  const size_t locals;
};

class UserCall final : public Expression {
 public:
  UserCall(Interpreter& in, Line& l, const uint8_t* code)
      : Expression(static_cast<Kind>(*code)), line(l), name(NameAt(code + 1, l.End())) {
    code = SkipToken(code, line.End());
    if (!IsAt(code, Token::OpenParen)) return;
    firstArgument = code + 1;
    do code = ReadArgument(in, code + 1);
    while (IsAt(code, Token::Comma));
  }

  Number AsNumber(Interpreter& in) const override {
    CallGuard guard(in, name);
    BeginErr(in);
    const UserFunction& function = Find(in);
    Bind(in, function, 0);
    Number value = function.body ? function.body->AsNumber(in) : RunBody(in, function).AsNumber();
    EndErr(in);
    return value;
  }

  Value Evaluate(Interpreter& in) const override {
    CallGuard guard(in, name);
    BeginErr(in);
    const UserFunction& function = Find(in);
    Bind(in, function, 0);
    Value value = function.body ? function.body->Evaluate(in) : RunBody(in, function);
    // The string may belong to a parameter, which the next call changes.
    if (value.IsText()) value.text = in.scratch.Copy(value.text);
    EndErr(in);
    return value;
  }

 private:
  struct Argument {
    ExpressionPtr value;  // null for a whole array
    Kind kind = Kind::Number;
    uint32_t name = 0;
  };

  // The call's own ERR= applies to every error in it. Code that catches the error removes this
  // entry.
  void BeginErr(Interpreter& in) const {
    if (hasErr) in.errors.functions.push_back(firstArgument);
  }
  void EndErr(Interpreter& in) const {
    if (hasErr) in.errors.functions.pop_back();
  }

  const uint8_t* ReadArgument(Interpreter& in, const uint8_t* code) {
    Argument argument;
    const uint8_t* behind = SkipToken(code, line.End());
    if (IsName(code) && IsAt(behind, Token::All)) {
      argument.kind = static_cast<Kind>(*code);
      argument.name = line.program->names.Index(argument.kind, NameAt(code + 1, line.End()));
      code = behind + 1;
    } else {
      ParsedExpression parsed = ParseExpression(in, line, code, ParseMode::Full);
      argument.value = std::move(parsed.root);
      code = parsed.end;
    }
    arguments.push_back(std::move(argument));
    if (!IsAt(code, Token::OptErr)) return code;
    hasErr = true;
    return SkipReference(code + 1, line.End());
  }

  const UserFunction& Find(Interpreter& in) const {
    const UserFunctions* own = in.level->functions.get();
    if (own && own->version == version && own->edition == own->program->Edition()) [[likely]]
      return *found;
    return Look(in);
  }

  const UserFunction& Look(Interpreter& in) const {
    const UserFunction* function = FindDefinition(in, kind, name);
    if (!function && IsGlobal(name)) {
      AdoptGlobal(in, kind, name);
      function = FindDefinition(in, kind, name);
    }
    if (!function && !Definitions(in).isScanned) {
      ScanProgram(in);
      function = FindDefinition(in, kind, name);
    }
    if (!function)
      RaiseErrorWithHint(in, Error::Function,
                         "There is no DEF for the function FN" + std::string(name));
    if (function->parameters.size() != arguments.size())
      RaiseErrorWithHint(in, Error::Function,
                         "FN" + std::string(name) + " takes " +
                             std::to_string(function->parameters.size()) + " arguments, not " +
                             std::to_string(arguments.size()));
    if (function->bodyCode && !function->body)
      function->body =
          ExpressionAt(in, *function->line, function->bodyCode, ParseMode::Full).root.get();
    RefreshCells(in);
    found = function;
    version = in.level->functions->version;
    return *function;
  }

  // Evaluates all arguments before the first parameter changes, unless parameter !F requests that
  // they are bound one by one.
  void Bind(Interpreter& in, const UserFunction& function, size_t i) const {
    if (i == arguments.size()) return;
    const Argument& argument = arguments[i];
    const Parameter& parameter = function.parameters[i];
    if (!argument.value || parameter.isArray) {
      BindArray(in, function, i);
    } else if (parameter.kind == Kind::Number) {
      Number value = argument.value->AsNumber(in);
      if (in.parameters[param::kRoundWhatLeaves]) value = RoundToPrecision(in.arithmetic, value);
      if (!in.parameters[param::kBindArgumentsOneByOne]) Bind(in, function, i + 1);
      Variable& variable = Target(in, parameter);
      if (variable.flags & kSlowStore) [[unlikely]] {
        Store(in, {&variable}, value);
      } else {
        variable.flags |= kAssigned;
        variable.number = value;
      }
    } else {
      std::string_view value = argument.value->AsText(in);
      if (!in.parameters[param::kBindArgumentsOneByOne]) Bind(in, function, i + 1);
      Variable& variable = Target(in, parameter);
      Store(in, {&variable}, value);
    }
    if (in.parameters[param::kBindArgumentsOneByOne]) Bind(in, function, i + 1);
  }

  static Variable& Target(Interpreter& in, const Parameter& parameter) {
    Variable& variable = CellOf(in, parameter.name);
    if ((variable.flags & kReadOnly) || variable.accessMask) [[unlikely]]
      CheckWritable(in, variable);
    if (parameter.isLocal)
      SaveLocal(in, variable, false);
    else
      in.errors.attempt.ranCode = true;  // a variable of the caller changes
    return variable;
  }

  // Arrays are passed by value.
  void BindArray(Interpreter& in, const UserFunction& function, size_t i) const {
    const Argument& argument = arguments[i];
    const Parameter& parameter = function.parameters[i];
    if (argument.value || !parameter.isArray || argument.kind != parameter.kind)
      RaiseError(in, Error::ValueKind);
    const Variable& source = CellVariable(in, argument.name);
    std::unique_ptr<Array> copy;
    if (source.array) copy = std::make_unique<Array>(*source.array);
    if (!in.parameters[param::kBindArgumentsOneByOne]) Bind(in, function, i + 1);
    Variable& variable = CellOf(in, parameter.name);
    CheckWritable(in, variable);
    if (parameter.isLocal) SaveLocal(in, variable, true);
    GiveArray(in, variable, std::move(copy), source.flags & kIntegerVariable);
  }

  // Runs the body until RETURN gives the value. Errors that its lines don't handle are raised in
  // the call; SETERR of the surrounding program doesn't apply inside.
  Value RunBody(Interpreter& in, const UserFunction& function) const {
    if (!function.firstLine) return RunInOtherProgram(in, function);
    Level& level = *in.level;
    const size_t frames = level.frames.size();
    level.frames.push_back(
        {FrameKind::Function, static_cast<uint32_t>(level.locals.size()), nullptr});
    in.functionResult.reset();
    const ErrorHandling outside = std::exchange(level.errors, {});
    ++level.functionDepth;
    const RunEnd end = RunNested(in, FirstStep(in, *function.firstLine));
    in.errors.attempt.ranCode = true;
    while (in.level.get() != &level)
      LeaveLevel(in);  // the interpreter is ending in a program that the function called
    --level.functionDepth;
    level.errors = outside;
    while (level.frames.size() > frames) PopFrame(in);
    if (end.isLeft) LeaveRun(in);
    in.channels->TakeOverReads();
    if (end.failed) RaiseError(in, *end.failed);
    if (!in.functionResult) RaiseError(in, Error::InFunction);
    Value value = *in.functionResult;
    if (value.kind != function.kind) RaiseError(in, Error::ValueKind);
    return value.IsText() ? Value(std::string_view(in.functionText)) : value;
  }

  // The body of a global function stays in the program that has defined it, which runs with the
  // variables of the calling program.
  Value RunInOtherProgram(Interpreter& in, const UserFunction& function) const {
    const BuiltinsState::GlobalFunction& global = in.builtins->GlobalFunctions(kind).at(name);
    ProgramEntry entry = ProgramsOf(in).cache.FindEntry(in, global.program);
    entry.line = global.firstLine;
    Outcome outcome = RunEntered(in, EnterProgram(in, entry, {}, Lend::Variables), true);
    in.channels->TakeOverReads();
    if (outcome.IsError()) RaiseError(in, outcome.code);
    if (outcome.code != Outcome::kWithValue) RaiseError(in, Error::InFunction);
    if (outcome.value.kind != function.kind) RaiseError(in, Error::ValueKind);
    return outcome.value;
  }

  Line& line;
  const std::string name;
  std::vector<Argument> arguments;
  const uint8_t* firstArgument = nullptr;
  bool hasErr = false;
  mutable const UserFunction* found = nullptr;
  mutable uint64_t version = 0;
};

ExpressionPtr PrepareCall(Interpreter& in, Line& line, const uint8_t* code) {
  return std::make_unique<UserCall>(in, line, code);
}

}  // namespace

void RegisterUserFunctions(HandlerTables& t) {
  t.Set(Token::FnFn, PrepareCall);
}

}  // namespace vlt
