// A running interpreter. All its state is a member of Interpreter; there are no globals.
#pragma once

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "base/error.h"
#include "base/number_text.h"
#include "base/pattern.h"
#include "core/attempt.h"
#include "core/callable.h"
#include "core/cursor.h"
#include "core/error_texts.h"
#include "core/file_names.h"
#include "core/level.h"
#include "core/messages.h"
#include "core/parameters.h"
#include "core/scratch.h"
#include "core/shared_names.h"

namespace vlt {

struct OsError;
class ChannelPort;  // the ports of the other modules: ports.h
class ObjectPort;
class HostPort;
class Lexicon;
struct Debugging;
class InnerPrompt;
struct BuiltinsState;
struct ChannelsState;
struct DevicesState;
struct KeyedState;
struct NetworkState;
namespace sql {
struct State;
}

// Handler of a statement. Called with the cursor after the statement's token, it leaves the cursor
// on the token that ends the statement. To continue elsewhere, it calls Goto or sets in.jump.
using StatementHandler = void (*)(Interpreter& in, Cursor& c);
// Handler of a function. Called with the cursor on the first argument; where it leaves the cursor doesn't matter.
using FunctionHandler = Value (*)(Interpreter& in, Cursor& c);
using VariableHandler = Value (*)(Interpreter& in);  // of a system variable

// Creates a function's own expression node for each of its calls, so that the operands are resolved
// once and not at each evaluation.
using FunctionPreparer = std::unique_ptr<Expression> (*)(Interpreter& in, Line& line,
                                                         const uint8_t* arguments);

struct FunctionEntry {
  FunctionHandler handler = nullptr;
  Kind kind = Kind::Number;  // Kind::Either if it depends on the arguments
  FunctionPreparer prepare = nullptr;
};
struct VariableEntry {
  VariableHandler handler = nullptr;
  Kind kind = Kind::Number;
};

// The modules register their handlers here at start-up. An empty slot raises error 99.
struct HandlerTables {
  StatementHandler statements[256] = {};          // by token
  StatementHandler prefixedStatements[256] = {};  // by the second byte
  FunctionEntry functions[256] = {};
  FunctionEntry prefixedFunctions[256] = {};
  FunctionEntry moreFunctions[256] = {};
  VariableEntry variables[256] = {};
  VariableEntry prefixedVariables[256] = {};
  struct Form {
    Token token, next;
    StatementHandler handler;
  };
  std::vector<Form> forms;

  void Set(Token token, StatementHandler handler);
  // For the form of a statement in which this word follows. The handler starts on that word.
  void Set(Token token, Token next, StatementHandler handler);
  StatementHandler Statement(Token token, Token next) const;
  void Set(Token token, FunctionHandler handler, Kind kind);
  void Set(Token token, FunctionPreparer prepare);
  void Set(Token token, VariableHandler handler, Kind kind);
  const FunctionEntry& Function(Token token) const;
  const VariableEntry& Variable(Token token) const;
};

// Work for the statement loop between two statements.
enum Pending : uint32_t {
  kPendingIncrements = 1,
  kPendingStep = 2,  // single steps
  kPendingTrace = 4,
  kPendingBreakpoints = 8,
  kPendingStop = 16,   // the run ends
  kPendingTexts = 32,  // lines in Interpreter::leftTexts can be freed
  kPendingMemory = 64,
  kPendingObjects = 128,  // objects without references have to be deleted
  kPendingAgain = 256,    // the statement may be retried, or something is kept for a retry
  kPendingBrief = kPendingIncrements | kPendingAgain,  // takes next to no time
};

struct ErrorInfo;

// State of the last error. A nested run shares it with the statement around it.
struct LastError {
  int number = 0;          // ERR
  int line = 0;            // ERROR_LINE
  int systemError = 0;     // the operating system's number
  int systemErrorOf = -1;  // the error that systemError belongs to; -1 once that is handled
  ErrorTexts texts;
  std::shared_ptr<ErrorInfo> info;  // of the last error that a handler or the user saw
  std::string file;                 // that is missing, or exists already (Error::NoFile)
  // Hint for users below the message: which name, value or file was wrong, and what to do.
  std::string advice;
  int adviceOf = -1;
  const Step* adviceAt = nullptr;  // the statement that raised it

