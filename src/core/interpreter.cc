/*
 * Builds the interpreter's state, finds the handler for a token, and watches how much memory
 * programs use. Handlers sit in arrays chosen by a token's prefix and indexed by its low byte;
 * statements may also have handlers for a pair of tokens. The memory check compares the cheap
 * process size first, and walks the variables of the levels, globals and objects only after enough
 * growth. Passing the limit raises a request, not an error on the spot.
 */
#include "core/interpreter.h"

#include "core/block_sizes.h"
#include "core/command_mode.h"
#include "core/parameter_names.h"
#include "core/ports.h"
#include "core/statements.h"
#include "platform/clock.h"
#include "platform/process.h"

namespace vlt {

Level::Level(std::shared_ptr<Program> p)
    : program(std::move(p)), variables(std::make_shared<VariableTables>()) {
  with.flags = kReadOnly;
}
Level::~Level() = default;

Interpreter::Interpreter()
    : level(std::make_unique<Level>(std::make_shared<Program>())),
      debugging(std::make_shared<Debugging>()),
      channels(std::make_unique<ChannelPort>()),
      objects(std::make_unique<ObjectPort>()),
      host(std::make_unique<HostPort>()) {
  RegisterCoreStatements(*this);
}

Interpreter::~Interpreter() {
  level.reset();  // first: open loops still report to the modules, which end next
}

namespace {

// The low byte is the index and the high byte selects the table: 0xFB12 gives prefix 251 and index
// 18.
int Second(Token token) {
  return static_cast<int>(token) & 0xFF;
}
int First(Token token) {
  return static_cast<int>(token) >> 8;
}

}  // namespace

void HandlerTables::Set(Token token, StatementHandler handler) {
  (First(token) == kStatementPrefix ? prefixedStatements : statements)[Second(token)] = handler;
}

// An earlier handler for the same pair is removed, so a later registration replaces it and `forms`
// has each pair once.
void HandlerTables::Set(Token token, Token next, StatementHandler handler) {
  auto isSame = [&](const Form& form) { return form.token == token && form.next == next; };
  std::erase_if(forms, isSame);
  forms.push_back({token, next, handler});
}

// A pair wins over the handler for the first token alone, which is the fallback.
StatementHandler HandlerTables::Statement(Token token, Token next) const {
  for (const Form& form : forms)
    if (form.token == token && form.next == next) return form.handler;
  return (First(token) == kStatementPrefix ? prefixedStatements : statements)[Second(token)];
}

// Overwrites the whole entry, including its preparer, so a preparer must be registered after the
// handler. The const_cast lets the const lookup serve for writing too.
void HandlerTables::Set(Token token, FunctionHandler handler, Kind kind) {
  const_cast<FunctionEntry&>(Function(token)) = {handler, kind, nullptr};
}

void HandlerTables::Set(Token token, FunctionPreparer prepare) {
  const_cast<FunctionEntry&>(Function(token)).prepare = prepare;
}

void HandlerTables::Set(Token token, VariableHandler handler, Kind kind) {
  const_cast<VariableEntry&>(Variable(token)) = {handler, kind};
}

const FunctionEntry& HandlerTables::Function(Token token) const {
  const auto& table = First(token) == kFunctionPrefix        ? prefixedFunctions
                      : First(token) == kMoreFunctionsPrefix ? moreFunctions
                                                             : functions;
  return table[Second(token)];
}

const VariableEntry& HandlerTables::Variable(Token token) const {
  return (First(token) == kVariablePrefix ? prefixedVariables : variables)[Second(token)];
}

// Memory.

void Memory::CheckIfDue(Interpreter& in) {
  constexpr int kMilliseconds = 20;
  if (Ticks() < nextCheck_) return;
  Check(in);
  // The clock is read again, so the pause counts from the end of the check, however long that
  // took.
  nextCheck_ = Ticks() + kMilliseconds;
}

void Memory::Check(Interpreter& in) {
  grown_ = 0;
  const int64_t size = ProcessSize();
  // If the process has shrunk, the baseline follows it down, and growth is measured from the lower
  // size.
  sizeCounted_ = std::min(size, sizeCounted_);
  if (size < sizeCounted_ + mayGrow_) return;
  sizeCounted_ = size;
  // With a limit of 1000, a count of 600 allows growth by 200 before the next walk, and a count of
  // 900 by 100, the minimum of a tenth.
  const int64_t counted = CountMemory(in);
  // `counted` is what programs see, and can grow faster than the process.
  mayGrow_ = std::max(limit / 10, (limit - counted) / 2);
  if (counted > limit && !in.parameters[param::kNoMemoryLimit]) in.Request(kPendingMemory);
}

namespace {

constexpr int64_t kTextHeader = 20;
constexpr int64_t kVariable = 112;  // without its name

int64_t CountText(const std::string& text) {
  return text.empty() ? 0 : TextCapacity(static_cast<int64_t>(text.size())) + kTextHeader;
}

// Declared ahead because a record's fields are tables again, so the counting is recursive.
int64_t CountTables(const VariableTables& tables);

int64_t CountValue(const Variable& variable) {
  int64_t bytes = CountText(variable.text);
  if (variable.record) bytes += CountTables(variable.record->fields);
  if (!variable.array) return bytes;
  // An array of 100 numbers counts as 1000 bytes. For strings, 8 bytes per element are counted
  // here and their contents below.
  bytes += variable.array->Count() * (variable.kind == Kind::Text ? 8 : 10);
  for (const std::string& text : variable.array->texts) bytes += CountText(text);
  return bytes;
}

int64_t CountTable(const VariableTable& table) {
  int64_t bytes = 0;
  for (auto& [name, variable] : table)
    bytes += BlockSize(kVariable + static_cast<int64_t>(name.size())) + CountValue(variable);
  return bytes;
}

int64_t CountTables(const VariableTables& tables) {
  return CountTable(tables.numbers) + CountTable(tables.texts);
}

// Returns the memory taken by a call, with the loops and subroutines that are open in it.
int64_t CountCall(const Level& level) {
  // The outermost level wasn't called by anything, so it costs nothing as a call.
  if (!level.caller) return 0;
  return static_cast<int64_t>(sizeof(Level) + level.cells.capacity() * sizeof(Variable*) +
                              level.frames.capacity() * sizeof(ControlFrame));
}

}  // namespace

int64_t CountMemory(const Interpreter& in) {
  int64_t bytes = CountTables(in.globals);
  const VariableTables* shared = nullptr;  // with the level above
  for (const Level* level = in.level.get(); level; level = level->caller.get()) {
    // Neighbouring levels can share one set of variables, which must be counted once. Comparing
    // with the level before is enough for a run of sharing levels.
    if (level->variables.get() != shared) bytes += CountTables(*level->variables);
    shared = level->variables.get();
    bytes += static_cast<int64_t>(level->program->Size()) + CountCall(*level);
  }
  in.objects->ForEachVariable([&](const Variable& variable) { bytes += CountValue(variable); });
  for (const auto& other : in.memory.others) bytes += other();
  return bytes;
}

}  // namespace vlt
