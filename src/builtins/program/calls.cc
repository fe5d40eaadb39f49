#include "builtins/program/calls.h"

#include <algorithm>

#include "base/text.h"
#include "builtins/program/program_files.h"
#include "builtins/program/programs.h"
#include "builtins/program/returned_arguments.h"
#include "core/call_levels.h"
#include "core/code.h"
#include "core/control.h"
#include "core/expression_nodes.h"
#include "core/ports.h"
#include "core/step.h"
#include "core/stops.h"
#include "core/string_snapshot.h"
#include "core/waiting.h"

namespace vlt {

// Arguments
// ------------------------------------------------------------------------------------------------

Value Argument::Get() const {
  if (kind == Kind::Number) return number;
  return std::string_view(source && !(source->flags & kTemplated) ? source->text : text);
}

namespace {

bool EndsArgument(const uint8_t* at) {
  return IsAt(at, Token::Comma) || IsAt(at, Token::CloseParen) || IsAt(at, Token::OptErr) ||
         IsAt(at, Token::None) || EndsStatement(*at);
}

bool IsGlobal(const Variable& variable) {
  return variable.name.starts_with('%');
}

bool MayPassByReference(const Interpreter& in, const Variable& variable) {
  return !(variable.flags & kReadOnly) && !(variable.accessMask & ~in.level->accessMask);
}

// ENTER moves a value to the parameter, which is possible only once: the second time, a copy is
// passed.
bool IsPassedBefore(const Arguments& list, const Variable& variable, bool isArray) {
  return std::ranges::any_of(list, [&](const Argument& earlier) {
    return earlier.source == &variable && earlier.isArray == isArray;
  });
}

void ReadArray(Interpreter& in, Cursor& c, Arguments& list) {
  Variable& variable = c.Name();
  if (!MayPassByReference(in, variable)) RaiseError(in, Error::Access);
  Argument argument;
  argument.kind = variable.kind;
  argument.isArray = true;
  if (!IsPassedBefore(list, variable, true))
    argument.source = &variable;
  else if (variable.array)
    argument.array = std::make_shared<Array>(*variable.array);
  list.push_back(std::move(argument));
}

// Returns the variable at the cursor. Its name is looked up only once.
Variable& VariableAt(Interpreter& in, const Cursor& c) {
  const Expression& name = *ExpressionAt(in, c.InLine(), c.Code(), ParseMode::Target).root;
  return *static_cast<const PlaceExpression&>(name).Locate(in).variable;
}

// A plain variable is passed by reference.
bool ReadVariable(Interpreter& in, Cursor& c, const uint8_t* behind, Arguments& list) {
  Variable& variable = VariableAt(in, c);
  if (!MayPassByReference(in, variable)) return false;
  const bool isSecond = variable.kind == Kind::Text && IsPassedBefore(list, variable, false);
  Argument& argument = list.emplace_back();
  argument.kind = variable.kind;
  argument.number = variable.number;
  if (!isSecond) argument.source = &variable;
  // The fields of a record belong to the caller: the called program couldn't find them.
  if (variable.flags & kTemplated)
    argument.text = in.channels->JoinRecord(variable);
  else if (isSecond)
    argument.text = variable.text;
  c.Move(behind);
  return true;
}

void ReadArgument(Interpreter& in, Cursor& c, Arguments& list) {
  const uint8_t* at = c.Code();
  if (IsAt(at, Token::NumberName) || IsAt(at, Token::StringName)) {
    const uint8_t* behind = SkipToken(at, c.InLine().End());
    if (IsAt(behind, Token::All)) return ReadArray(in, c, list);
    if (EndsArgument(behind) && ReadVariable(in, c, behind, list)) return;
  }
  Value value = c.Any();
  if (value.IsText())
    list.emplace_back(value.text);
  else
    list.emplace_back(value.number);
}

}  // namespace

Arguments ReadArguments(Cursor& c) {
  Arguments list;
  if (!EndsArgument(c.Code()) || c.At(Token::Comma)) {
    list = std::move(ProgramsOf(c.In()).spareArguments);
    list.reserve(4);
  }
  while (c.Accept(Token::Comma) || !EndsArgument(c.Code())) ReadArgument(c.In(), c, list);
  return list;
}

namespace {

// Returns true if other code can see the variable. Its value must stay there while a program has it
// as an argument.
bool IsShared(const Variable& variable) {
  return (variable.flags & kProperty) || IsGlobal(variable);
}

bool MayMove(Interpreter& in, const Variable& variable) {
  return !IsShared(variable) && !IsInRecord(variable, CallDataOf(*in.level).arguments);
}

// A parameter that outlives the call receives the value as in an assignment, and keeps its own type
// and length.
void Assign(Interpreter& in, const Argument& argument, Variable& receiver) {
  if (argument.kind == Kind::Number && !argument.isArray) {
    receiver.flags |= kAssigned;
    receiver.number =
        receiver.flags & kIntegerVariable ? TruncateForStore(argument.number) : argument.number;
    return;
  }
  if (!argument.isArray) return Store(in, {&receiver}, argument.Get());
  const Variable* source = argument.source;
  GiveArray(in, receiver, CopyOf(source ? source->array.get() : argument.array.get()),
            source && (source->flags & kIntegerVariable));
}

void BindText(Interpreter& in, Argument& argument, Variable& receiver) {
  BeforeChange(in, receiver);  // a function may contain the ENTER
  Variable* source = argument.source;
  if (!source) {
    receiver.text = std::move(argument.text);
    return;
  }
  if (source->flags & kTemplated) {
    // Names that look like fields of this record may have been looked up before.
    if (in.level->variables->hasPlainNames) in.level->InvalidateVariableCache();
    in.channels->TakeLayout(receiver, source->record->layout);
    return in.channels->SplitRecord(receiver, argument.text);
  }
  BeforeChange(in, *source);  // the returned value is stored without further checks
  receiver.flags = (receiver.flags & ~kFixedLength) | (source->flags & kFixedLength);
  if (MayMove(in, *source))
    receiver.text = std::exchange(source->text, {});
  else
    receiver.text = source->text;
}

void BindArray(Interpreter& in, Argument& argument, Variable& receiver) {
  if (Variable* source = argument.source)
    GiveArray(in, receiver,
              MayMove(in, *source) ? std::move(source->array) : CopyOf(source->array.get()),
              source->flags & kIntegerVariable);
  else
    GiveArray(in, receiver, CopyOf(argument.array.get()), false);
}

void Bind(Interpreter& in, Argument& argument, Variable& receiver) {
  if (argument.source == &receiver) {  // shared variables, and the parameter has the same name
    argument.source = nullptr;
    return;
  }
  argument.isCopied = IsShared(receiver) || CallDataOf(*in.level).own;
  if (argument.isCopied) {
    Assign(in, argument, receiver);
    argument.receiver = &receiver;
    return;
  }
  if (argument.isArray) {
    BindArray(in, argument, receiver);
  } else if (argument.kind == Kind::Text) {
    BindText(in, argument, receiver);
  } else {
    if (argument.source) receiver.flags |= argument.source->flags & kIntegerVariable;
    if (receiver.flags & kIntegerVariable) argument.number = TruncateForStore(argument.number);
    receiver.number = argument.number;
  }
  argument.receiver = &receiver;
  if (argument.source) {
    receiver.accessMask = argument.source->accessMask;
    receiver.attribute = argument.source->attribute;
  }
  receiver.flags &= ~kAssigned;
}

// A parameter in parentheses receives a copy, so nothing is returned.
void CutReference(Interpreter& in, Argument& argument) {
  if (argument.isArray) RaiseError(in, Error::Arguments);
  if (argument.source && argument.kind == Kind::Text) argument.text = argument.Get().text;
  argument.source = nullptr;
}

Variable& Receiver(Interpreter& in, Cursor& c, bool& whole) {
  const uint8_t* behind = SkipToken(c.Code(), c.InLine().End());
  if (!EndsArgument(behind)) return c.Name(&whole);
  Variable& variable = VariableAt(in, c);
  c.Move(behind);
  return variable;
}

void ReceiveOne(Interpreter& in, Cursor& c) {
  CallData& call = CallDataOf(*in.level);
  if (call.received == call.arguments.size())
    RaiseErrorWithHint(
        in, Error::Arguments,
        "ENTER takes more arguments than the call has: " + std::to_string(call.received));
  Argument& argument = call.arguments[call.received];
  if (!c.Accept(Token::Star)) {
    bool byValue = c.Accept(Token::OpenParen);
    if (!c.At(Token::NumberName) && !c.At(Token::StringName)) RaiseError(in, Error::Arguments);
    bool whole = false;
    Variable& receiver = Receiver(in, c, whole);
    if (byValue) c.Expect(Token::CloseParen, Error::Arguments);
    bool isBound = std::any_of(call.arguments.begin(), call.arguments.end(),
                               [&](const Argument& a) { return a.receiver == &receiver; });
    const bool isRecord = (receiver.flags & kTemplated) && !IsShared(receiver) && !call.own;
    if (receiver.kind != argument.kind && whole == argument.isArray)
      RaiseErrorWithHint(
          in, Error::Arguments,
          "Argument " + std::to_string(call.received + 1) + " is a " +
              (argument.kind == Kind::Text ? "string, but ENTER has a number there"
                                           : "number, but ENTER has a string there"));
    if (isRecord && whole == argument.isArray)
      RaiseErrorWithHint(
          in, Error::Arguments,
          receiver.name + "$ already has a layout: ENTER brings one with the record");
    if (isBound || isRecord || whole != argument.isArray) RaiseError(in, Error::Arguments);
    if (receiver.flags & kReadOnly) RaiseError(in, Error::Access);
    if (byValue) CutReference(in, argument);
    Bind(in, argument, receiver);
  }
  ++call.received;
}

// Lends the caller's variables to a level, with the variable sets that are searched before them.
void TakeOver(Level& caller, Level& level) {
  CallData &from = CallDataOf(caller), &to = CallDataOf(level);
  to.own = std::exchange(level.variables, caller.variables);
  to.hasForeignCells = true;
  to.sets = from.sets;
  if (to.object) return;  // a method keeps its own
  to.object = from.object;
  to.method = from.method;
}

// ENTER without a list shares the caller's variables, as PERFORM does.
void ShareVariables(Interpreter& in) {
  Level& level = *in.level;
  CallData& call = CallDataOf(level);
  if (!level.caller) RaiseError(in, Error::Arguments);
  if (call.own) return;
  for (Kind kind : {Kind::Number, Kind::Text})
    for (auto& [name, variable] : level.variables->Of(kind))
      if (variable.HasValue()) RaiseError(in, Error::Arguments);
  TakeOver(*level.caller, level);
  level.InvalidateVariableCache();
}

void EnterStatement(Interpreter& in, Cursor& c) {
  if (c.AtEnd()) return ShareVariables(in);
  do ReceiveOne(in, c);
  while (c.Accept(Token::Comma));
  c.ErrClause();
}

}  // namespace

void ReturnArguments(Interpreter& in, Level& level) {
  for (Argument& argument : CallDataOf(level).arguments) {
    Variable *const receiver = argument.receiver, *const source = argument.source;
    if (!receiver) continue;
    if (source && !argument.isCopied) {
      if (argument.isArray)  // a copy: after CLEAR EXCEPT, the receiver keeps its array
        source->array = CopyOf(receiver->array.get());
      else if (argument.kind == Kind::Text && !(source->flags & kTemplated))
        source->text =
            receiver->flags & kTemplated ? in.channels->JoinRecord(*receiver) : receiver->text;
    }
    argument.receiver = argument.source = nullptr;  // it is still bound after an error
  }
}

// Levels
// ------------------------------------------------------------------------------------------------

CallData& CallDataOf(Level& level) {
  if (!level.call) level.call = std::make_shared<CallData>();
  return *level.call;
}

const LoadedProgramPtr& LoadedProgramOf(Level& level) {
  CallData& call = CallDataOf(level);
  if (!call.loaded) {
    call.loaded = std::make_shared<LoadedProgram>();
    call.loaded->program = level.program;
    call.loaded->fileHash = call.fileHash;
  }
  return call.loaded;
}

ProgramEntry FindEntry(Interpreter& in, std::string_view name) {
  Programs& programs = ProgramsOf(in);
  ProgramEntry entry = programs.cache.FindEntry(in, name);
  Program& program = *entry.loaded->program;
  if (program.isProtected) program.isLocked = program.passwordDigest != programs.knownPassword;
  return entry;
}

namespace {

// Prefers a level whose names were last resolved for the same class.
std::unique_ptr<Level> TakeLevel(LoadedProgram& loaded, uint32_t classId) {
  std::vector<std::unique_ptr<Level>>& spare = loaded.spareLevels;
  if (spare.empty()) return std::make_unique<Level>(loaded.program);
  auto best = std::find_if(spare.begin(), spare.end(),
                           [&](const auto& level) { return level->call->classId == classId; });
  if (best == spare.end()) {
    best = std::prev(best);
    (*best)->InvalidateVariableCache();
    (*best)->call->properties.clear();
  }
  std::unique_ptr<Level> level = std::move(*best);
  spare.erase(best);
  return level;
}

// Keeps a level with its program, so that the next call finds its variables created.
void KeepLevel(Interpreter& in, std::unique_ptr<Level> level) {
  constexpr size_t kMostSpare = 8;
  CallData& call = *level->call;
  LoadedProgramPtr loaded = std::move(call.loaded);
  if (loaded && loaded->program == level->program && loaded->spareLevels.size() < kMostSpare) {
    RestVariables(in, *level);
    if (call.hasForeignCells) {
      level->InvalidateVariableCache();
      call.properties.clear();
    }
    level->errors = {};
    level->interrupt = {};
    level->standing.Forget();
    level->data = {};
    level->functionDepth = 0;
    level->callingStep = level->returnStep = nullptr;  // the next call may come from the prompt
    call.Reset();
    if (call.arguments.capacity()) ProgramsOf(in).spareArguments = std::move(call.arguments);
    loaded->spareLevels.push_back(std::move(level));
  }
  ProgramsOf(in).cache.Release(in, std::move(loaded));
}

}  // namespace

const Step* FirstStep(Interpreter& in, const ProgramEntry& entry) {
  Program& program = *entry.loaded->program;
  PutStops(in, program);
  EntryMaps& maps = ProgramsOf(in).maps;
  if (maps.IsEmpty()) return FirstStep(in, program.LineAt(entry.line));
  maps.Attach(in, program);
  return maps.Start(in, program, FirstStep(in, program.LineAt(entry.line)));
}

void PushLevel(Interpreter& in, LoadedProgramPtr loaded, Arguments arguments, Lend lend,
               Object* object) {
  const uint32_t classId = object ? object->type->id : 0;
  std::unique_ptr<Level> level = TakeLevel(*loaded, classId);
  CallData& call = CallDataOf(*level);
  call.classId = classId;
  call.loaded = std::move(loaded);
  call.arguments = std::move(arguments);
  call.callerArithmetic = in.arithmetic;
  call.wasInTransaction = in.channels->IsInTransaction();
  if (ProgramsOf(in).lastChannel) call.lastChannel = ProgramsOf(in).lastChannel(in);
  level->accessMask = in.level->accessMask | level->program->accessMask;
  if (lend == Lend::Variables) {
    TakeOver(*in.level, *level);
    level->InvalidateVariableCache();  // an earlier call had variables of its own
  }
  if (object) call.object = object->index;
  level->caller = std::move(in.level);
  in.level = std::move(level);
  RefreshCells(in);
  if (object && !call.hasForeignCells) ProgramsOf(in).objects.FillCells(*object, call);
}

const Step* EnterProgram(Interpreter& in, const ProgramEntry& entry, Arguments arguments,
                         Lend lend) {
  const Step* first = FirstStep(in, entry);
  PushLevel(in, entry.loaded, std::move(arguments), lend);
  return first;
}

std::optional<Error> LeaveLevel(Interpreter& in) {
  ClearControlStack(in);
  ReturnedArguments returned(in);
  CallData& call = *in.level->call;
  if (call.own) {
    in.level->variables = std::move(call.own);
    std::vector<VariableSetPtr>& sets = CallDataOf(*in.level->caller).sets;
    if (sets != call.sets) {
      sets = std::move(call.sets);
      in.level->caller->InvalidateVariableCache();
    }
  }
  if (!call.setsForAll) TakeArithmetic(in, call.callerArithmetic);

  std::unique_ptr<Level> level = std::move(in.level);
  in.level = std::move(level->caller);
  RefreshCells(in);
  std::shared_ptr<Program>& lastLeft = ProgramsOf(in).lastLeft;
  if (lastLeft != level->program) lastLeft = level->program;
  if (!level->texts.empty()) {  // they may still be running
    std::move(level->texts.begin(), level->texts.end(), std::back_inserter(in.leftTexts));
    level->texts.clear();
    if (in.nestedRuns == 0) in.Request(kPendingTexts);
  }
  returned.Split();
  KeepLevel(in, std::move(level));
  return returned.Failed();
}

void LeaveFailedLevel(Interpreter& in) {
  const bool hasBegun = !CallDataOf(*in.level).wasInTransaction && in.channels->IsInTransaction();
  const uint64_t lastChannel = CallDataOf(*in.level).lastChannel;
  const LastError last = in.errors;
  if (LeaveLevel(in)) static_cast<LastError&>(in.errors) = last;
  if (hasBegun) CatchError(in, [&] { in.channels->RollBack(); });
  if (const auto free = ProgramsOf(in).unlockRecordsSince)
    CatchError(in, [&] { free(in, lastChannel); });
}

// Runs inside a statement
// ------------------------------------------------------------------------------------------------

namespace {

// Ends the statement that waits for the run. There is none if the interpreter itself runs code
// while no program does, such as the start-up program, or destructors at the end.
void LeaveCaller(Interpreter& in) {
  if (in.step) LeaveRun(in);
}

}  // namespace

Outcome RunEntered(Interpreter& in, const Step* first, bool mayReturnValue) {
  Level* const level = in.level.get();
  CallData& call = CallDataOf(*level);
  call.isNested = true;
  call.mayReturnValue = mayReturnValue;
  level->callingStep = in.step;
  const RunEnd end = RunNested(in, first);
  in.errors.attempt.ranCode = true;
  // The whole program may have been ended, and with it the statement that we are in.
  if (!IsOnStack(in, level)) {
    LeaveCaller(in);
    return {};
  }
  while (in.level.get() != level) LeaveLevel(in);

  Outcome outcome;
  outcome.code = end.failed ? static_cast<int>(*end.failed) : call.outcome;
  outcome.isExit = !end.failed && call.isExit;
  if (end.failed) {
    LeaveFailedLevel(in);
  } else if (const auto failed = LeaveLevel(in); failed && !outcome.isExit) {
    outcome.code = static_cast<int>(*failed);
  }
  if (end.isLeft) LeaveCaller(in);
  if (outcome.isExit) ForbidRetry(in, static_cast<Error>(outcome.code));
  if (outcome.code == Outcome::kWithValue) {
    outcome.value = in.functionResult.value_or(Value());
    if (outcome.value.IsText()) outcome.value.text = in.scratch.Copy(in.functionText);
  }
  return outcome;
}

Outcome RunProgram(Interpreter& in, std::string_view name, Arguments arguments, Lend lend,
                   bool mayReturnValue) {
  CheckNesting(in);
  ProgramEntry entry;
  Outcome outcome;
  if (auto failed = CatchError(in, [&] { entry = FindEntry(in, name); })) {
    outcome.code = static_cast<int>(*failed);
    outcome.hasRun = false;
    return outcome;
  }
  return RunEntered(in, EnterProgram(in, entry, std::move(arguments), lend), mayReturnValue);
}

Outcome RunStartUp(Interpreter& in, std::string_view name) {
  const Step* first = EnterProgram(in, FindEntry(in, name), {}, Lend::Nothing);
  CallDataOf(*in.level).setsForAll = true;
  return RunEntered(in, first, false);
}

// Statements
// ------------------------------------------------------------------------------------------------

void Call(Interpreter& in, Cursor& c, std::string_view name, Arguments arguments, Lend lend) {
  const bool isTyped = !in.IsRunningProgram() && !c.InLine().executed;
  if (isTyped && !IsAt(c.Code(), Token::EndOfLine))
    RaiseErrorWithSystemText(in, Error::MisplacedElse, "A call ends a typed line");
  const Step* back = isTyped ? nullptr : StepAt(in, c.InLine(), c.Code());
  ProgramEntry entry = FindEntry(in, name);
  in.jump = EnterProgram(in, entry, std::move(arguments), lend);
  in.level->callingStep = isTyped ? nullptr : in.step;
  in.level->returnStep = back;
}

namespace {

void CallStatement(Interpreter& in, Cursor& c) {
  std::string_view name = c.Text();
  Arguments arguments = ReadArguments(c);
  c.ErrClause();
  const auto callElsewhere = ProgramsOf(in).callElsewhere;
  if (callElsewhere && name.starts_with('[') && callElsewhere(in, name, arguments)) return;
  Call(in, c, name, std::move(arguments), Lend::Nothing);
}

void PerformStatement(Interpreter& in, Cursor& c) {
  std::string_view name = c.Text();
  if (c.Accept(Token::On)) return in.objects->MapEntry(c, name, true);
  c.ErrClause();
  Call(in, c, name, {}, Lend::Variables);
}

void ProcessStatement(Interpreter& in, Cursor& c) {
  Arguments arguments = ReadArguments(c);
  c.ErrClause();
  if (!HasSystemProgram(in, "*winproc")) RaiseNoFile(in);
  Call(in, c, "*winproc", std::move(arguments), Lend::Nothing);
}

// Returns true if the running program has handled this error last, and not a program that it has called.
bool HasPassedOn(const Interpreter& in, int error) {
  const LastError& last = in.errors;
  const ErrorHandling& handling = in.level->errors;
  if (last.number != error || !handling.retry || !last.info) return false;
  return last.info->program == in.level->program->name || last.line == handling.retryLine;
}

void ExitStatement(Interpreter& in, Cursor& c) {
  constexpr int kCallAgain = 127;
  if (!in.level->caller)
    RaiseErrorWithHint(in, Error::NoCall, "EXIT leaves a called program; QUIT leaves the prompt");
  if (in.level->functionDepth) RaiseError(in, Error::InFunction);
  if (c.AtEnd()) {
    in.objects->LeaveProgram(nullptr);
    return;
  }
  const int error = c.Integer();
  CallData& call = CallDataOf(*in.level);
  if (call.isErrorProgram) CallDataOf(*in.level->caller).refusedByErrorProgram = true;
  if (call.isNested) {
    call.outcome = error;
    call.isExit = true;
    return EndRun(in);
  }
  const Step* calling = in.level->callingStep;
  const bool isErrorProgram = call.isErrorProgram;
  const int line = HasPassedOn(in, error) ? in.errors.line : in.CurrentLine();
  LastError::Origin origin{in.level->program, line, error, calling};
  LeaveLevel(in);
  const std::shared_ptr<RetryState> before =
      isErrorProgram ? std::exchange(in.level->errors.retryState, nullptr) : nullptr;
  if (error == kCallAgain && calling) {
    if (before) BeginAgain(in, calling, before);
    in.jump = calling;
    return;
  }
  if (before) PutBack(in, *before);
  ReturnTo(in, calling);
  ForbidRetry(in, static_cast<Error>(error));
  // After the error program, the statement that it was called for is still the origin.
  if (!isErrorProgram) in.errors.exit = std::move(origin);
  RaiseError(in, error);
}

}  // namespace

void RegisterCalls(HandlerTables& t) {
  t.Set(Token::Call, CallStatement);
  t.Set(Token::Perform, PerformStatement);
  t.Set(Token::Process, ProcessStatement);
  t.Set(Token::Process, Token::WordServer, nullptr);
  t.Set(Token::Enter, EnterStatement);
  t.Set(Token::Exit, ExitStatement);
}

}  // namespace vlt