  // For an error that calls or functions have passed on: where it was raised, and which statement it has reached.
  struct Origin {
    std::shared_ptr<Program> program;
    int line = 0, number = 0;
    const Step* reached = nullptr;
  } origin;
  // For an error that a program has raised in its caller by EXIT: the line whose error it has passed on, or otherwise
  // the line of the EXIT.
  Origin exit;
  bool CameUpTo(const Step* step) const {
    return step && origin.reached == step && origin.number == number;
  }
};

// Error handling of the running code, and what a failed statement undoes. A nested run starts with an empty state.
struct RunErrorState {
  LineReference branch;              // the running statement's ERR=, once it is read
  const uint8_t* clauses = nullptr;  // where to look for an ERR= that isn't read yet; null: nowhere
  int traps = 0;                     // how many CatchError calls are around the running code
  Attempt attempt;                   // of the running statement
  bool ranOutOfFiles = false;
  bool isLeft = false;  // the run ends, and so does the statement that waits for it
  std::optional<Error>* caught = nullptr;  // receives an error that nothing in the run has handled
};
struct RunErrors : RunErrorState {
  std::vector<const uint8_t*> functions;  // arguments of the functions in progress, innermost last
  std::vector<DeferredIncrement> increments;  // applied after the statement, unless it fails
};

struct ErrorState : LastError, RunErrors {};

// Settings for Ctrl-C and ESCAPE, apart from the line that the program sets for Ctrl-C (Level::interrupt).
struct Interrupts {
  bool off = false;
  bool ignoresLine = false;  // Ctrl-C doesn't jump to it
  bool noStops = false;      // ESCAPE alone does nothing
  std::string program;       // called instead
};

struct Tracing {
  int channel = -1;       // 0: the terminal; -1: none
  int lastLine = 0;       // the line listed last
  bool extended = false;  // TRACE ALWAYS
  bool errors = false;    // log every error
  bool IsOn() const { return channel >= 0; }
};

// Memory limit of programs. Counting all their data takes longer than most statements. So it is done only
// after the process has grown by a tenth of the limit, or by half of what was left, if that is more.
class Memory {
 public:
  int64_t limit = 32000 * 1024;
  std::vector<std::function<int64_t()>> others;  // bytes that the modules keep

  // Reports that up to `bytes` have been added. For small amounts no call is needed: the statement
  // loop checks the size of the process regularly.
  void Grow(Interpreter& in, int64_t bytes) {
    if (bytes > limit / 10) sizeCounted_ = 0;  // may reuse memory that was freed a moment ago
    grown_ += bytes;
    if (grown_ > limit / 10) [[unlikely]]
      Check(in);
  }
  void CheckIfDue(Interpreter& in);

 private:
  void Check(Interpreter& in);

  int64_t grown_ = 0;        // since the last check
  int64_t sizeCounted_ = 0;  // of the process at the last count
  int64_t mayGrow_ = 0;      // from there until the next count
  int64_t nextCheck_ = 0;
};
int64_t CountMemory(const Interpreter& in);

struct StartUp {
  std::string interpreter;             // its own program file, as it was called
  std::vector<std::string> words;      // the whole command line after it
  std::string program;                 // to run first
  std::vector<std::string> arguments;  // of that program
  std::string settingsFile;
  std::string folder;  // the current folder at that time
  bool hidden = false;
};

class Interpreter {
 public:
  Interpreter();
  ~Interpreter();
  Interpreter(const Interpreter&) = delete;

  Arithmetic arithmetic;
  Parameters parameters;
  FileNameSettings fileNames;
  Scratch scratch;

  std::unique_ptr<Level> level;  // of the running program; has its callers
  Variable** cells = nullptr;    // level->cells.data(), for the fast path
  SharedNames sharedNames;
  VariableTables globals;  // names that begin with "%"

