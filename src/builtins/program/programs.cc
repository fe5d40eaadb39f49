#include "builtins/program/programs.h"

#include "base/text.h"
#include "builtins/objects/object_statements.h"
#include "builtins/objects/xml_documents.h"
#include "builtins/program/program_files.h"
#include "builtins/program/returned_arguments.h"
#include "core/control.h"
#include "core/parameter_names.h"
#include "core/statements.h"
#include "platform/process.h"

namespace vlt {

Variable* Programs::FindVariable(Kind kind, std::string_view name, uint32_t index) {
  const bool isGlobal = name.starts_with('%');
  if (CallData* call = in_.level->call.get()) {
    for (auto set = call->sets.rbegin(); set != call->sets.rend(); ++set)
      if (Variable* found = (*set)->variables.Of(kind).Find(name)) {
        call->hasForeignCells = true;
        return found;
      }
    if (call->object && !isGlobal)
      if (Variable* property = objects.FindProperty(kind, name, index)) return property;
  }
  return isGlobal || name.find('.') == name.npos ? nullptr : FindField(kind, name);
}

// OLD.NO$ is the field NO of the record OLD$. That may be a property, a variable, an argument by
// the caller's name for it, or a global variable.
Variable* Programs::FindField(Kind kind, std::string_view name) {
  if (name.starts_with('.')) return in_.channels->FieldInHand(kind, name.substr(1));
  const size_t dot = name.find('.');
  const std::string_view owner = name.substr(0, dot), field = name.substr(dot + 1);
  auto fieldOf = [&](const Variable* record) {
    return record && record->record ? record->record->Find(kind, field) : nullptr;
  };
  CallData& call = CallDataOf(*in_.level);
  if (call.object)
    if (Variable* found = fieldOf(objects.FindProperty(Kind::Text, owner, kNoName))) return found;
  const Variable* own = in_.level->variables->texts.Find(owner);
  if (own && (own->flags & kTemplated))
    if (Variable* found = fieldOf(own)) return found;
  VariableTables& variables = *in_.level->variables;
  variables.hasPlainNames = true;
  for (Level* level = in_.level.get(); level; level = level->caller.get()) {
    for (const Argument& argument : CallDataOf(*level).arguments) {
      if (!argument.source || !argument.receiver || !(argument.receiver->flags & kTemplated))
        continue;
      std::string_view called = argument.source->name;
      if (called.starts_with('%')) called.remove_prefix(1);
      if (!EqualIgnoringCase(called, owner)) continue;
      call.hasForeignCells = call.usesCallersNames = true;
      if (Variable* found = fieldOf(argument.receiver)) return found;
    }
    if (!CallDataOf(*level).own) break;
  }
  if (Variable* found = variables.Find(kind, name); found && found->isUsed) return found;
  return fieldOf(in_.globals.texts.Find('%' + std::string(owner)));
}

void Programs::LogUnheardError(int error) {
  const LastError::Origin& origin = in_.errors.origin;
  const bool isKnown = origin.program && origin.number == error;
  const std::string& name = (isKnown ? origin.program : in_.level->program)->name;
  const int line = isKnown ? origin.line : in_.CurrentLine();
  if (!unheard_.emplace(name, line).second) return;
  in_.host->Log(LoginName() + ": " + ErrorText(in_, error) + " (error " + std::to_string(error) +
                ") in " + name + " line " + std::to_string(line));
}

void Programs::NamesChanged(const Variable& owner, bool hasNewFields) {
  const CallData& call = CallDataOf(*in_.level);
  if (!hasNewFields && !call.usesCallersNames) return;
  const bool isGlobal = owner.name.starts_with('%');
  for (Level* level = in_.level.get(); level; level = level->caller.get())
    if (isGlobal || level->variables == in_.level->variables) level->InvalidateVariableCache();
  if (!isGlobal) return;
  auto forget = [](const LoadedProgram& program) {
    for (const auto& level : program.spareLevels) level->InvalidateVariableCache();
  };
  for (const LoadedProgramPtr& program : cache.Programs()) forget(*program);
  for (const auto& type : objects.Classes())
    if (type->program) forget(*type->program);
}

void Programs::ValueMoved(const Variable& from, Variable& to) {
  for (Level* level = in_.level.get(); level; level = level->caller.get())
    for (Argument& argument : CallDataOf(*level).arguments) {
      if (argument.receiver == &from) argument.receiver = &to;
      if (argument.source == &from) argument.source = &to;
    }
}

void Programs::ClearProperties() {
  if (Object* object = objects.ByIndex(objects.CurrentIndex())) objects.ClearProperties(*object);
}

void Programs::SetPrecision(int places) {
  Object* object = objects.ByIndex(objects.CurrentIndex());
  if (!object) RaiseError(in_, Error::Object);
  if (places < 0) RaiseError(in_, Error::Range);
  object->precision = places;
  vlt::SetPrecision(in_, places);
}

void Programs::ChannelOpened(int number, int32_t owner) {
  if (Object* object = objects.Find(owner)) ++object->channels;
  objects.events.FileOpened(in_, number);
}

void Programs::ChannelClosing(int number, int32_t owner) {
  objects.events.FileClosing(in_, number);
  if (Object* object = objects.Find(owner)) --object->channels;
}

const Step* Programs::CallProgram(const std::string& name, const Step* next) {
  const Step* first = EnterProgram(in_, FindEntry(in_, name), {}, Lend::Nothing);
  in_.level->callingStep = in_.level->returnStep = next;
  return first;
}

// Runs "word rest" as CALL "*cmd/word","rest" if the library has such a program.
bool Programs::RunUtility(const std::string& line) {
  size_t end = 0;
  while (end < line.size() && static_cast<uint8_t>(line[end]) > ' ') ++end;
  std::string word = line.substr(0, end);
  if (word.empty() || !isalpha(static_cast<uint8_t>(word[0])) || word.find(';') != word.npos)
    return false;
  for (const char* folder : {"*cmd/", "*cmd/system/"}) {
    if (!HasSystemProgram(in_, folder + word)) continue;
    Arguments arguments;
    if (end < line.size()) arguments.emplace_back(std::string_view(line).substr(end + 1));
    ProgramEntry entry = FindEntry(in_, folder + word);
    RunStatements(in_, EnterProgram(in_, entry, std::move(arguments), Lend::Nothing));
    return true;
  }
  return false;
}

bool Programs::LeaveProgram(const Value* result) {
  Level& level = *in_.level;
  if (!level.caller) return false;
  if (level.functionDepth) RaiseError(in_, Error::InFunction);
  CallData& call = CallDataOf(level);
  if (result && !call.mayReturnValue) RaiseError(in_, Error::Structure);
  JoinReturnedRecords(in_);
  if (call.isNested) {
    if (result) {
      in_.functionResult = *result;
      if (result->IsText()) in_.functionText = result->text;
    }
    call.outcome = result ? Outcome::kWithValue : Outcome::kEnded;
    EndRun(in_);
    return true;
  }
  const Step* back = level.returnStep;
  const bool runsAgain = back && call.isErrorProgram;
  const Step* const calling = level.callingStep;
  if (const std::optional<Error> failed = LeaveLevel(in_)) {
    ReturnTo(in_, calling);
    in_.errors.adviceAt = calling;
    RaiseError(in_, *failed);
  }
  if (calling) in_.step = calling;  // input that arrives now comes after the CALL
  if (runsAgain) BeginAgain(in_, back, std::exchange(in_.level->errors.retryState, nullptr));
  if (back)
    in_.jump = back;
  else
    EndRun(in_);
  return true;
}

// Tells users who edit an interrupted program where the old lines remain in use.
void Programs::OwnProgram() {
  const LoadedProgramPtr before = CallDataOf(*in_.level).loaded;
  vlt::OwnProgram(in_);
  if (!before || in_.IsInsideProgram()) return;
  if (objects.HasClassOf(*before))
    in_.host->ShowLine("Its classes use the old lines until you save it, and run it after START",
                       false);
  else if (in_.level->caller)
    in_.host->ShowLine("Further calls run the old lines until you save the program", false);
}

void Programs::LeaveAllPrograms() {
  while (in_.level->caller) {
    if (in_.nestedRuns) allLeft.push_back(in_.level->program);
    LeaveLevel(in_);
  }
}

void Programs::End() {
  in_.isEnding = true;
  in_.pending &= ~kPendingStop;
  maps.Clear();
  LeaveAllPrograms();
  objects.DestroyAll();
  memberOwners.clear();  // also destroys their documents
}

void Programs::ClearingVariables() {
  const auto& cleared = in_.level->variables;
  CallDataOf(*in_.level).sets.clear();
  for (Level* level = in_.level.get(); level; level = level->caller.get()) {
    if (level->variables == cleared) {
      ReturnArguments(in_, *level);
      level->InvalidateVariableCache();
    }
    if (!level->caller || level->caller->variables != cleared) continue;
    for (Argument& argument : CallDataOf(*level).arguments) argument.source = nullptr;
  }
}

void Programs::ForEachVariable(const std::function<void(Variable&)>& visit) {
  auto visitAll = [&](VariableTables& variables) {
    for (VariableTable* table : {&variables.numbers, &variables.texts})
      for (auto& [name, variable] : *table) visit(variable);
  };
  for (Level* level = in_.level.get(); level; level = level->caller.get()) {
    CallData& call = CallDataOf(*level);
    if (call.own) visitAll(*call.own);
    if (call.pseudo) visitAll(*call.pseudo);
    for (const VariableSetPtr& set : call.sets) visitAll(set->variables);
  }
  for (size_t i = 1; i < objects.Size(); ++i)
    if (Object* object = objects.ByIndex(static_cast<int32_t>(i)))
      object->ForEachProperty([&](PropertyValue& value) { visit(value.cell); });
}

// The error program runs as if the failing statement had called it. When it ends, that statement is
// retried; when it exits with a number, that number is the error.
bool Programs::CallErrorProgram(Error& error) {
  if (in_.errorProgram.empty()) return false;
  if (CallDataOf(*in_.level).refusedByErrorProgram) return false;
  for (Level* level = in_.level.get(); level; level = level->caller.get())
    if (CallDataOf(*level).isErrorProgram) return false;
  ProgramEntry entry;
  if (CatchError(in_, [&] { entry = FindEntry(in_, in_.errorProgram); })) {
    error = Error::ErrorProgram;
    return false;
  }
  in_.level->errors.retryState = TakeRetryState(in_);
  in_.jump = EnterProgram(in_, entry, {}, Lend::Nothing);
  in_.level->callingStep = in_.level->returnStep = in_.step;
  CallDataOf(*in_.level).isErrorProgram = true;
  return true;
}

bool Programs::LeaveWithError(Error) {
  Level& level = *in_.level;
  if (!level.caller || level.functionDepth || in_.parameters[param::kErrorsStayInCall])
    return false;
  // An error that the error program doesn't handle ends everything: its caller would only call it
  // again.
  if (CallDataOf(level).isNested || CallDataOf(level).isErrorProgram) return false;
  CallDataOf(level).refusedByErrorProgram = false;
  const Step* calling = level.callingStep;
  LeaveFailedLevel(in_);
  ReturnTo(in_, calling);
  return true;
}

void Programs::Describe(ErrorInfo& error) {
  error.object = Current();
  error.method = CallDataOf(*in_.level).method;
}

void Programs::ClearProgram() {
  auto empty = std::make_shared<LoadedProgram>();
  empty->program = std::make_shared<Program>();
  ReplaceProgram(in_, std::move(empty));
}

void RegisterPrograms(Interpreter& in) {
  in.objects = std::make_unique<Programs>(in);
  ProgramsOf(in).memberOwners.push_back(std::make_unique<XmlDocuments>());
  RegisterCalls(in.handlers);
  RegisterProgramFiles(in.handlers);
  RegisterMembers(in.handlers);
  RegisterObjectStatements(in.handlers);
}

}  // namespace vlt