  const Step* step = nullptr;  // the running statement
  const Step* jump = nullptr;  // set by a handler to continue elsewhere
  int budget = 0;              // statements until the next check of `pending`
  int budgetAfter = 0;         // the budget before RequestBrief, which continues after that work
  uint32_t pending = 0;
  std::atomic<int> interrupts = 0;                 // Ctrl-C, counted by the signal handler
  class StringSnapshot* stringSnapshot = nullptr;  // the innermost one
  Value held;                                      // the operand of the Choice that is evaluated
  std::optional<Value> functionResult;  // from a function's RETURN; a string is in functionText
  std::string functionText;
  int64_t elementIndex = 0;  // in an assignment to a whole array or a slice
  int64_t elementCount = 0;
  Pattern pattern;  // the last one searched for
  int64_t matchLength = 0;
  // Advances whenever the program may have changed, or learned of, something outside the
  // interpreter. What is known about files on the disk is valid until then.
  uint64_t outside = 1;
  int nestedRuns = 0;
  const Level* interrupted = nullptr;  // the program that the running event has interrupted
  std::vector<std::unique_ptr<Line>> leftTexts;  // of EXECUTE, in programs that have been left
  int nesting = 0;  // of nested runs and evaluations: see NestedEvaluation
  Memory memory;

  int control = 0;                     // CTL: what ended the last input on the terminal
  std::string terminator;              // and its bytes
  int inputColumn = 0, inputLine = 0;  // where that input began
  Interrupts interruptSettings;
  Tracing tracing;
  bool recordsRunCode = false;  // reading a record may change variables whose strings are in use
  std::string errorProgram;

  ErrorState errors;
  HandlerTables handlers;
  std::shared_ptr<Lexicon> lexicon;
  Messages messages;
  std::map<int, std::string> messageTexts;  // set by the program, by error number
  StartUp start;
  int exitCode = 0;

  std::shared_ptr<Debugging> debugging;
  InnerPrompt* innerPrompt = nullptr;  // the innermost one
  int automaticLine = 0;               // AUTO: the number that the prompt offers next; 0: none
  int typedLine = 0;                   // the last one typed at the prompt
  bool hasStarted = false;             // by RUN, and the program hasn't ended yet
  bool isEndLogged = false;            // the request to end the process is in the log
  bool isEnding = false;   // all programs have ended; a request to end stops no code any more
  size_t compileStop = 0;  // where the compiler stopped in the last line

  std::unique_ptr<ChannelPort> channels;
  std::unique_ptr<ObjectPort> objects;
  std::unique_ptr<HostPort> host;

  // State of the other modules. Each defines its own struct.
  std::shared_ptr<BuiltinsState> builtins;
  std::shared_ptr<ChannelsState> channelsState;
  std::shared_ptr<KeyedState> keyedState;
  std::shared_ptr<sql::State> sqlState;
  std::shared_ptr<DevicesState> devicesState;
  std::shared_ptr<NetworkState> networkState;

  int CurrentLine() const { return step && step->line ? step->line->Number() : 0; }
  bool IsRunningProgram() const { return CurrentLine() != 0; }
  bool IsInsideProgram() const;  // also within a string that EXECUTE runs in a program line
  // Has the statement loop do this work before the next statement.
  void Request(uint32_t what) {
    pending |= what;
    budget = budgetAfter = 0;
  }
  // The same for brief work (kPendingBrief). Other pending work isn't done earlier because of it.
  void RequestBrief(uint32_t what) {
    if (!(pending & kPendingBrief)) budgetAfter = std::exchange(budget, 0);
    pending |= what;
  }
};

// Errors.

// Thrown by RaiseError inside CatchError. Nothing else has happened: no ERR, no branch.
struct TrappedError {
  Error error;
};
// Thrown by RaiseError after it has decided where the program continues (in.jump; null ends the run).
struct Resume {};

[[noreturn]] void RaiseError(Interpreter& in, Error error);
// Adds the message of a library or the system, for ERR("OSerr") and MSG(-1).
[[noreturn]] void RaiseErrorWithSystemText(Interpreter& in, Error error, std::string text);
// The same, with the numbers of the failed call after the text.
[[noreturn]] void RaiseError(Interpreter& in, Error error, std::string_view text, int code = 0);
std::string WithCallNumbers(const Interpreter& in, std::string_view text, int code = 0);
// `text` replaces the message that belongs to the number.
[[noreturn]] void RaiseErrorSaying(Interpreter& in, Error error, std::string text);
[[noreturn]] inline void RaiseError(Interpreter& in, int error) {
  RaiseError(in, static_cast<Error>(error));
}
// Adds a hint for users: which name, value or file was wrong, and what to do.
[[noreturn]] void RaiseErrorWithHint(Interpreter& in, Error error, std::string advice);
// Sets the hint for an error that other code may raise in this statement, without knowing its cause.
void Advise(Interpreter& in, Error error, std::string advice);
[[noreturn]] void RaiseOnlyInProgram(Interpreter& in);
inline void RequireProgram(Interpreter& in) {
  if (!in.IsRunningProgram()) RaiseOnlyInProgram(in);
}
// Raises the error for a system error. `number` is an errno in the numbering of the platform layer.
[[noreturn]] void RaiseSystemError(Interpreter& in, int number);
// Makes `calling` the running statement again after a program or function has been left. Errors
// raised from now on are its own.
void ReturnTo(Interpreter& in, const Step* calling);
// Stores `number` as the cause of the error that stands for it, and returns that error.
Error NoteSystemError(Interpreter& in, int number);
Error NoteSystemError(Interpreter& in, const OsError& error);

// Error::NoFile has two causes: nothing has the name, or something has it already.
[[noreturn]] void RaiseNoFile(Interpreter& in);
[[noreturn]] void RaiseFileExists(Interpreter& in);

// Continues at the branch that the statement has for this error (END=, DOM=). Nothing is unwound, so the handler
// must return at once. Within a function or CatchError, and outside of a program line, calls RaiseError.
void BranchWithError(Interpreter& in, Error error, LineReference branch);

// Runs `operation` and returns the number of the error that it raised, or nothing if it succeeded. After
// an error the evaluator is where it was before; the caller undoes whatever else the operation began.
std::optional<Error> CatchError(Interpreter& in, Callable operation);

std::string ErrorText(Interpreter& in, int error);

// The values that ERR("name") returns for the last error, in the order in which ERR("*") lists the names.
struct ErrorInfo {
  int number = 0, system = 0, line = 0, object = 0, lastChannel = 0, lastOpened = -1;
  std::string libraryText, program, method, path, key;
};
void SnapshotError(Interpreter& in);

// Control.

// Continues at `target` after this statement.
void Goto(Interpreter& in, LineReference target);
const Step* FindTarget(Interpreter& in, LineReference target);
void PushFrame(Interpreter& in, FrameKind kind, const Step* back);
void PopFrame(Interpreter& in);
void ClearControlStack(Interpreter& in);

// Returns the step after a statement that ends at `code`: the next one in the line, or the first one of the next line.
const Step* StepAfter(Interpreter& in, Line& line, const uint8_t* code);
const Step* FirstStep(Interpreter& in, Line& line);
// Runs statements from a step until the run ends.
void RunStatements(Interpreter& in, const Step* from);
// The same inside a running statement, whose state is saved and restored.
struct RunEnd {
  std::optional<Error> failed;  // the error that nothing in the run has handled
  bool isLeft;                  // the caller must clean up and end its own statement by LeaveRun
};
RunEnd RunNested(Interpreter& in, const Step* from);
[[noreturn]] void LeaveRun(Interpreter& in);
bool HasRoomToNest(const Interpreter& in);
void CheckNesting(Interpreter& in);  // Error::Nesting well before the C++ stack ends
// Counts a nested evaluation of strings, members or layouts, which needs C++ stack like a nested run.
class NestedEvaluation {
 public:
  // hasRoom: the caller has called HasRoomToNest, and can't handle the error here.
  explicit NestedEvaluation(Interpreter& in, bool hasRoom = false) : in_(in) {
    if (!hasRoom) CheckNesting(in);
    ++in.nesting;
  }
  ~NestedEvaluation() { --in_.nesting; }
  NestedEvaluation(const NestedEvaluation&) = delete;

 private:
  Interpreter& in_;
};
// Ends the innermost run after this statement.
void EndRun(Interpreter& in);
// Handle an interrupt or pending work between two statements. They return the step to continue
// with, or null to end the run.
const Step* ServeInterrupt(Interpreter& in, const Step* next);
const Step* ServePending(Interpreter& in, const Step* next);

// Strings and variables.

constexpr size_t kTextLimit = 0x7FFFFFFF;
constexpr int64_t kMostElements = 10000000;

Variable& FindVariable(Interpreter& in, Kind kind, std::string_view name, uint32_t index = kNoName);
Variable& CellVariable(Interpreter& in, uint32_t name);  // by index in the running program's names
void CheckWritable(Interpreter& in, const Variable& variable);  // Error::Access
// Returns the current value of a place; a string is valid until its variable changes. If program code has removed the
// place since it was located, this raises Error::Subscript or Error::Substring, and so do the functions that store.
Value ValueAt(Interpreter& in, const Place& place);
// Rounds as an assignment does.
void AssignNumber(Interpreter& in, const Place& place, vlt::Number value);
void AssignNumber(Interpreter& in, Variable& variable, vlt::Number& slot, vlt::Number value);
// Stores as INPUT does: only whole-number variables drop decimals. Raises Error::ValueKind for a
// value of the other kind.
void Store(Interpreter& in, const Place& place, const Value& value);
void Append(Interpreter& in, const Place& place, std::string_view tail);

// Resets the variable to the state of one that was never used.
void EmptyVariable(Interpreter& in, Variable& variable);
void EmptyVariables(Interpreter& in, VariableTables& variables);
// The same, and its fields don't exist until it gets a layout again. Requires: nobody uses it now.
void RestVariable(Interpreter& in, Variable& variable);
// Prepares the level for the next call of its program, which reuses the empty variables.
void RestVariables(Interpreter& in, Level& level);
// Clears all variables of the running program. They stay at their addresses, since loops, saved
// values and the arguments of calls point to them.
void ClearVariables(Interpreter& in);
void FreeArray(Interpreter& in, Variable& variable);
// Gives a variable new, empty elements with these bounds. The elements of `bounds` are ignored.
void MakeArray(Interpreter& in, Variable& variable, const Array& bounds);
// Gives a variable the elements of another one. If it is a whole-number variable, they lose their
// decimals, unless `isWhole` says that they have none.
void GiveArray(Interpreter& in, Variable& variable, std::unique_ptr<Array> array, bool isWhole);
// Returns the array index of the element at `position` in a slice. `parts` holds pairs of from and
// to, both null for a whole dimension.
size_t SliceElement(Interpreter& in, const Variable& variable,
                    const std::vector<std::unique_ptr<Expression>>& parts, int64_t position,
                    int64_t count);
// Returns the number of elements of the whole array (A{ALL}) or slice at the cursor. While the
// caller sets Interpreter::elementIndex and elementCount, such operands mean a single element.
int64_t ElementsNamed(Interpreter& in, Cursor c);
// Returns the field of a record by its own name, and creates it if there is none. With `isLocal`, a
// new field ends with the local record.
Variable& FieldOf(Interpreter& in, Variable& owner, Kind kind, std::string_view name,
                  bool isLocal = false);
void SaveLocal(Interpreter& in, Variable& variable, bool array);
void RestoreLocals(Interpreter& in, Level& level, size_t downTo);
inline void RestoreLocals(Interpreter& in, size_t downTo) {
  RestoreLocals(in, *in.level, downTo);
}
// Call this after the running program's names or the level have changed.
void RefreshCells(Interpreter& in);

std::string_view NumberText(Interpreter& in, vlt::Number x);  // the plain form, in in.scratch

[[noreturn]] void RaiseMaskMismatch(Interpreter& in, std::string_view value, std::string_view mask);
[[noreturn]] void RaiseNoNumber(Interpreter& in, std::string_view text);

// Returns the position of the first match, from 1 on, or 0, and sets MATCH_LENGTH. Without
// `pattern`, it searches for the last one again.
vlt::Number MatchText(Interpreter& in, std::string_view text, std::string_view pattern);
vlt::Number MatchText(Interpreter& in, std::string_view text);

}  // namespace vlt
